import { computed, getCurrentScope, onScopeDispose, ref } from 'vue'
import { reasonOf } from '@/ui/useActions'
import { singleFlight } from './async'
import { hubOnline, onHubConnect } from './hubEvents'
import { changeLog, recordList } from './recordList'
import { onSessionEnd } from './session'
import { ApiError, isUnanswered } from './transport'

const RETRY_MS = 10_000

const isRefused = (reason: unknown) =>
  reason instanceof ApiError && reason.status >= 400 && reason.status < 500

interface Options<T> {
  /** Asks the hub for the whole list. */
  read: () => Promise<T[]>
  /** What names a record, if not `id`. */
  key?: string & keyof T
  /** Where a new record goes, if not to the end. */
  withNew?: (record: T, others: T[]) => T[]
  /** What people are told when the list can't be had. */
  reason?: (error: unknown) => string
  /** Hears of each list that was read. */
  onRead?: (records: T[]) => void
  /**
   * No event tells what others change: an answer that a change made here has overtaken may lack theirs.
   * It is dropped, and the list read again.
   */
  isUntold?: boolean
}

/**
 * A list that follows the hub. It is read by `load`, and then after each reconnect; `add`, `update`
 * and `remove` keep it current between, with what events tell and what the hub answers to `send`. No
 * answer that was on its way meanwhile undoes them. With the session it is forgotten.
 */
export function liveList<T extends object>(options: Options<T>) {
  const log = changeLog()
  const { list, ...records } = recordList<T>(log, options.key, options.withNew)
  const loading = ref(false)
  /** The list has been read. */
  const loaded = ref(false)
  const error = ref<string | null>(null)
  const isHeard = ref(false)
  let isWanted = false
  let asked = 0
  let answered = 0
  let sent = 0
  let forgotten = 0
  let nextRead: ReturnType<typeof setTimeout> | undefined

  async function read(request = options.read): Promise<void> {
    clearTimeout(nextRead)
    const mine = ++asked
    const before = sent
    let isOvertaken = false
    try {
      await log.read(request(), (answer, repeat) => {
        if (mine < answered) return
        isOvertaken = Boolean(options.isUntold) && before !== sent
        if (isOvertaken) return
        answered = mine
        list.value = answer
        options.onRead?.(answer)
        repeat()
        isHeard.value = mine === asked
        loaded.value = true
        loading.value = false
        error.value = null
      })
    } catch (reason) {
      if (mine < asked) return
      console.error('Failed to load a list:', reason)
      error.value = (options.reason ?? reasonOf)(reason)
      loading.value = false
      // Nobody is at a tablet on a wall to ask a hub again that was away or busy.
      if (isWanted && !isRefused(reason)) nextRead = setTimeout(() => void reread(), RETRY_MS)
    }
    if (isOvertaken) await read(request)
  }

  /** Never fails: `error` tells, and the list stays as it was. It may be read in another way. */
  async function load(request?: () => Promise<T[]>): Promise<void> {
    isWanted = true
    loading.value = true
    error.value = null
    await read(request)
  }
  const loadFirst = singleFlight(() => load())

  /** The same for a list that somebody has asked for before, while people go on with what is shown. */
  async function reread(): Promise<void> {
    if (isWanted) await read()
  }

  function unlessForgotten<A>(take: (answer: A) => void) {
    const before = forgotten
    return (answer: A, repeat: () => void) => {
      if (before !== forgotten) return
      take(answer)
      repeat()
    }
  }

  /** Waits for the hub's answer to a change and raises its refusal; `take` changes the list by it. */
  async function send<A>(request: Promise<A>, take: (answer: A) => void): Promise<A> {
    const taken = unlessForgotten<A>((answer) => {
      sent++
      take(answer)
    })
    try {
      return await log.send(request, taken)
    } catch (reason) {
      // Without an answer only the hub knows whether it made the change.
      if (isUnanswered(reason)) void reread()
      throw reason
    }
  }

  /** The same for a single record, or what belongs to one, that is read by itself. */
  const readPart = <A>(request: Promise<A>, take: (answer: A) => void): Promise<A> =>
    log.readPart(request, unlessForgotten(take))

  /** Until the next `load` nobody looks at it. */
  function rest() {
    isWanted = false
    clearTimeout(nextRead)
  }

  /** The next `load` is for another list: no answer that is still on its way belongs to it. */
  function drop() {
    answered = ++asked
  }

  /** Empties it, also of what is still to come. */
  function forget() {
    rest()
    forgotten++
    drop()
    loadFirst.drop()
    list.value = []
    loading.value = loaded.value = isHeard.value = false
    error.value = null
  }

  onHubConnect(() => {
    isHeard.value = false
    void reread()
  })
  onSessionEnd(forget)
  if (getCurrentScope()) onScopeDispose(rest)

  return {
    list,
    ...records,
    loading,
    loaded,
    error,
    /** False while something may have happened that nobody here has heard of. */
    isCurrent: computed(() => hubOnline.value && isHeard.value),
    load,
    /** Loads it unless it is there, or on its way. */
    initialize: async () => {
      if (!loaded.value) await loadFirst()
    },
    reread,
    rest,
    drop,
    forget,
    send,
    readPart,
    /** For what changes with the list and isn't in it. */
    change: log.make,
  }
}
