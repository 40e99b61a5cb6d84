import { useEventListener, useIntervalFn } from '@vueuse/core'
import { onScopeDispose, readonly, ref, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { apiPath } from '@/core/apiPath'
import { latestWins } from '@/core/async'
import { apiClient } from '@/core/transport'
import { useCamerasStore } from './useCamerasStore'

const RENEW_MS = 30_000

const running = new Map<string, Promise<Blob>>()

/** A camera's current still picture. Whoever asks while it is on its way shares the answer. */
export function fetchSnapshot(cameraId: string): Promise<Blob> {
  const shared = running.get(cameraId)
  if (shared) return shared
  const request = readSnapshot(cameraId).finally(() => running.delete(cameraId))
  running.set(cameraId, request)
  return request
}

async function readSnapshot(cameraId: string): Promise<Blob> {
  const path = apiPath`/cameras/${cameraId}/snapshot`
  const { data } = await apiClient.get<{ data: Blob }>(path, { responseType: 'blob' })
  if (!data.size || /json|html/.test(data.type)) throw new Error('The hub sent no picture')
  return data.type.startsWith('image/') ? data : new Blob([data], { type: 'image/jpeg' })
}

/**
 * The address of a camera's still picture, renewed as long as the page is seen. A picture that
 * can't be had leaves the last one standing. With `renewMs` 0 it is fetched once. Of a secret camera
 * there is none until the PIN was given.
 */
export function useCameraSnapshot(
  cameraId: () => string | number | null | undefined,
  renewMs: MaybeRefOrGetter<number> = RENEW_MS,
) {
  const snapshot = ref<string | null>(null)
  const latest = latestWins()
  const cameras = useCamerasStore()
  const shownId = () => {
    const id = String(cameraId() ?? '')
    return cameras.isLocked(id) ? '' : id
  }

  function show(picture: Blob | null) {
    if (snapshot.value) URL.revokeObjectURL(snapshot.value)
    snapshot.value = picture && URL.createObjectURL(picture)
  }

  async function refresh() {
    if (!cameraId() || document.hidden) return
    const isLatest = latest()
    // Only the hub's list tells which cameras are secret.
    await cameras.initialize()
    const id = isLatest() && shownId()
    const picture = id && (await fetchSnapshot(id).catch(() => null))
    if (picture && isLatest()) show(picture)
  }

  watch(
    shownId,
    () => {
      latest.drop()
      show(null)
      void refresh()
    },
    { immediate: true },
  )
  if (toValue(renewMs)) useIntervalFn(refresh, renewMs)
  useEventListener(document, 'visibilitychange', () => {
    if (toValue(renewMs) || !snapshot.value) void refresh()
  })
  onScopeDispose(() => {
    latest.drop()
    show(null)
  })

  return { snapshot: readonly(snapshot), refresh }
}
