import { computed, shallowRef } from 'vue'

interface Identified {
  id: string
}

/** Of two records with one id the first counts. */
export function indexById<T extends Identified>(records: readonly T[]): Map<string, T> {
  const index = new Map<string, T>()
  for (const record of records) if (!index.has(record.id)) index.set(record.id, record)
  return index
}

/**
 * A list of records that are replaced, never written to: whoever shows the list or one record
 * follows, and nothing in the records has to be watched.
 */
export function recordList<T extends Identified>() {
  const list = shallowRef<T[]>([])
  const index = computed(() => indexById(list.value))
  const get = (id: string) => index.value.get(id)

  function add(record: T) {
    list.value = [...list.value, record]
  }

  function update(id: string, changes: Partial<T>) {
    const record = get(id)
    if (!record) return
    list.value = list.value.with(list.value.indexOf(record), { ...record, ...changes })
  }

  function remove(id: string) {
    if (get(id)) list.value = list.value.filter((record) => record.id !== id)
  }

  return { list, get, add, update, remove }
}

export type RecordList<T extends Identified> = ReturnType<typeof recordList<T>>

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
