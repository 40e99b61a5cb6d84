import { computed } from 'vue'
import { useCamerasStore } from '@/cameras/useCamerasStore'

/** Returns the home's cameras in their order. Secret ones are left out until the PIN is entered. */
export function useShownCameras() {
  const store = useCamerasStore()
  void store.initialize()
  return {
    cameras: computed(() => store.cameras.filter(({ cameraId }) => !store.isLocked(cameraId))),
    /** True until the cameras are loaded, or can't be. */
    loading: computed(() => !store.loaded && !store.error),
  }
}
