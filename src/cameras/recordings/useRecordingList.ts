import { ref, shallowRef } from 'vue'
import { latestWins } from '@/core/async'
import { reasonOf } from '@/ui/useActions'
import { lastWeek, readRecordings } from './recordings'
import type { RecordingSegment } from './types'

/** What a camera recorded in some days; to begin with, in the last week. */
export function useRecordingList(
  cameraId: () => string | number | undefined,
  { limit, failure }: { limit: number; failure: string },
) {
  const range = ref(lastWeek())
  const segments = shallowRef<RecordingSegment[]>([])
  const loading = ref(false)
  const loadError = ref('')
  const latest = latestWins()

  /** Begins anew, perhaps with another camera. */
  function clear() {
    latest.drop()
    range.value = lastWeek()
    segments.value = []
    loading.value = false
    loadError.value = ''
  }

  async function load() {
    const id = cameraId()
    if (id === undefined) return
    const isLatest = latest()
    loading.value = true
    loadError.value = ''
    try {
      const answer = await readRecordings(id, range.value, limit)
      if (isLatest()) segments.value = answer
    } catch (error) {
      console.error(failure, error)
      if (!isLatest()) return
      segments.value = []
      loadError.value = reasonOf(error)
    } finally {
      if (isLatest()) loading.value = false
    }
  }

  return { range, segments, loading, loadError, clear, load }
}
