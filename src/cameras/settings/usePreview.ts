import { useEventListener, useIntervalFn } from '@vueuse/core'
import { computed, onScopeDispose, readonly, ref, watch, type Ref } from 'vue'
import { fetchSnapshot } from '../snapshots'
import { useCamerasStore } from '../useCamerasStore'
import type { CameraWithSettings } from './types'

const RENEW_MS = 5000
/** The hub's error message when a camera has no picture. */
const NO_PICTURE = 'No snapshot available - camera may be offline'

/**
 * Loads a camera's current picture every five seconds, as long as its card is near the visible
 * area. A disconnected camera keeps its last picture until the user reloads it. The picture of a
 * secret camera isn't loaded before the PIN was entered.
 */
export function usePreview(camera: () => CameraWithSettings, isNear: Ref<boolean>) {
  const cameras = useCamerasStore()
  const isLocked = computed(() => Boolean(camera().secret) && !cameras.secretUnlocked)
  const snapshot = ref<string>()
  const refreshing = ref(false)
  let isUnmounted = false

  function show(picture?: Blob) {
    if (snapshot.value) URL.revokeObjectURL(snapshot.value)
    snapshot.value = picture && URL.createObjectURL(picture)
  }

  async function loadPicture() {
    if (isLocked.value) return
    const picture = await fetchSnapshot(camera().cameraId).catch((error: Error): undefined => {
      if (error.message !== NO_PICTURE) console.error('Error refreshing snapshot:', error)
    })
    if (!isUnmounted) show(isLocked.value ? undefined : picture)
  }

  /** Reloads the picture when the user asks for it. `refreshing` is true meanwhile. */
  async function refresh() {
    refreshing.value = true
    await loadPicture()
    refreshing.value = false
  }

  function renew() {
    if (isNear.value && camera().connected && !document.hidden) void loadPicture()
  }
  useIntervalFn(renew, RENEW_MS)
  useEventListener(document, 'visibilitychange', renew)
  watch([isNear, () => camera().connected], renew, { immediate: true })
  watch(isLocked, (locked) => (locked ? show() : renew()))
  onScopeDispose(() => {
    isUnmounted = true
    show()
  })

  return { snapshot: readonly(snapshot), refreshing: readonly(refreshing), refresh, isLocked }
}
