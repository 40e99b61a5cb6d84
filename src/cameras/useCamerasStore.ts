import { defineStore } from 'pinia'
import { computed, ref, watch } from 'vue'
import { apiPath } from '@/core/apiPath'
import { onHubEvent } from '@/core/hubEvents'
import { parseRecords } from '@/core/parseRecords'
import { liveList } from '@/core/liveList'
import { onSessionEnd, sameSession } from '@/core/session'
import { ApiError, apiJson, apiSend } from '@/core/transport'
import { useAuthStore } from '@/core/useAuthStore'
import { reasonOf } from '@/ui/useActions'
import type { Camera, CameraOrderEntry } from './types'

const STALE_MS = 30_000

type CameraChange = Partial<Camera> & Pick<Camera, 'cameraId'>

interface PrivacyBlurChange {
  cameraId: string
  privacyBlurActive: boolean
  minutes: number
}

/** The hub's cameras: read once after sign-in, then kept current by the hub's events. */
export const useCamerasStore = defineStore('cameras', () => {
  const lastUpdated = ref(0)
  const secretUnlocked = ref(false)
  const list = liveList<Camera>({
    async read() {
      const query = useAuthStore().isAdmin ? '?includeHidden=true' : ''
      return parseRecords<Camera>(await apiJson(`/cameras${query}`), 'cameraId')
    },
    key: 'cameraId',
    errorText: (error): string =>
      reasonOf(error, `Failed to ${loaded.value ? 'refresh' : 'load'} cameras`),
    onLoaded() {
      if (!loaded.value) lastUpdated.value = Date.now()
    },
  })
  const { list: cameras, loading, loaded, error } = list

  /**
   * True if the camera is secret and the PIN hasn't been entered. Until the list has loaded, this
   * is true for all cameras, because any of them may be secret.
   */
  const isLocked = (cameraId: string) =>
    !secretUnlocked.value && (!loaded.value || Boolean(list.get(cameraId)?.secret))
  const isPrivate = (cameraId: string) => Boolean(list.get(cameraId)?.privacyBlurActive)
  const orderedCameras = computed(() =>
    [...cameras.value].sort((one, other) => (one.displayOrder ?? 0) - (other.displayOrder ?? 0)),
  )
  const visibleCameras = computed(() => {
    const { isAdmin } = useAuthStore()
    return orderedCameras.value.filter(
      ({ cameraId, hidden }) => (isAdmin || !hidden) && !isLocked(cameraId),
    )
  })
  const hasSecretCameras = computed(() => cameras.value.some(({ secret }) => secret))
  const camerasByIntegration = computed(() => {
    const groups = new Map<string, Camera[]>()
    for (const camera of cameras.value) {
      const id = camera.integrationId || camera.integration_id
      if (id) groups.set(id, [...(groups.get(id) ?? []), camera])
    }
    return groups
  })

  /** Reloads the list. It never rejects: after an error, the old list stays. */
  const refresh = () => list.load()
  const isStale = () => Date.now() - lastUpdated.value > STALE_MS

  async function updateCameraOrder(entries: CameraOrderEntry[]) {
    await list.send(apiSend('PUT', '/cameras/order', { cameras: entries }), () => {
      for (const { cameraId, displayOrder, secret } of entries) {
        list.update(cameraId, { displayOrder, secret })
      }
    })
  }

  /**
   * Returns whether the PIN is correct. If it is, the secret cameras are shown until the user signs
   * out. Throws if the hub couldn't check the PIN.
   */
  async function verifySecretPin(pin: string): Promise<boolean> {
    const isSame = sameSession()
    try {
      const answer = await apiSend<{ valid?: boolean } | null>(
        'POST',
        '/system/secret-pin/verify',
        { pin },
      )
      if (answer?.valid !== true || !isSame()) return false
      secretUnlocked.value = true
      await refresh()
      return true
    } catch (reason) {
      console.error('[CamerasStore] Failed to verify secret PIN:', reason)
      if (reason instanceof ApiError && reason.status < 500) return false
      throw reason
    }
  }

  /** Blurs a camera for everyone. With 0 minutes, the blur ends. */
  async function setPrivacyBlur(cameraId: string, minutes: number) {
    const path = apiPath`/cameras/${cameraId}/privacy-blur`
    await list.send(apiSend<Partial<Camera>>('POST', path, { minutes }), (answer) =>
      list.update(cameraId, answer),
    )
  }

  function onCameraEvent<P extends { cameraId: string }>(
    event: string,
    apply: (payload: P) => void,
  ) {
    onHubEvent<P>(`camera:${event}`, (payload) => {
      if (!loaded.value && !loading.value) return
      console.log(`[CamerasStore] Camera ${event}:`, payload.cameraId)
      apply(payload)
      lastUpdated.value = Date.now()
    })
  }
  onCameraEvent<Camera>('created', list.add)
  onCameraEvent<CameraChange>('updated', (change) => list.update(change.cameraId, change))
  onCameraEvent<CameraChange>('deleted', ({ cameraId }) => list.remove(cameraId))
  onCameraEvent<PrivacyBlurChange>('privacy_blur', ({ cameraId, privacyBlurActive, minutes }) => {
    const end = Date.now() + minutes * 60_000
    const privacyBlurUntil = privacyBlurActive && end ? new Date(end).toISOString() : null
    list.update(cameraId, { privacyBlurActive, privacyBlurUntil })
  })

  // After a page reload, the list may load before the user's role is known. Administrators get more
  // cameras, so the list has to be loaded again for them.
  watch(
    () => useAuthStore().isAdmin,
    (isAdmin) => {
      if (isAdmin && (loaded.value || loading.value)) void refresh()
    },
  )

  onSessionEnd(() => {
    lastUpdated.value = 0
    secretUnlocked.value = false
  })

  return {
    cameras,
    loading,
    loaded,
    error,
    lastUpdated,
    secretUnlocked,
    orderedCameras,
    visibleCameras,
    hasSecretCameras,
    camerasByIntegration,
    getCamera: list.get,
    getCamerasByIntegration: (integrationId: string) =>
      cameras.value.filter((camera) => camera.integration_id === integrationId),
    isLocked,
    /** True while the camera is in privacy mode, which blurs it for everyone. */
    isPrivate,
    initialize: list.initialize,
    refresh,
    isStale,
    updateCameraOrder,
    verifySecretPin,
    setPrivacyBlur,
    addCamera: list.add,
    updateCamera: list.update,
    removeCamera: list.remove,
  }
})
