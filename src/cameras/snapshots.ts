import { useEventListener, useIntervalFn } from '@vueuse/core'
import { onScopeDispose, readonly, ref, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { apiPath } from '@/core/apiPath'
import { inTurn, latestWins } from '@/core/async'
import { apiClient } from '@/core/transport'
import { useCamerasStore } from './useCamerasStore'

const RENEW_MS = 30_000
/** A camera that never answers would hold up the pictures of all others. */
const ANSWER_MS = 30_000

/** A home can have dozens of cameras, and each makes its picture when it is asked. */
const soon = inTurn(4)
const running = new Map<string, Promise<Blob>>()

const renewals = ref(0)

/** Whatever shows a picture asks for a new one now. */
export const renewSnapshots = () => {
  renewals.value++
}

/** A camera's current still picture. Whoever asks while it is on its way shares the answer. */
export function fetchSnapshot(cameraId: string): Promise<Blob> {
  // What was asked for before somebody wanted privacy shows what nobody may see now.
  const key = `${cameraId} ${useCamerasStore().isPrivate(cameraId)}`
  const shared = running.get(key)
  if (shared) return shared
  const request = soon(() => readSnapshot(cameraId)).finally(() => running.delete(key))
  running.set(key, request)
  return request
}

async function readSnapshot(cameraId: string): Promise<Blob> {
  const path = apiPath`/cameras/${cameraId}/snapshot`
  const { data } = await apiClient.get<{ data: Blob }>(path, {
    responseType: 'blob',
    signal: AbortSignal.timeout(ANSWER_MS),
  })
  if (!data.size || /json|html/.test(data.type)) throw new Error('The hub sent no picture')
  return data.type.startsWith('image/') ? data : new Blob([data], { type: 'image/jpeg' })
}

/**
 * The address of a camera's still picture, renewed as long as the page is seen. A picture that
 * can't be had leaves the last one standing, unless the camera was given its privacy since. With
 * `renewMs` 0 it is fetched once. Of a secret camera there is none until the PIN was given. While
 * `isWanted` says no, only `refresh()` asks, for people who press a button: it fails where the camera
 * does.
 */
export function useCameraSnapshot(
  cameraId: () => string | number | null | undefined,
  renewMs: MaybeRefOrGetter<number> = RENEW_MS,
  isWanted: () => boolean = () => true,
) {
  const snapshot = ref<string | null>(null)
  let shownAt = 0
  const latest = latestWins()
  const cameras = useCamerasStore()
  const shownId = () => {
    const id = String(cameraId() ?? '')
    return cameras.isLocked(id) ? '' : id
  }

  function show(picture: Blob | null) {
    if (snapshot.value) URL.revokeObjectURL(snapshot.value)
    snapshot.value = picture && URL.createObjectURL(picture)
    shownAt = picture ? Date.now() : 0
  }

  /** Hubs wait long for a camera that is off: nobody else's picture is to wait, too. */
  const isOff = () => cameras.getCamera(shownId())?.connected === false

  async function read(isAsked: boolean) {
    if (!cameraId() || document.hidden) return
    const isLatest = latest()
    // Only the hub's list tells which cameras are secret.
    await cameras.initialize()
    const id = isLatest() && (isAsked || !isOff()) && shownId()
    const picture = id && (await fetchSnapshot(id))
    if (picture && isLatest()) show(picture)
  }

  const refresh = () => read(true)
  const renew = () => {
    if (isWanted() && !isOff()) read(false).catch(() => {})
  }

  watch(
    [shownId, () => cameras.isPrivate(shownId())],
    () => {
      latest.drop()
      show(null)
      renew()
    },
    { immediate: true },
  )
  watch(renewals, renew)
  // What was scrolled away for a moment is still good.
  watch([isWanted, isOff], () => {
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
