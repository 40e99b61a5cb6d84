interface Identified {
  id: string
}

/** If two records have the same id, the first one is used. */
export function indexById<T extends Identified>(records: readonly T[]): Map<string, T> {
  const index = new Map<string, T>()
  for (const record of records) if (!index.has(record.id)) index.set(record.id, record)
  return index
}

/** The key under which `groupRecords` collects records without a group. */
export const UNASSIGNED = 'unassigned'

export function groupRecords<T>(
  records: readonly T[],
  groupOf: (record: T) => string | null | undefined,
): Map<string, T[]> {
  const groups = new Map<string, T[]>()
  for (const record of records) {
    const id = groupOf(record) || UNASSIGNED
    const group = groups.get(id)
    if (group) group.push(record)
    else groups.set(id, [record])
  }
  return groups
}
