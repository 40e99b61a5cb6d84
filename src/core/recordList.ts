import { computed, shallowRef } from 'vue'

/** Only sets values that were worked out before: it may be made again, over an older answer. */
type Change = () => void

/** Takes an answer over; `repeat` then makes the changes again that it may not know of. */
type Take<A> = (answer: A, repeat: Change) => void

/** The changes of some lists, for the answers that were on their way when they were made. */
export function changeLog() {
  const reads = new Set<Change[]>()
  const sends = new Set<Change[]>()
  let isMaking = false

  function make(change: Change, unaware: Change[][]) {
    // A change that consists of others is one.
    if (isMaking) return change()
    isMaking = true
    try {
      change()
    } finally {
      isMaking = false
    }
    for (const missed of unaware) missed.push(change)
  }

  const follow =
    (pending: Set<Change[]>, unaware: () => Change[][]) =>
    async <A>(request: Promise<A>, take: Take<A>): Promise<A> => {
      const missed: Change[] = []
      pending.add(missed)
      const answer = await request.finally(() => pending.delete(missed))
      make(() => take(answer, () => missed.forEach((change) => change())), unaware())
      return answer
    }

  return {
    /** What the hub tells is newer than any answer that is still to come. */
    make: (change: Change) => make(change, [...reads, ...sends]),
    read: follow(reads, () => []),
    /** Some of what those reads answer: it is newer than the answers that were asked for before it. */
    readPart<A>(request: Promise<A>, take: Take<A>): Promise<A> {
      const older = [...reads]
      return follow(reads, () => older)(request, take)
    },
    /** Of two changes that were asked for here, the one that is answered last counts. */
    send: follow(sends, () => [...reads]),
  }
}

export type ChangeLog = ReturnType<typeof changeLog>

/**
 * Records that are replaced, never written to: whoever shows the list or one record follows, and
 * nothing in the records has to be watched. `key` names a record, `withNew` says where a new one goes.
 */
export function recordList<T extends object>(
  { make }: ChangeLog,
  key = 'id' as string & keyof T,
  withNew = (record: T, others: T[]) => [...others, record],
) {
  const list = shallowRef<T[]>([])
  /** Of two records with one key the first counts. */
  const index = computed(() => {
    const records = new Map<unknown, T>()
    for (const record of list.value) {
      if (!records.has(record[key])) records.set(record[key], record)
    }
    return records
  })
  const get = (id: string) => index.value.get(id)

  return {
    list,
    get,
    /** One that is told twice stands there once. */
    add: (record: T) =>
      make(() => {
        if (!index.value.has(record[key])) list.value = withNew(record, list.value)
      }),
    /** Sets some fields; a function answers the record that takes the place of the one it is given. */
    update: (id: string, changes: Partial<T> | ((record: T) => T)) =>
      make(() => {
        const record = get(id)
        if (!record) return
        const changed = typeof changes === 'function' ? changes(record) : { ...record, ...changes }
        list.value = list.value.with(list.value.indexOf(record), changed)
      }),
    remove: (id: string) =>
      make(() => {
        if (get(id)) list.value = list.value.filter((record) => record[key] !== id)
      }),
  }
}

export type RecordList<T extends object> = ReturnType<typeof recordList<T>>
