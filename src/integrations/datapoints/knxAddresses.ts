/** A group address as the hub keeps it, whichever way it spells its fields. */
export interface KnxAddressRow {
  id: string
  groupAddress: string
  addressName: string
  description: string
  dpt?: unknown
  dptType?: unknown
  isReadOnly: boolean
  readOnStart: boolean
  cyclicalRead: number
  currentValue: unknown
  lastUpdated: unknown
}

export function knxAddressOf(record: object): KnxAddressRow {
  const fields = record as Record<string, unknown>
  const first = (...names: string[]) => names.map((name) => fields[name]).find(Boolean)
  const text = (...names: string[]) => String(first(...names) ?? '')
  /** Where both spellings are there, the newer one holds, even when it says no. */
  const flag = (name: string, older: string) => (fields[name] ?? fields[older]) === true
  return {
    id: text('id', 'knx_address_id'),
    groupAddress: text('groupAddress', 'group_address'),
    addressName: text('addressName'),
    description: text('description'),
    dpt: first('dpt'),
    dptType: first('dptType', 'dpt_type'),
    isReadOnly: flag('isReadOnly', 'is_read_only'),
    readOnStart: flag('readOnStart', 'read_on_start'),
    cyclicalRead: Number(first('cyclicalRead', 'cyclical_read') ?? 0),
    // As it is: a lamp that is off has a value, too.
    currentValue: fields.currentValue,
    lastUpdated: first('lastUpdated', 'last_updated'),
  }
}
