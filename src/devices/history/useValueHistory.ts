import { onScopeDispose, ref, shallowRef } from 'vue'
import { loadHistory, periodStart, type ValueHistory } from './valueHistory'

/**
 * The history that a chart shows. One request is under way at a time: whoever asks for another
 * value or period gives up the one before.
 */
export function useValueHistory() {
  const history = shallowRef<ValueHistory | null>(null)
  const loading = ref(false)
  const error = ref<string | null>(null)
  let asked = new AbortController()

  async function load(valueId: string, period: string) {
    asked.abort()
    const { signal } = (asked = new AbortController())
    loading.value = true
    error.value = null
    const now = Date.now()
    try {
      const answer = await loadHistory(valueId, periodStart(period, now), now, signal)
      if (!signal.aborted) history.value = answer
    } catch (failure) {
      if (signal.aborted) return
      error.value = (failure instanceof Error && failure.message) || 'Failed to load history'
      history.value = null
    } finally {
      if (!signal.aborted) loading.value = false
    }
  }

  onScopeDispose(() => asked.abort())
  return { history, loading, error, load }
}
