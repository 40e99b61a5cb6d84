import { ref, toRefs, watch } from 'vue'
import { useHubRecord } from '@/core/useHubRecord'
import { lastWeek, readRecordings } from './recordings'
import type { RecordingSegment } from './types'

/** What a camera recorded in some days; to begin with, in the last week. Without a camera there is none. */
export function useRecordingList(
  cameraId: () => string | number | undefined,
  { limit, failure }: { limit: number; failure: string },
) {
  const range = ref(lastWeek())
  watch(cameraId, () => (range.value = lastWeek()))
  const read = useHubRecord<RecordingSegment[]>({
    initial: [],
    shallow: true,
    key: () => cameraId()?.toString(),
    load: (id) => readRecordings(id, range.value, limit),
    log: failure,
  })
  const { record: segments, loading, loadError } = toRefs(read)
  return { range, segments, loading, loadError, load: read.reload }
}
