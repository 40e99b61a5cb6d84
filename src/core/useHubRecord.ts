import { reactive, shallowRef, watch } from 'vue'
import { reasonOf } from '@/ui/useActions'
import { latestWins } from './async'
import { onHubConnect } from './hubEvents'
import { isRecord, fillDefaults } from './parseRecords'
import { onSessionEnd, sameSession } from './session'
import { apiJson, isRefusedByServer } from './transport'

/** The loading state of a record, without its content. */
export interface HubReadState {
  loaded: boolean
  loading: boolean
  loadError: string
  /** Loads the record again. If the user has typed into it, that text is lost. */
  reload(): Promise<void>
}

export interface HubRecord<T> extends HubReadState {
  record: T
  /**
   * Sets the record to what the hub returned for a change. Loads that are still on their way are
   * ignored, because they are older.
   */
  setRecord(record: T): void
  /**
   * Awaits a request that changes the record. After a failure, the record is loaded again: the hub
   * may have made the change although its response got lost, or another user may have changed the
   * record first. After a success, the record is loaded again only if it was being loaded at the
   * same time, because the loaded version may lack the change.
   */
  send<A>(request: Promise<A>): Promise<A>
}

/** Loads the record at this path, and fills missing fields with defaults. */
export async function readRecord<T extends object>(path: string, defaults: T): Promise<T> {
  const answer = await apiJson(path)
  // Null means that the hub has stored nothing yet. Any other response that isn't a record is an
  // error: a form must not show defaults for it, and then save them over the stored record.
  if (answer !== null && !isRecord(answer)) throw new TypeError('Unexpected response from the hub')
  return fillDefaults((answer ?? defaults) as T, defaults)
}

interface Options<T> {
  /** The value of `record` until the hub has responded. */
  initial: T
  /** Loads the record from the hub. Its argument is what the option `key` has returned. */
  load: (key: string) => Promise<T>
  /**
   * Returns what the record depends on, such as an id or a filter. When the returned value changes,
   * the record is loaded again. While it is empty, nothing is loaded.
   */
  key?: () => string | null | undefined | false
  /**
   * For long lists. The screen is then updated only when the whole record is replaced, not when
   * something in it changes.
   */
  shallow?: boolean
  /**
   * `errorText` returns the message to show when loading fails. `log` is written to the console,
   * followed by the error.
   */
  errorText?: (error: unknown) => string
  log?: string
}

/**
 * Loads a record or list when its component is created. If that fails, it is loaded again after the
 * reconnect, unless the hub has refused the request. If several requests overlap, only the newest
 * response is used.
 */
export function useHubRecord<T>({
  initial,
  load,
  key,
  shallow = false,
  errorText = reasonOf,
  log = 'Failed to load from the hub:',
}: Options<T>): HubRecord<T> {
  const latest = latestWins()
  /** The key of the record that is shown. */
  let loadedKey = ''
  let needsRetry = false
  /**
   * True if the hub has reconnected while a request was on its way. If that request still fails, it
   * is repeated.
   */
  let hasReconnected = false
  const initialState = () => ({
    record: structuredClone(initial),
    loaded: false,
    loading: false,
    loadError: '',
  })

  const hubRecord = reactive({
    ...initialState(),
    ...(shallow && { record: shallowRef(structuredClone(initial)) }),
    setRecord(record: T) {
      latest.drop()
      needsRetry = false
      Object.assign(hubRecord, { record, loaded: true, loading: false, loadError: '' })
    },
    async send<A>(request: Promise<A>) {
      const isSameSession = sameSession()
      try {
        const answer = await request
        // If the record is still loading, the hub may have read it before the change. So load it
        // again.
        if (isSameSession() && hubRecord.loading) void hubRecord.reload()
        return answer
      } catch (error) {
        if (isSameSession()) void hubRecord.reload()
        throw error
      }
    },
    async reload() {
      const newKey = key ? key() : 'record'
      if (!newKey) return
      // If the key has changed, remove the old record. Otherwise it would be shown under the new
      // key until the new record is loaded.
      if (newKey !== loadedKey) reset()
      loadedKey = newKey
      const isLatest = latest()
      hasReconnected = false
      hubRecord.loading = true
      try {
        const record = await load(newKey)
        if (isLatest()) hubRecord.setRecord(record)
      } catch (error) {
        if (!isLatest()) return
        console.error(log, error)
        needsRetry = !isRefusedByServer(error)
        hubRecord.loadError = errorText(error)
        hubRecord.loading = false
        if (needsRetry && hasReconnected) void hubRecord.reload()
      }
    },
  }) as HubRecord<T>

  function reset() {
    latest.drop()
    needsRetry = false
    Object.assign(hubRecord, initialState())
  }

  if (key) watch(key, () => void hubRecord.reload())
  onHubConnect(() => {
    if (hubRecord.loading) hasReconnected = true
    else if (needsRetry) void hubRecord.reload()
  })
  // The record belongs to the previous user or hub, so remove it.
  onSessionEnd(reset)
  void hubRecord.reload()

  return hubRecord
}
