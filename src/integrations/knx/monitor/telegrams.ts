/** A value that was sent to a group address. */
export interface GroupValueEvent {
  timestamp: string | number
  destination: string
  /** The value as it was sent, without decoding. */
  value: unknown
  protocolData?: {
    addressName?: string
    /** The value, decoded by its datapoint type. */
    decodedValue?: unknown
    dptType?: number | string
    dptSubtype?: number | string
  }
}

export interface BusTelegram {
  timestamp: string | number
  source: string
  destination: string
  /** The kind of telegram: "Read", "Response", "Write" or a rarer one. */
  apciName: string
  /** In hexadecimal, two digits for each byte. */
  payloadHex: string
  dptType?: number | string | null
}

/** Formats a value: the decoded one if the hub knows its type, otherwise the raw one. */
export function valueText({ value, protocolData }: GroupValueEvent): string {
  const shownValue = protocolData?.decodedValue ?? value
  if (typeof shownValue === 'boolean') return shownValue ? 'ON' : 'OFF'
  if (typeof shownValue === 'number') return shownValue.toFixed(2)
  return typeof shownValue === 'string' ? shownValue : JSON.stringify(shownValue ?? null)
}

/** Returns "DPT9.001", or an empty text if the hub doesn't know the type. */
export function dptText({ protocolData }: GroupValueEvent): string {
  const { dptType, dptSubtype } = protocolData ?? {}
  if (!dptType) return ''
  return `DPT${dptType}${dptSubtype ? `.${dptSubtype}` : ''}`
}

export interface BusFilter {
  source: string
  destination: string
  apciName: string
  /** In bytes. */
  minLength: number | null
}

export const emptyFilter = (): BusFilter => ({
  source: '',
  destination: '',
  apciName: '',
  minLength: 0,
})

const containsText = (text: unknown, part: string) => !part || String(text ?? '').includes(part)

export const matchesFilter =
  ({ source, destination, apciName, minLength }: BusFilter) =>
  (telegram: BusTelegram) =>
    containsText(telegram.source, source) &&
    containsText(telegram.destination, destination) &&
    (!apciName || telegram.apciName === apciName) &&
    String(telegram.payloadHex ?? '').length >= 2 * (minLength ?? 0)

export function summaryOf(telegrams: readonly BusTelegram[]) {
  const addresses = new Set<string>()
  let reads = 0
  for (const { source, destination, apciName } of telegrams) {
    addresses.add(source).add(destination)
    if (apciName === 'Read') reads++
  }
  return [
    { label: 'Total Telegrams', value: telegrams.length },
    { label: 'Read Requests', value: reads },
    { label: 'Write/Response', value: telegrams.length - reads },
    { label: 'Unique Addresses', value: addresses.size },
  ]
}

export const csvRowsOf = (telegrams: readonly BusTelegram[]) => [
  ['Time', 'Source', 'Destination', 'APCI', 'Payload', 'DPT'],
  ...telegrams.map(({ timestamp, source, destination, apciName, payloadHex, dptType }) => [
    timestamp,
    source,
    destination,
    apciName,
    payloadHex,
    dptType || '-',
  ]),
]
