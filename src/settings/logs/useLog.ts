import { reactive } from 'vue'
import { latestWins } from '@/core/async'
import { hubList, isRecord } from '@/core/hubList'
import { onSessionEnd } from '@/core/session'
import { apiJson } from '@/core/transport'

/** A list that the hub keeps of what happened, newest first. */
export function useLog<T extends { id: string }>(path: () => string, defaults: Partial<T>) {
  const latest = latestWins()
  const log = reactive({
    entries: [] as T[],
    loading: false,
    error: '',
    async load() {
      const isLatest = latest()
      log.loading = true
      try {
        const answer = await apiJson(path())
        if (!isLatest()) return
        const list = isRecord(answer) ? answer.entries : answer
        log.entries = hubList<T>(list ?? [], 'id', defaults)
        log.error = ''
      } catch (reason) {
        if (isLatest()) log.error = (reason as Error).message
      } finally {
        if (isLatest()) log.loading = false
      }
    },
  }) as { entries: T[]; loading: boolean; error: string; load: () => Promise<void> }

  onSessionEnd(() => {
    latest.drop()
    Object.assign(log, { entries: [], loading: false, error: '' })
  })
  return log
}
