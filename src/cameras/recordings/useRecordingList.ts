import { ref, toRefs, watch } from 'vue'
import { useHubRecord } from '@/core/useHubRecord'
import { lastWeek, readRecordings } from './recordings'
import type { RecordingSegment } from './types'

/**
 * Loads a camera's recordings in a range of days, at first the last week. Without a camera, the
 * list is empty.
 */
export function useRecordingList(
  cameraId: () => string | number | undefined,
  { limit, logText }: { limit: number; logText: string },
) {
  const range = ref(lastWeek())
  watch(cameraId, () => (range.value = lastWeek()))
  const query = useHubRecord<RecordingSegment[]>({
    initial: [],
    shallow: true,
    key: () => cameraId()?.toString(),
    load: (id) => readRecordings(id, range.value, limit),
    log: logText,
  })
  const { record: segments, loading, loadError } = toRefs(query)
  return { range, segments, loading, loadError, load: query.reload }
}
