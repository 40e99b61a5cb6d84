import { reactive, ref, shallowRef } from 'vue'
import { latestWins } from '@/core/async'
import { useToast } from '@/shell/useToast'
import { confirmDialog } from '@/ui/confirmDialog'
import { reasonOf } from '@/ui/useActions'
import type { Camera } from '../types'
import { deleteRecording, deleteRecordings, lastWeek, readRecordings } from './recordings'
import type { RecordingSegment } from './types'

const LIMIT = 200

/** One camera's recordings of some days. What is to be deleted is asked about first. */
export function useRecordings(
  camera: () => Pick<Camera, 'cameraId' | 'cameraName'> | undefined,
  deleted: () => void,
) {
  const range = reactive(lastWeek())
  const segments = shallowRef<RecordingSegment[]>([])
  const loading = ref(false)
  const loadError = ref('')
  const latest = latestWins()

  /** Begins anew, perhaps with another camera. */
  function clear() {
    latest.drop()
    Object.assign(range, lastWeek())
    segments.value = []
    loading.value = false
    loadError.value = ''
  }

  async function load() {
    const owner = camera()
    if (!owner) return
    const isLatest = latest()
    loading.value = true
    loadError.value = ''
    try {
      const answer = await readRecordings(owner.cameraId, range, LIMIT)
      if (isLatest()) segments.value = answer
    } catch (error) {
      console.error('Error loading recordings:', error)
      if (!isLatest()) return
      segments.value = []
      loadError.value = reasonOf(error)
    } finally {
      if (isLatest()) loading.value = false
    }
  }

  async function remove({ cameraId, recordingEventId }: RecordingSegment) {
    const isSure = await confirmDialog({
      title: 'Delete this recording event?',
      message: 'All segments will be permanently deleted.',
      confirmLabel: 'Delete',
      danger: true,
    })
    if (!isSure) return
    try {
      await deleteRecording(cameraId, recordingEventId)
      segments.value = segments.value.filter((item) => item.recordingEventId !== recordingEventId)
      deleted()
    } catch (error) {
      console.error('Error deleting recording:', error)
      useToast().error(`The recording could not be deleted: ${reasonOf(error)}`)
    }
  }

  const isDeletingAll = ref(false)
  async function removeAll() {
    const owner = camera()
    if (!owner || isDeletingAll.value) return
    const isSure = await confirmDialog({
      title: `Delete ALL recordings for "${owner.cameraName}"?`,
      message: 'This cannot be undone.',
      confirmLabel: 'Delete All',
      danger: true,
    })
    if (!isSure) return
    isDeletingAll.value = true
    try {
      await deleteRecordings(owner.cameraId)
      if (camera()?.cameraId === owner.cameraId) segments.value = []
      deleted()
    } catch (error) {
      console.error('Error deleting all recordings:', error)
      useToast().error(`The recordings could not be deleted: ${reasonOf(error)}`)
    } finally {
      isDeletingAll.value = false
    }
  }

  return { range, segments, loading, loadError, isDeletingAll, clear, load, remove, removeAll }
}
