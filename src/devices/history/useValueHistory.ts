import { onScopeDispose, ref, shallowRef } from 'vue'
import { onHubConnect } from '@/core/hubEvents'
import { isHubUnavailable } from '@/core/transport'
import { loadHistory, periodStart, type ValueHistory } from './valueHistory'

/** Loads the history for a chart. Loading another value or period cancels the previous request. */
export function useValueHistory() {
  const history = shallowRef<ValueHistory | null>(null)
  const loading = ref(false)
  const error = ref<string | null>(null)
  let request = new AbortController()
  /**
   * The last request, if it failed because the hub was unavailable. It is repeated after a
   * reconnect.
   */
  let failedRequest: [valueId: string, period: string] | null = null

  async function load(valueId: string, period: string) {
    request.abort()
    const { signal } = (request = new AbortController())
    loading.value = true
    error.value = null
    failedRequest = null
    const now = Date.now()
    try {
      const answer = await loadHistory(valueId, periodStart(period, now), now, signal)
      if (!signal.aborted) history.value = answer
    } catch (failure) {
      if (signal.aborted) return
      error.value = (failure instanceof Error && failure.message) || 'Failed to load history'
      history.value = null
      if (isHubUnavailable(failure)) failedRequest = [valueId, period]
    } finally {
      if (!signal.aborted) loading.value = false
    }
  }

  onHubConnect(() => {
    if (failedRequest) void load(...failedRequest)
  })
  onScopeDispose(() => request.abort())
  return { history, loading, error, load }
}
