import { reactive, shallowRef, watch } from 'vue'
import { reasonOf } from '@/ui/useActions'
import { latestWins } from './async'
import { onHubConnect } from './hubEvents'
import { isRecord, withDefaults } from './hubList'
import { onSessionEnd, sameSession } from './session'
import { apiJson, isUnanswered } from './transport'

/** How reading a record went, whatever it holds. */
export interface HubReadState {
  loaded: boolean
  loading: boolean
  loadError: string
  /** Reads the record anew. What was typed is lost with it: for where that is meant. */
  reload(): Promise<void>
}

export interface HubRecord<T> extends HubReadState {
  record: T
  /** Takes what the hub answered to a change; a read that is still on its way is older than that. */
  take(record: T): void
  /**
   * Awaits a request that changes the record. After a failure the record is read again, because the hub
   * may have made the change although its response got lost, or another user was first. It is also read
   * again if it was still loading when the change succeeded.
   */
  send<A>(request: Promise<A>): Promise<A>
}

/** The record at a path of the hub, completed where it has gaps. */
export async function readRecord<T extends object>(path: string, defaults: T): Promise<T> {
  const answer = await apiJson(path)
  // A hub that keeps nothing yet answers nothing. Anything else was not read: it isn't saved over.
  if (answer !== null && !isRecord(answer)) throw new TypeError('Unexpected response from the hub')
  return withDefaults((answer ?? defaults) as T, defaults)
}

interface Options<T> {
  /** What is shown until the hub has answered. */
  initial: T
  /** Reads the hub's record and completes it. */
  load: (key: string) => Promise<T>
  /**
   * What the record depends on, such as an id or a filter: for another one it is read anew, and not at
   * all as long as there is none.
   */
  key?: () => string | null | undefined | false
  /** For long lists: another record shows, a change within it doesn't. */
  shallow?: boolean
  /** What people are told when it can't be had, and what the log says before the error. */
  reason?: (error: unknown) => string
  log?: string
}

/**
 * A record or list of the hub, read when its page opens, and again if that failed for want of a line.
 * Of several answers the newest request's is kept.
 */
export function useHubRecord<T>({
  initial,
  load,
  key,
  shallow = false,
  reason = reasonOf,
  log = 'Failed to load from the hub:',
}: Options<T>): HubRecord<T> {
  const latest = latestWins()
  /** The key of what is shown. */
  let owner = ''
  let isMissed = false
  /** The hub returned while a request was under way, which may still end as one to a hub that is away. */
  let isBack = false
  const untouched = () => ({
    record: structuredClone(initial),
    loaded: false,
    loading: false,
    loadError: '',
  })

  const read = reactive({
    ...untouched(),
    ...(shallow && { record: shallowRef(structuredClone(initial)) }),
    take(record: T) {
      latest.drop()
      isMissed = false
      Object.assign(read, { record, loaded: true, loading: false, loadError: '' })
    },
    async send<A>(request: Promise<A>) {
      const isSame = sameSession()
      try {
        const answer = await request
        // The response that is still on its way may have been read before the change.
        if (isSame() && read.loading) void read.reload()
        return answer
      } catch (error) {
        if (isSame()) void read.reload()
        throw error
      }
    },
    async reload() {
      const wanted = key ? key() : 'record'
      if (!wanted) return
      // Nothing is shown for what it isn't.
      if (wanted !== owner) forget()
      owner = wanted
      const isLatest = latest()
      isBack = false
      read.loading = true
      try {
        const record = await load(wanted)
        if (isLatest()) read.take(record)
      } catch (error) {
        if (!isLatest()) return
        console.error(log, error)
        isMissed = isUnanswered(error)
        read.loadError = reason(error)
        read.loading = false
        if (isMissed && isBack) void read.reload()
      }
    },
  }) as HubRecord<T>

  function forget() {
    latest.drop()
    isMissed = false
    Object.assign(read, untouched())
  }

  if (key) watch(key, () => void read.reload())
  onHubConnect(() => {
    if (read.loading) isBack = true
    else if (isMissed) void read.reload()
  })
  // What is on the screen belongs to another person now, or to another hub.
  onSessionEnd(forget)
  void read.reload()

  return read
}
