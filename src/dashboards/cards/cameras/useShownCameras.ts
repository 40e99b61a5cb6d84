import { computed } from 'vue'
import { useCamerasStore } from '@/cameras/useCamerasStore'

/** The home's cameras in its own order, the secret ones only for those who gave the PIN. */
export function useShownCameras() {
  const store = useCamerasStore()
  void store.initialize()
  return {
    cameras: computed(() => store.cameras.filter(({ cameraId }) => !store.isLocked(cameraId))),
    /** Until then nobody knows which there are. */
    waiting: computed(() => !store.loaded && !store.error),
  }
}
