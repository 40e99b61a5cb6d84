import { reactive } from 'vue'
import { singleFlight } from '@/core/async'
import { hubList, isRecord } from '@/core/hubList'
import { onSessionEnd } from '@/core/session'
import { apiJson } from '@/core/transport'

/** A list that the hub keeps of what happened, newest first. */
export function useLog<T extends { id: string }>(path: () => string, defaults: Partial<T>) {
  const log = reactive({
    entries: [] as T[],
    loading: false,
    error: '',
    load: singleFlight(async () => {
      const mine = session
      log.loading = true
      try {
        const answer = await apiJson(path())
        const list = isRecord(answer) ? answer.entries : answer
        if (mine !== session) return
        log.entries = hubList<T>(list ?? [], 'id', defaults)
        log.error = ''
      } catch (reason) {
        if (mine === session) log.error = (reason as Error).message
      } finally {
        if (mine === session) log.loading = false
      }
    }),
  }) as { entries: T[]; loading: boolean; error: string; load: () => Promise<void> }
  let session = 0

  onSessionEnd(() => {
    session++
    Object.assign(log, { entries: [], loading: false, error: '' })
  })
  return log
}
