import { reactive, ref, shallowRef } from 'vue'
import { useToast } from '@/shell/useToast'
import { reasonOf } from '@/ui/useActions'
import { useCamerasStore } from '../useCamerasStore'

/** A camera in the order that is being worked on. */
export interface PlacedCamera {
  cameraId: string
  cameraName: string
  secret: boolean
}

export type CameraOrder = ReturnType<typeof useCameraOrder>

/** In which order the home's cameras stand, and which are secret: nothing is sent before it is saved. */
export function useCameraOrder() {
  const store = useCamerasStore()
  /** Null while nobody works on it. */
  const cameras = shallowRef<readonly PlacedCamera[] | null>(null)
  const saving = ref(false)

  function begin() {
    cameras.value = store.orderedCameras.map(({ cameraId, cameraName, secret }) => ({
      cameraId,
      cameraName,
      secret: Boolean(secret),
    }))
  }

  function arrange(next: readonly PlacedCamera[]) {
    cameras.value = next
  }

  function leave() {
    cameras.value = null
  }

  /** What is secret stays so for whoever doesn't know the PIN. */
  function toggleSecret(cameraId: string) {
    if (store.isLocked(cameraId)) return
    cameras.value =
      cameras.value?.map((camera) =>
        camera.cameraId === cameraId ? { ...camera, secret: !camera.secret } : camera,
      ) ?? null
  }

  async function save() {
    const sent = cameras.value
    if (!sent || saving.value) return
    saving.value = true
    try {
      await store.updateCameraOrder(
        sent.map(({ cameraId, secret }, displayOrder) => ({
          cameraId,
          displayOrder,
          secret: secret || store.isLocked(cameraId),
        })),
      )
      // Whoever went on arranging meanwhile isn't finished.
      if (cameras.value === sent) leave()
    } catch (error) {
      console.error('[Cameras] Failed to save order:', error)
      useToast().error(reasonOf(error, 'Failed to save order'))
    } finally {
      saving.value = false
    }
  }

  return reactive({ cameras, saving, begin, arrange, leave, toggleSecret, save })
}
