import { ref, shallowRef, type ShallowRef } from 'vue'
import { latestWins } from '@/core/async'
import { onHubConnect } from '@/core/hubEvents'
import { parseRecords, isRecord } from '@/core/parseRecords'
import { onSessionEnd, sameSession } from '@/core/session'
import { apiJson, apiSend } from '@/core/transport'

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
  async function load(path: string, read: (answer: unknown) => T): Promise<void> {
    const isLatest = latest()
    loading.value = true
    try {
      const answer = read(await apiJson(path))
      if (isLatest()) setData(answer)
    } finally {
      if (isLatest()) loading.value = false
    }
  }

  /**
   * Sets a newer value, for example from an event. Responses that are still on their way are then
   * ignored.
   */
  function setData(next: T) {
    latest.drop()
    data.value = next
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
  read: (record: T) => T = (record) => record,
) {
  const { data, setData, ...state } = createLoader<T[]>([])
  const load = () => state.load(path, (answer) => parseRecords<T>(answer, 'id').map(read))

  /**
   * True after a failed change, until the list is loaded again. The hub may have made the change
   * although its response got lost, or another user may have changed the record. The hub sends no
   * event for either.
   */
  let needsReload = false
  async function reloadAfterFailure() {
    needsReload = true
    await load().then(
      () => (needsReload = false),
      () => {},
    )
  }
  onHubConnect(() => needsReload && void reloadAfterFailure())

  async function send(
    method: 'POST' | 'PUT' | 'DELETE',
    at: string,
    apply: (answer: T) => T[],
    body?: object,
  ): Promise<T> {
    const isSame = sameSession()
    const answer = await apiSend<T>(method, at, body).catch((error) => {
      if (isSame()) void reloadAfterFailure()
      throw error
    })
    if (isSame() && isRecord(answer)) setData(apply(read(answer as T)))
    else if (isSame() && method === 'DELETE') setData(apply(answer))
    return answer
  }

  return {
    ...state,
    data,
    load,
    create: (body: object, method: 'POST' | 'PUT' = 'POST', at = path) =>
      // The list may have been loaded in the meantime and contain the new record already.
      send(method, at, (made) => [...data.value.filter(({ id }) => id !== made.id), made], body),
    update: (id: string, at: string, body: object) =>
      send('PUT', at, (record) => data.value.map((item) => (item.id === id ? record : item)), body),
    async remove(id: string, at: string): Promise<void> {
      await send('DELETE', at, () => data.value.filter((item) => item.id !== id))
    },
  }
}
