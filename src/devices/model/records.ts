interface Identified {
  id: string
}

/** Of two records with one id the first counts. */
export function indexById<T extends Identified>(records: readonly T[]): Map<string, T> {
  const index = new Map<string, T>()
  for (const record of records) if (!index.has(record.id)) index.set(record.id, record)
  return index
}

/** The group of records that name none. */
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
