import { useEventListener, useIntervalFn } from '@vueuse/core'
import { computed, onScopeDispose, readonly, ref, watch, type Ref } from 'vue'
import { inTurn } from '@/core/async'
import { fetchSnapshot } from '../snapshots'
import { useCamerasStore } from '../useCamerasStore'
import type { ListedCamera } from './types'

const RENEW_MS = 5000
const soon = inTurn(4)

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

  async function refresh() {
    if (refreshing.value || isLocked.value) return
    refreshing.value = true
    const picture = await soon(() => fetchSnapshot(camera().cameraId)).catch(() => undefined)
    refreshing.value = false
    if (!isLeft) show(isLocked.value ? undefined : picture)
  }

  function renew() {
    if (isNear.value && camera().connected && !document.hidden) void refresh()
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
