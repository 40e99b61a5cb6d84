import { shallowReactive, watch } from 'vue'
import { latestWins } from '@/core/async'
import { ApiError } from '@/core/transport'
import { readDatapoints, type DatapointSet } from './datapoints'

const FAILED = 'Failed to load datapoints'

/** What an integration reaches, as it stood when the list was opened. */
export function useDatapointSet(integrationId: () => string) {
  const latest = latestWins()
  // Shallow: a wiring has thousands of addresses, and none of them changes here.
  const read = shallowReactive({
    set: null as DatapointSet | null,
    loading: true,
    error: '',
    async reload() {
      const isLatest = latest()
      Object.assign(read, { set: null, loading: true, error: '' })
      try {
        if (!integrationId()) throw new Error('No integration ID provided')
        const set = await readDatapoints(integrationId())
        if (isLatest()) read.set = set
      } catch (error) {
        const isRefused = error instanceof ApiError && error.status >= 400
        if (isLatest()) read.error = (!isRefused && (error as Error).message) || FAILED
      } finally {
        if (isLatest()) read.loading = false
      }
    },
  })
  watch(integrationId, () => void read.reload(), { immediate: true })
  return read
}
