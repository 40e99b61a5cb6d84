/*
 * Combines a camera's recording list with two ways to delete from it. Both ask the user first,
 * then wait for the hub, and only then change the shared `segments` and call `onDeleted`. If the
 * request fails, the list stays as it was and a toast tells the reason.
 */
import { ref } from 'vue'
import { useToast } from '@/shell/useToast'
import { confirmDialog } from '@/ui/confirmDialog'
import { reasonOf } from '@/ui/useActions'
import type { Camera } from '../types'
import { deleteRecording, deleteRecordings } from './recordings'
import type { RecordingSegment } from './types'
import { useRecordingList } from './useRecordingList'

const MAX_RECORDINGS = 200

/** Loads a camera's recordings, and deletes them after the user has confirmed it. */
export function useRecordings(
  camera: () => Pick<Camera, 'cameraId' | 'cameraName'> | undefined,
  onDeleted: () => void,
) {
  const list = useRecordingList(() => camera()?.cameraId, {
    limit: MAX_RECORDINGS,
    logText: 'Error loading recordings:',
  })
  const { segments } = list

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
      // The hub deletes the recording with all its segments, so every entry with this id goes, not
      // just the one that was passed in.
      segments.value = segments.value.filter((item) => item.recordingEventId !== recordingEventId)
      onDeleted()
    } catch (error) {
      console.error('Error deleting recording:', error)
      useToast().error(`The recording could not be deleted: ${reasonOf(error)}`)
    }
  }

  const isDeletingAll = ref(false)
  async function removeAll() {
    // The selected camera can change while the dialog is open. Keeping the first one ensures that
    // the recordings deleted are those of the camera named in the dialog.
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
      // If another camera is selected by now, the list is no longer the one that was deleted, so
      // it is kept.
      if (camera()?.cameraId === owner.cameraId) segments.value = []
      onDeleted()
    } catch (error) {
      console.error('Error deleting all recordings:', error)
      useToast().error(`The recordings could not be deleted: ${reasonOf(error)}`)
    } finally {
      // Needed after a failure too. Otherwise the check at the start would refuse every further
      // attempt.
      isDeletingAll.value = false
    }
  }

  return { ...list, isDeletingAll, remove, removeAll }
}
