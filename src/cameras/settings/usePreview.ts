import { useEventListener, useIntervalFn } from '@vueuse/core'
import { computed, onScopeDispose, readonly, ref, watch, type Ref } from 'vue'
import { fetchSnapshot } from '../snapshots'
import { useCamerasStore } from '../useCamerasStore'
import type { ListedCamera } from './types'

const RENEW_MS = 5000
/** How the hub says that a camera has no picture to give. */
const NO_PICTURE = 'No snapshot available - camera may be offline'

/**
 * What a camera sees now, for as long as somebody looks. One that can't be reached keeps its last
 * picture until it is asked for a new one; a secret one has none until the PIN was given.
 */
export function usePreview(camera: () => ListedCamera, isNear: Ref<boolean>) {
  const cameras = useCamerasStore()
  const isLocked = computed(() => Boolean(camera().secret) && !cameras.secretUnlocked)
  const snapshot = ref<string>()
  const refreshing = ref(false)
  let isLeft = false

  function show(picture?: Blob) {
    if (snapshot.value) URL.revokeObjectURL(snapshot.value)
    snapshot.value = picture && URL.createObjectURL(picture)
  }

  async function take() {
    if (isLocked.value) return
    const picture = await fetchSnapshot(camera().cameraId).catch((error: Error): undefined => {
      if (error.message !== NO_PICTURE) console.error('Error refreshing snapshot:', error)
    })
    if (!isLeft) show(isLocked.value ? undefined : picture)
  }

  /** For whoever asks, and is to see that it is being done. */
  async function refresh() {
    refreshing.value = true
    await take()
    refreshing.value = false
  }

  function renew() {
    if (isNear.value && camera().connected && !document.hidden) void take()
  }
  useIntervalFn(renew, RENEW_MS)
  useEventListener(document, 'visibilitychange', renew)
  watch([isNear, () => camera().connected], renew, { immediate: true })
  watch(isLocked, (locked) => (locked ? show() : renew()))
  onScopeDispose(() => {
    isLeft = true
    show()
  })

  return { snapshot: readonly(snapshot), refreshing: readonly(refreshing), refresh, isLocked }
}
