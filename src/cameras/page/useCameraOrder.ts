import { reactive, ref, shallowRef } from 'vue'
import { saysSame } from '@/core/ownChanges'
import { withOwnItems } from '@/core/ownItems'
import { onSessionEnd } from '@/core/session'
import { reasonOf } from '@/ui/useActions'
import { useAsker } from '@/ui/useAsker'
import { useCamerasStore } from '../useCamerasStore'

/** A camera in the list that is being sorted. */
export interface PlacedCamera {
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
  /** Null while nobody is editing. */
  const cameras = shallowRef<readonly PlacedCamera[] | null>(null)
  const saving = ref(false)
  let begun: readonly PlacedCamera[]
  /**
   * The lists that were sent since the last successful save. The hub may have stored one of them
   * although its response was lost.
   */
  let tried: (readonly PlacedCamera[])[]

  const placed = () =>
    store.orderedCameras.map(({ cameraId, cameraName, secret }) => ({
      id: cameraId,
      cameraId,
      cameraName,
      secret: Boolean(secret),
    }))

  function begin() {
    begun = cameras.value = placed()
    tried = []
  }

  function arrange(next: readonly PlacedCamera[]) {
    cameras.value = next
  }

  function leave() {
    cameras.value = null
  }

  /** A secret camera stays secret as long as its PIN hasn't been entered. */
  function toggleSecret(cameraId: string) {
    if (store.isLocked(cameraId)) return
    cameras.value =
      cameras.value?.map((camera) =>
        camera.cameraId === cameraId ? { ...camera, secret: !camera.secret } : camera,
      ) ?? null
  }

  // Signing out leaves the page. Without this, the user would be asked about unsaved changes.
  onSessionEnd(leave)

  const ask = useAsker()
  async function send(sent: readonly PlacedCamera[]) {
    const asker = ask()
    saving.value = true
    try {
      await store.refresh()
      const merged = withOwnItems(placed(), begun, sent, tried)
      tried.push(sent)
      await store.updateCameraOrder(
        merged.map(({ cameraId, secret }, displayOrder) => ({
          cameraId,
          displayOrder,
          secret: secret || store.isLocked(cameraId),
        })),
      )
      // If the user has changed the list during the save, editing continues.
      if (cameras.value === sent) leave()
      else if (cameras.value) {
        cameras.value = withOwnItems(merged, sent, cameras.value)
        begun = merged
        tried = []
      }
    } catch (error) {
      console.error('[Cameras] Failed to save order:', error)
      asker.refused(reasonOf(error, 'Failed to save order'))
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
    cameras.value !== null && (tried.length > 0 || !saysSame(cameras.value, begun))

  /**
   * Ends editing. If nothing was changed, nothing is sent, so this also works while the hub is
   * offline.
   */
  async function finish() {
    if (isChanged()) await save()
    else leave()
  }

  return reactive({
    cameras,
    saving,
    begin,
    arrange,
    leave,
    toggleSecret,
    save,
    finish,
    isChanged,
    settled: () => lastSave,
  })
}
