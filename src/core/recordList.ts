import { computed, shallowRef } from 'vue'

/**
 * A change can be applied twice, so it must be idempotent: set final values, no `count + 1`, no
 * `Date.now()`.
 */
type Change = () => void

/**
 * Stores a response, then calls `repeat` to apply the changes again that the response may not
 * contain.
 */
type StoreResponse<A> = (answer: A, repeat: Change) => void

/**
 * Keeps old responses from undoing newer changes. It records the changes that are made while a
 * request is on its way, and applies them again once its response is stored. Lists that are filled
 * by the same request share one log.
 */
export function changeLog() {
  const pendingReads = new Set<Change[]>()
  const pendingSends = new Set<Change[]>()
  let isApplying = false

  function applyChange(change: Change, olderRequests: Change[][]) {
    // If a change makes further changes, they are part of it and aren't recorded separately.
    if (isApplying) return change()
    isApplying = true
    try {
      change()
    } finally {
      isApplying = false
    }
    for (const missedChanges of olderRequests) missedChanges.push(change)
  }

  const trackRequest =
    (pendingRequests: Set<Change[]>, getOlderRequests: () => Change[][]) =>
    async <A>(request: Promise<A>, storeResponse: StoreResponse<A>): Promise<A> => {
      const missedChanges: Change[] = []
      pendingRequests.add(missedChanges)
      const answer = await request.finally(() => pendingRequests.delete(missedChanges))
      applyChange(
        () => storeResponse(answer, () => missedChanges.forEach((change) => change())),
        getOlderRequests(),
      )
      return answer
    }

  return {
    /**
     * Applies a change that the hub has reported in an event. Responses that are still on their way
     * may lack the change, so it is applied again when they arrive.
     */
    applyChange: (change: Change) => applyChange(change, [...pendingReads, ...pendingSends]),
    read: trackRequest(pendingReads, () => []),
    /**
     * Awaits a request for a part of the data, such as a single record. If the response to an
     * earlier `read` arrives later, it may contain an older version of this part. So the newer part
     * is then stored again.
     */
    readPart<A>(request: Promise<A>, storeResponse: StoreResponse<A>): Promise<A> {
      const olderReads = [...pendingReads]
      return trackRequest(pendingReads, () => olderReads)(request, storeResponse)
    },
    /**
     * Awaits a request that changes something. If two such requests overlap, the response that
     * arrives last wins.
     */
    send: trackRequest(pendingSends, () => [...pendingReads]),
  }
}

export type ChangeLog = ReturnType<typeof changeLog>

/**
 * A list of records. To change a record, replace it by a new object. Vue then has to watch only the
 * list, not the fields of each record. `key` is the field that identifies a record, and
 * `insertRecord` inserts a new one.
 */
export function recordList<T extends object>(
  { applyChange }: ChangeLog,
  key = 'id' as string & keyof T,
  insertRecord = (record: T, others: T[]) => [...others, record],
) {
  const list = shallowRef<T[]>([])
  /** If two records have the same key, the first one is used. */
  const recordsByKey = computed(() => {
    const records = new Map<unknown, T>()
    for (const record of list.value) {
      if (!records.has(record[key])) records.set(record[key], record)
    }
    return records
  })
  const get = (id: string) => recordsByKey.value.get(id)

  return {
    list,
    get,
    /**
     * Adds a record, unless the list already has a record with the same key. Does nothing if the hub
     * has sent no record.
     */
    add: (record: T | null) =>
      applyChange(() => {
        if (record && !recordsByKey.value.has(record[key]))
          list.value = insertRecord(record, list.value)
      }),
    /**
     * Sets some fields of a record. `changes` can also be a function that gets the record and
     * returns the new one.
     */
    update: (id: string, changes: Partial<T> | ((record: T) => T)) =>
      applyChange(() => {
        const record = get(id)
        if (!record) return
        const changed = typeof changes === 'function' ? changes(record) : { ...record, ...changes }
        list.value = list.value.with(list.value.indexOf(record), changed)
      }),
    remove: (id: string) =>
      applyChange(() => {
        if (get(id)) list.value = list.value.filter((record) => record[key] !== id)
      }),
  }
}

export type RecordList<T extends object> = ReturnType<typeof recordList<T>>
