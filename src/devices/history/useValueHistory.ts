import { onScopeDispose, ref, shallowRef } from 'vue'
import { onHubConnect } from '@/core/hubEvents'
import { isUnanswered } from '@/core/transport'
import { loadHistory, periodStart, type ValueHistory } from './valueHistory'

/** Loads the history for a chart. Loading another value or period cancels the request before. */
export function useValueHistory() {
  const history = shallowRef<ValueHistory | null>(null)
  const loading = ref(false)
  const error = ref<string | null>(null)
  let asked = new AbortController()
  /** The last request, if the hub couldn't be reached. It is repeated after a reconnect. */
  let missed: [valueId: string, period: string] | null = null

  async function load(valueId: string, period: string) {
    asked.abort()
    const { signal } = (asked = new AbortController())
    loading.value = true
    error.value = null
    missed = null
    const now = Date.now()
    try {
      const answer = await loadHistory(valueId, periodStart(period, now), now, signal)
      if (!signal.aborted) history.value = answer
    } catch (failure) {
      if (signal.aborted) return
      error.value = (failure instanceof Error && failure.message) || 'Failed to load history'
      history.value = null
      if (isUnanswered(failure)) missed = [valueId, period]
    } finally {
      if (!signal.aborted) loading.value = false
    }
  }

  onHubConnect(() => {
    if (missed) void load(...missed)
  })
  onScopeDispose(() => asked.abort())
  return { history, loading, error, load }
}
