import { useEventListener, useIntervalFn } from '@vueuse/core'
import { onScopeDispose, readonly, ref, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { apiPath } from '@/core/apiPath'
import { limitConcurrency, latestWins } from '@/core/async'
import { apiClient } from '@/core/transport'
import { useCamerasStore } from './useCamerasStore'

const RENEW_MS = 30_000
/**
 * The timeout for a picture. Only four pictures load at a time, so cameras that never respond would
 * otherwise block the pictures of the other cameras.
 */
const TIMEOUT_MS = 30_000

/**
 * Loads at most four pictures at a time. A home can have dozens of cameras, and each has to take a
 * new picture when the app requests it.
 */
const withLimit = limitConcurrency(4)
const pendingRequests = new Map<string, Promise<Blob>>()

const reloadCount = ref(0)

/** Reloads all pictures that are shown. */
export const reloadSnapshots = () => {
  reloadCount.value++
}

/** Loads a camera's current picture. Calls during the same request share its response. */
export function fetchSnapshot(cameraId: string): Promise<Blob> {
  // The key contains the privacy mode. Otherwise, a request from before the camera became private
  // would be shared, and its picture would be shown although the camera is private now.
  const key = `${cameraId} ${useCamerasStore().isPrivate(cameraId)}`
  const shared = pendingRequests.get(key)
  if (shared) return shared
  const request = withLimit(() => readSnapshot(cameraId)).finally(() => pendingRequests.delete(key))
  pendingRequests.set(key, request)
  return request
}

async function readSnapshot(cameraId: string): Promise<Blob> {
  const path = apiPath`/cameras/${cameraId}/snapshot`
  const { data } = await apiClient.get<{ data: Blob }>(path, {
    responseType: 'blob',
    signal: AbortSignal.timeout(TIMEOUT_MS),
  })
  if (!data.size || /json|html/.test(data.type)) throw new Error('The hub sent no picture')
  return data.type.startsWith('image/') ? data : new Blob([data], { type: 'image/jpeg' })
}

/**
 * Returns the URL of a camera's current picture, and reloads the picture every `renewMs` while the
 * page is visible. If `renewMs` is 0, the picture is loaded only once.
 * - If loading fails, the last picture stays.
 * - Turning privacy mode on or off removes the last picture and loads a new one.
 * - A secret camera has no picture until the PIN was entered.
 * - While `isActive` returns false, only `refresh()` loads a picture.
 * - `refresh()` rejects if loading fails.
 */
export function useCameraSnapshot(
  cameraId: () => string | number | null | undefined,
  renewMs: MaybeRefOrGetter<number> = RENEW_MS,
  isActive: () => boolean = () => true,
) {
  const snapshot = ref<string | null>(null)
  let shownAt = 0
  const latest = latestWins()
  const cameras = useCamerasStore()
  const unlockedId = () => {
    const id = String(cameraId() ?? '')
    return cameras.isLocked(id) ? '' : id
  }

  function show(picture: Blob | null) {
    if (snapshot.value) URL.revokeObjectURL(snapshot.value)
    snapshot.value = picture && URL.createObjectURL(picture)
    shownAt = picture ? Date.now() : 0
  }

  /**
   * True if the camera is disconnected. Its picture is then only requested by `refresh()`, because
   * the hub would wait long for the camera, and the pictures of other cameras would be delayed.
   */
  const isDisconnected = () => cameras.getCamera(unlockedId())?.connected === false

  async function loadPicture(isManual: boolean) {
    if (!cameraId() || document.hidden) return
    const isLatest = latest()
    // Load the list of cameras first, because it says which cameras are secret.
    await cameras.initialize()
    const id = isLatest() && (isManual || !isDisconnected()) && unlockedId()
    const picture = id && (await fetchSnapshot(id))
    if (picture && isLatest()) show(picture)
  }

  const refresh = () => loadPicture(true)
  const renew = () => {
    if (isActive() && !isDisconnected()) loadPicture(false).catch(() => {})
  }

  watch(
    [unlockedId, () => cameras.isPrivate(unlockedId())],
    () => {
      latest.drop()
      show(null)
      renew()
    },
    { immediate: true },
  )
  watch(reloadCount, renew)
  // If the camera was out of view only for a short time, its last picture is still recent enough,
  // so no new one is loaded.
  watch([isActive, isDisconnected], () => {
    if (Date.now() - shownAt >= toValue(renewMs)) renew()
  })
  if (toValue(renewMs)) useIntervalFn(renew, renewMs)
  useEventListener(document, 'visibilitychange', () => {
    if (toValue(renewMs) || !snapshot.value) renew()
  })
  onScopeDispose(() => {
    latest.drop()
    show(null)
  })

  return { snapshot: readonly(snapshot), refresh }
}
