/** The value that a telegram brought to a group address. */
export interface GroupValueEvent {
  timestamp: string | number
  destination: string
  /** The value as it came over the wire. */
  value: unknown
  protocolData?: {
    addressName?: string
    /** The value as its datapoint type reads it. */
    decodedValue?: unknown
    dptType?: number | string
    dptSubtype?: number | string
  }
}

/** A telegram as it was seen on the wire. */
export interface BusTelegram {
  timestamp: string | number
  source: string
  destination: string
  /** What it asks for: "Read", "Response", "Write" or something rarer. */
  apciName: string
  /** Two digits a byte. */
  payloadHex: string
  dptType?: number | string | null
}

/** The value of a telegram: decoded where the hub knows its type, else as it came. */
export function valueText({ value, protocolData }: GroupValueEvent): string {
  const shown = protocolData?.decodedValue ?? value
  if (typeof shown === 'boolean') return shown ? 'ON' : 'OFF'
  if (typeof shown === 'number') return shown.toFixed(2)
  return typeof shown === 'string' ? shown : JSON.stringify(shown ?? null)
}

/** "DPT9.001", or nothing where the hub doesn't know the type. */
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

export const anyTelegram = (): BusFilter => ({
  source: '',
  destination: '',
  apciName: '',
  minLength: 0,
})

const holds = (text: unknown, part: string) => !part || String(text ?? '').includes(part)

export const passes =
  ({ source, destination, apciName, minLength }: BusFilter) =>
  (telegram: BusTelegram) =>
    holds(telegram.source, source) &&
    holds(telegram.destination, destination) &&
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

export const telegramsCsv = (telegrams: readonly BusTelegram[]) => [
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
