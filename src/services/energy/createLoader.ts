import { ref, shallowRef, type ShallowRef } from 'vue'
import { latestWins } from '@/core/async'
import { onHubConnect } from '@/core/hubEvents'
import { parseRecords, isRecord } from '@/core/parseRecords'
import { onSessionEnd, sameSession } from '@/core/session'
import { apiJson, apiSend, nullIfNoRecord } from '@/core/transport'

/**
 * A value that a store loads from the hub. If several requests overlap, only the response to the
 * newest one is used.
 */
export function createLoader<T>(initial: T) {
  const data = shallowRef(initial) as ShallowRef<T>
  const loaded = ref(false)
  const loading = ref(false)
  const latest = latestWins()

  /** Loads the value. If that fails, it throws, and the last known value stays. */
  async function load(path: string, parse: (answer: unknown) => T): Promise<void> {
    const isLatest = latest()
    loading.value = true
    try {
      const answer = parse(await apiJson(path))
      if (isLatest()) setData(answer)
    } finally {
      if (isLatest()) loading.value = false
    }
  }

  /**
   * Sets a newer value, for example from an event. Responses that are still on their way are then
   * ignored, because they may contain an older value.
   */
  function setData(newData: T) {
    latest.drop()
    data.value = newData
    loaded.value = true
    loading.value = false
  }

  onSessionEnd(() => {
    setData(initial)
    loaded.value = false
  })

  return { data, loaded, loading, load, setData }
}

/**
 * A list of records that can also be changed. It shows a change only after the hub has accepted it.
 */
export function createListLoader<T extends { id: string }>(
  path: string,
  parseRecord: (record: T) => T = (record) => record,
) {
  const { data, setData, ...state } = createLoader<T[]>([])
  const load = () => state.load(path, (answer) => parseRecords<T>(answer, 'id').map(parseRecord))

  /**
   * True if a change has failed, or its response had no record, and the list hasn't been loaded
   * again yet. The list may then be wrong: the hub may have made the change although its response
   * got lost, or another user may have changed the record. The hub sends no event for either.
   */
  let needsReload = false
  async function reloadOutdated() {
    needsReload = true
    await load().then(
      () => (needsReload = false),
      () => {},
    )
  }
  onHubConnect(() => needsReload && void reloadOutdated())

  async function send(
    method: 'POST' | 'PUT' | 'DELETE',
    requestPath: string,
    apply: (answer: T) => T[],
    body?: object,
  ): Promise<T> {
    const isSameSession = sameSession()
    const answer = await apiSend<T>(method, requestPath, body).catch((error) => {
      if (isSameSession()) void reloadOutdated()
      throw error
    })
    const record = nullIfNoRecord(answer)
    if (!isSameSession()) return answer
    if (method === 'DELETE') setData(apply(answer))
    else if (isRecord(record)) setData(apply(parseRecord(record as T)))
    // Some hubs respond only "OK". Wait for the list, because a form may need the new record's id.
    else await reloadOutdated()
    return answer
  }

  return {
    ...state,
    data,
    load,
    create: (body: object, method: 'POST' | 'PUT' = 'POST', requestPath = path) =>
      // If the list was loaded during this request, it may already contain the new record. Replace
      // the record, so that it isn't in the list twice.
      send(
        method,
        requestPath,
        (created) => [...data.value.filter(({ id }) => id !== created.id), created],
        body,
      ),
    update: (id: string, requestPath: string, body: object) =>
      send(
        'PUT',
        requestPath,
        (record) => data.value.map((item) => (item.id === id ? record : item)),
        body,
      ),
    async remove(id: string, requestPath: string): Promise<void> {
      await send('DELETE', requestPath, () => data.value.filter((item) => item.id !== id))
    },
  }
}
