import { reactive } from 'vue'
import { latestWins } from '@/core/async'
import { onHubConnect } from '@/core/hubEvents'
import { isRecord, withDefaults } from '@/core/hubList'
import { onSessionEnd } from '@/core/session'
import { ApiError, apiJson } from '@/core/transport'
import { reasonOf } from '@/ui/useActions'

/** How reading a record went, whatever it holds. */
export interface HubReadState {
  loaded: boolean
  loading: boolean
  loadError: string
  /** Reads the record anew. What was typed is lost with it: for where that is meant. */
  reload(): Promise<void>
}

export interface HubRecord<T extends object> extends HubReadState {
  record: T
  /** Takes what the hub answered to a change; a read that is still on its way is older than that. */
  take(record: T): void
}

/** The record at a path of the hub, completed where it has gaps. */
export async function readRecord<T extends object>(path: string, defaults: T): Promise<T> {
  const answer = await apiJson(path)
  // A hub that keeps nothing yet answers nothing. Anything else was not read: it isn't saved over.
  if (answer !== null && !isRecord(answer))
    throw new TypeError('The hub did not answer with a record')
  return withDefaults((answer ?? defaults) as T, defaults)
}

/** A record of the hub, read when its page opens, and again if that failed for want of a line. */
export function useHubRecord<T extends object>({
  initial,
  load,
}: {
  /** What is shown until the hub has answered. */
  initial: T
  /** Reads the hub's record and completes it. */
  load: () => Promise<T>
}): HubRecord<T> {
  const latest = latestWins()
  let isUnanswered = false
  const untouched = () => ({
    record: structuredClone(initial),
    loaded: false,
    loading: false,
    loadError: '',
  })

  const read = reactive({
    ...untouched(),
    take(record: T) {
      latest.drop()
      Object.assign(read, { record, loaded: true, loading: false, loadError: '' })
    },
    async reload() {
      const isLatest = latest()
      read.loading = true
      try {
        const record = await load()
        if (isLatest()) read.take(record)
      } catch (error) {
        if (!isLatest()) return
        isUnanswered = !(error instanceof ApiError) || error.status > 500
        read.loadError = reasonOf(error)
        read.loading = false
        console.error('[Settings] Failed to load:', error)
      }
    },
  }) as HubRecord<T>

  onHubConnect(() => {
    if (read.loadError && isUnanswered && !read.loading) void read.reload()
  })
  // What is on the screen belongs to another person now, or to another hub.
  onSessionEnd(() => {
    latest.drop()
    Object.assign(read, untouched())
  })
  void read.reload()

  return read
}
