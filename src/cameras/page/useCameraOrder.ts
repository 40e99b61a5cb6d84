import { reactive, ref, shallowRef } from 'vue'
import { isSameValue } from '@/core/mergeOwnChanges'
import { mergeOwnItems } from '@/core/mergeOwnItems'
import { onSessionEnd } from '@/core/session'
import { reasonOf } from '@/ui/useActions'
import { useRequestToasts } from '@/ui/useRequestToasts'
import { useCamerasStore } from '../useCamerasStore'

/** A camera in the list that is being sorted. */
export interface SortedCamera {
  id: string
  cameraId: string
  cameraName: string
  secret: boolean
}

export type CameraOrder = ReturnType<typeof useCameraOrder>

/**
 * Holds the order of the cameras, and which of them are secret, while an administrator edits them.
 * Nothing is sent to the hub before `save`.
 */
export function useCameraOrder() {
  const store = useCamerasStore()
  /** The list that is being edited. Null while the user isn't editing. */
  const cameras = shallowRef<readonly SortedCamera[] | null>(null)
  const saving = ref(false)
  let initialList: readonly SortedCamera[]
  /**
   * The lists that were sent since the last successful save. If only the response to a save was
   * lost, the hub has stored one of these lists. The next save then needs them to tell the user's
   * own changes from those of other users.
   */
  let sentLists: (readonly SortedCamera[])[]

  const currentList = () =>
    store.orderedCameras.map(({ cameraId, cameraName, secret }) => ({
      id: cameraId,
      cameraId,
      cameraName,
      secret: Boolean(secret),
    }))

  function startEditing() {
    initialList = cameras.value = currentList()
    sentLists = []
  }

  function setOrder(next: readonly SortedCamera[]) {
    cameras.value = next
  }

  function stopEditing() {
    cameras.value = null
  }

  /**
   * Marks a camera as secret, or removes the mark. Secret cameras can't be changed until the PIN
   * has been entered.
   */
  function toggleSecret(cameraId: string) {
    if (store.isLocked(cameraId)) return
    cameras.value =
      cameras.value?.map((camera) =>
        camera.cameraId === cameraId ? { ...camera, secret: !camera.secret } : camera,
      ) ?? null
  }

  // Signing out leaves the page. If editing didn't end before that, the app would ask the user
  // about unsaved changes.
  onSessionEnd(stopEditing)

  const beginRequest = useRequestToasts()
  async function send(sentList: readonly SortedCamera[]) {
    const toasts = beginRequest()
    saving.value = true
    try {
      await store.refresh()
      const merged = mergeOwnItems(currentList(), initialList, sentList, sentLists)
      sentLists.push(sentList)
      await store.updateCameraOrder(
        merged.map(({ cameraId, secret }, displayOrder) => ({
          cameraId,
          displayOrder,
          secret: secret || store.isLocked(cameraId),
        })),
      )
      // If the user has changed the list during the save, editing continues.
      if (cameras.value === sentList) stopEditing()
      else if (cameras.value) {
        cameras.value = mergeOwnItems(merged, sentList, cameras.value)
        initialList = merged
        sentLists = []
      }
    } catch (error) {
      console.error('[Cameras] Failed to save order:', error)
      toasts.showError(reasonOf(error, 'Failed to save order'))
    } finally {
      saving.value = false
    }
  }

  let lastSave = Promise.resolve()
  function save() {
    if (cameras.value && !saving.value) lastSave = send(cameras.value)
    return lastSave
  }

  const isChanged = () =>
    cameras.value !== null && (sentLists.length > 0 || !isSameValue(cameras.value, initialList))

  /**
   * Ends editing. If nothing was changed, nothing is sent, so this also works while the hub is
   * offline.
   */
  async function saveAndStopEditing() {
    if (isChanged()) await save()
    else stopEditing()
  }

  return reactive({
    cameras,
    saving,
    startEditing,
    setOrder,
    stopEditing,
    toggleSecret,
    save,
    finishEditing: saveAndStopEditing,
    isChanged,
    settled: () => lastSave,
  })
}
