import { computed } from 'vue'
import { useCamerasStore } from '@/cameras/useCamerasStore'

/** Returns the home's cameras. Secret cameras are left out until the PIN is entered. */
export function useShownCameras() {
  const store = useCamerasStore()
  void store.initialize()
  return {
    cameras: computed(() => store.cameras.filter(({ cameraId }) => !store.isLocked(cameraId))),
    /** True until the request for the cameras has succeeded or failed. */
    loading: computed(() => !store.loaded && !store.error),
  }
}
