import { computed, getCurrentScope, onScopeDispose, ref } from 'vue'
import { reasonOf } from '@/ui/useActions'
import { singleFlight, withTimeout } from './async'
import { hubOnline, onHubConnect } from './hubEvents'
import { changeLog, recordList } from './recordList'
import { onSessionEnd } from './session'
import { ApiError, isHubUnavailable, nullIfNoRecord } from './transport'

const RETRY_MS = 10_000
/** A dialog closes only when `send` is done, so `send` waits no longer than this for the list. */
const MAX_REREAD_MS = 3000

/**
 * True if a retry after some seconds is useless. Unlike `isRefusedByServer`, this includes 4xx
 * responses without JSON, because some hubs respond so if they lack an endpoint. Such a list is only
 * loaded again after a reconnect.
 */
const isRefused = (reason: unknown) =>
  reason instanceof ApiError && reason.status >= 400 && reason.status < 500

interface Options<T> {
  /** Loads the whole list from the hub. */
  read: () => Promise<T[]>
  /** The field that identifies a record. The default is `id`. */
  key?: string & keyof T
  /** Inserts a new record. By default it is appended. */
  insertRecord?: (record: T, others: T[]) => T[]
  /** Returns the message to show when the list can't be loaded. */
  errorText?: (error: unknown) => string
  /** Called with each list that was loaded. */
  onLoaded?: (records: T[]) => void
  /**
   * Set this if the hub sends no events for the list. If the user changes something while the list
   * is loading, the list is then loaded once more: the first response may lack changes of other
   * users, and no event would report them later.
   */
  hasNoEvents?: boolean
}

/**
 * A list of records that is kept up to date with the hub. `load` loads it, and after each reconnect
 * it is loaded again. For each change in between, call `add`, `update` or `remove`: when the hub
 * sends an event, and in the callback of `send`. If the list is being loaded at that moment, the
 * response may lack the change, so the change is then applied to the response, too. The list is
 * emptied when the session ends.
 */
export function liveList<T extends object>(options: Options<T>) {
  const log = changeLog()
  const { list, ...records } = recordList<T>(log, options.key, options.insertRecord)
  const loading = ref(false)
  const loaded = ref(false)
  const error = ref<string | null>(null)
  const isFresh = ref(false)
  let shouldReload = false
  let requestCount = 0
  let newestResponse = 0
  let changeCount = 0
  let clearCount = 0
  let retryTimer: ReturnType<typeof setTimeout> | undefined

  async function read(request = options.read): Promise<void> {
    clearTimeout(retryTimer)
    const requestNumber = ++requestCount
    const changeCountBefore = changeCount
    let isOvertaken = false
    try {
      await log.read(request(), (answer, repeat) => {
        if (requestNumber < newestResponse) return
        isOvertaken = Boolean(options.hasNoEvents) && changeCountBefore !== changeCount
        if (isOvertaken) return
        newestResponse = requestNumber
        list.value = answer
        options.onLoaded?.(answer)
        repeat()
        isFresh.value = requestNumber === requestCount
        loaded.value = true
        loading.value = false
        error.value = null
      })
    } catch (reason) {
      if (requestNumber < requestCount) return
      console.error('Failed to load a list:', reason)
      error.value = (options.errorText ?? reasonOf)(reason)
      loading.value = false
      // If the hub was away or busy, try again. On a wall tablet there may be no user to do that.
      if (shouldReload && !isRefused(reason)) retryTimer = setTimeout(() => void reread(), RETRY_MS)
    }
    if (isOvertaken) await read(request)
  }

  /**
   * Loads the list, by `request` if given, otherwise by the option `read`. It never throws: a
   * failure is in `error`, and the list stays as it was.
   */
  async function load(request?: () => Promise<T[]>): Promise<void> {
    shouldReload = true
    loading.value = true
    error.value = null
    await read(request)
  }
  const loadFirst = singleFlight(() => load())

  /**
   * Loads the list again if `load` was called before. It doesn't set `loading`, so the screen goes
   * on showing the present list.
   */
  async function reread(): Promise<void> {
    if (shouldReload) await read()
  }

  function unlessCleared<A>(storeResponse: (answer: A) => void) {
    const clearCountBefore = clearCount
    return (answer: A, repeat: () => void) => {
      if (clearCountBefore !== clearCount) return
      storeResponse(answer)
      repeat()
    }
  }

  /**
   * Awaits a request that changes something, then calls `storeResponse` with the response to update
   * the list. It throws if the request fails. Some hubs respond only "OK": the response is then null,
   * and the list is loaded again to show the change.
   */
  async function send<A>(request: Promise<A>, storeResponse: (answer: A) => void): Promise<A> {
    const storeUnlessCleared = unlessCleared<A>((answer) => {
      changeCount++
      storeResponse(answer)
    })
    try {
      const answer = await log.send(request.then(nullIfNoRecord), storeUnlessCleared)
      if (answer === null) await withTimeout(MAX_REREAD_MS, reread())
      return answer
    } catch (reason) {
      // Without a response, the hub may still have made the change, so load the list again.
      if (isHubUnavailable(reason)) void reread()
      throw reason
    }
  }

  /**
   * Like `send`, but for a request that changes nothing and only loads a single record, or data of
   * a single record.
   */
  const readPart = <A>(request: Promise<A>, storeResponse: (answer: A) => void): Promise<A> =>
    log.readPart(request, unlessCleared(storeResponse))

  /** Stops loading the list again after failures and reconnects, until `load` is called. */
  function pause() {
    shouldReload = false
    clearTimeout(retryTimer)
  }

  /**
   * Ignores all responses that are still on their way. Call this before loading a different list,
   * such as the widgets of another dashboard.
   */
  function ignorePending() {
    newestResponse = ++requestCount
  }

  /** Empties the list, and ignores all responses that are still on their way. */
  function clear() {
    pause()
    clearCount++
    ignorePending()
    loadFirst.drop()
    list.value = []
    loading.value = loaded.value = isFresh.value = false
    error.value = null
  }

  onHubConnect(() => {
    isFresh.value = false
    void reread()
  })
  onSessionEnd(clear)
  if (getCurrentScope()) onScopeDispose(pause)

  return {
    list,
    ...records,
    loading,
    loaded,
    error,
    /**
     * False while the list may be outdated: there is no connection, or the list hasn't been loaded
     * since the last reconnect.
     */
    isCurrent: computed(() => hubOnline.value && isFresh.value),
    load,
    /** Loads the list, unless it is loaded or loading already. */
    initialize: async () => {
      if (!loaded.value) await loadFirst()
    },
    reread,
    pause,
    ignorePending,
    clear,
    send,
    readPart,
    /**
     * Applies a change to data that arrives in the same response as the list, but isn't in the
     * list. If an older response arrives later, the change is applied again, as with `add`.
     */
    applyChange: log.applyChange,
  }
}
