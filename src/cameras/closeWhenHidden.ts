import { whenever } from '@vueuse/core'
import { useCamerasStore } from './useCamerasStore'

/**
 * Calls `close` as soon as a camera that is shown live must not be shown any more: because it is in
 * privacy mode, or because it is secret and its PIN hasn't been entered.
 */
export function closeWhenHidden(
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
