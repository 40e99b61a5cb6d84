import { whenever } from '@vueuse/core'
import { useCamerasStore } from './useCamerasStore'

/** What shows a camera live closes once that is given its privacy, or becomes a secret one. */
export function endWithPrivacy(
  camera: () => { cameraId: string | number } | null | undefined,
  close: () => void,
) {
  const cameras = useCamerasStore()
  whenever(
    () => {
      const id = camera()?.cameraId
      return id !== undefined && (cameras.isPrivate(String(id)) || cameras.isLocked(String(id)))
    },
    close,
    { immediate: true },
  )
}
