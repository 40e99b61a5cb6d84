/** A KNX group address. Hubs differ in the names of its fields, so `knxAddressOf` unifies them. */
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
  /**
   * Returns a field that is true or false. If the record has the field under both names, the newer
   * name counts, even if its value is `false`.
   */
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
    // Not read with `first`, which skips `false` and 0. These can be real values, such as that of a
    // lamp that is off.
    currentValue: fields.currentValue,
    lastUpdated: first('lastUpdated', 'last_updated'),
  }
}
