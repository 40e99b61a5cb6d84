import { defineStore } from 'pinia'
import { computed, ref, shallowRef, watch } from 'vue'
import { apiPath } from '@/core/apiPath'
import { latestWins, singleFlight } from '@/core/async'
import { onHubConnect, onHubEvent } from '@/core/hubEvents'
import { hubList } from '@/core/hubList'
import { onSessionEnd } from '@/core/session'
import { ApiError, apiJson, apiSend } from '@/core/transport'
import { useAuthStore } from '@/core/useAuthStore'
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
  const cameras = shallowRef<Camera[]>([])
  const loading = ref(false)
  const loaded = ref(false)
  const error = ref<string | null>(null)
  const lastUpdated = ref(0)
  const secretUnlocked = ref(false)

  const latest = latestWins()
  let session = 0

  const byId = computed(() => new Map(cameras.value.map((camera) => [camera.cameraId, camera])))
  /** A secret camera is nobody's to see until the PIN was given; only the list tells which are. */
  const isLocked = (cameraId: string) =>
    !secretUnlocked.value && (!loaded.value || Boolean(byId.value.get(cameraId)?.secret))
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

  async function load(task: 'initialize' | 'refresh') {
    const isLatest = latest()
    loading.value = true
    error.value = null
    try {
      const query = useAuthStore().isAdmin ? '?includeHidden=true' : ''
      const answer = hubList<Camera>(await apiJson(`/cameras${query}`), 'cameraId')
      if (!isLatest()) return
      cameras.value = answer
      if (!loaded.value) lastUpdated.value = Date.now()
      loaded.value = true
    } catch (reason) {
      if (!isLatest()) return
      console.error(`[CamerasStore] Failed to ${task}:`, reason)
      const fallback = `Failed to ${task === 'refresh' ? 'refresh' : 'load'} cameras`
      error.value = (reason as Error).message || fallback
    } finally {
      if (isLatest()) loading.value = false
    }
  }

  const loadFirst = singleFlight(() => load('initialize'))

  /** Loads the list unless it is there already. Never fails: `error` tells. */
  async function initialize(): Promise<void> {
    if (!loaded.value) await loadFirst()
  }

  /** Loads the list again. Never fails: the list then stays as it was. */
  const refresh = () => load('refresh')
  const isStale = () => Date.now() - lastUpdated.value > STALE_MS

  function addCamera(camera: Camera) {
    if (!byId.value.has(camera.cameraId)) cameras.value = [...cameras.value, camera]
  }

  function updateCamera(cameraId: string, patch: Partial<Camera>) {
    if (!byId.value.has(cameraId)) return
    cameras.value = cameras.value.map((camera) =>
      camera.cameraId === cameraId ? { ...camera, ...patch } : camera,
    )
  }

  function removeCamera(cameraId: string) {
    cameras.value = cameras.value.filter((camera) => camera.cameraId !== cameraId)
  }

  async function updateCameraOrder(entries: CameraOrderEntry[]) {
    await apiSend('PUT', '/cameras/order', { cameras: entries })
    for (const { cameraId, displayOrder, secret } of entries) {
      updateCamera(cameraId, { displayOrder, secret })
    }
  }

  /**
   * Whether the PIN was right; the secret cameras then show until the person signs out. Raises why
   * nobody could tell.
   */
  async function verifySecretPin(pin: string): Promise<boolean> {
    const mine = session
    try {
      const answer = await apiSend<{ valid?: boolean } | null>(
        'POST',
        '/system/secret-pin/verify',
        { pin },
      )
      if (answer?.valid !== true || mine !== session) return false
      secretUnlocked.value = true
      await refresh()
      return true
    } catch (reason) {
      console.error('[CamerasStore] Failed to verify secret PIN:', reason)
      if (reason instanceof ApiError && reason.status < 500) return false
      throw reason
    }
  }

  /** Blurs a camera for everyone; 0 minutes end it. */
  async function setPrivacyBlur(cameraId: string, minutes: number) {
    const answer = await apiSend<Partial<Camera>>(
      'POST',
      apiPath`/cameras/${cameraId}/privacy-blur`,
      { minutes },
    )
    updateCamera(cameraId, answer)
  }

  function hear<P extends { cameraId: string }>(event: string, apply: (payload: P) => void) {
    onHubEvent<P>(`camera:${event}`, (payload) => {
      if (!loaded.value) return
      console.log(`[CamerasStore] Camera ${event}:`, payload.cameraId)
      apply(payload)
      lastUpdated.value = Date.now()
    })
  }
  hear<Camera>('created', addCamera)
  hear<CameraChange>('updated', (change) => updateCamera(change.cameraId, change))
  hear<CameraChange>('deleted', ({ cameraId }) => removeCamera(cameraId))
  hear<PrivacyBlurChange>('privacy_blur', ({ cameraId, privacyBlurActive, minutes }) => {
    const end = Date.now() + minutes * 60_000
    const privacyBlurUntil = privacyBlurActive && end ? new Date(end).toISOString() : null
    updateCamera(cameraId, { privacyBlurActive, privacyBlurUntil })
  })

  // What happened while no events came is only known to the hub.
  onHubConnect(() => {
    if (loaded.value || error.value) void refresh()
  })

  // After a reload of the page the first list can arrive before the hub has said who this is.
  watch(
    () => useAuthStore().isAdmin,
    (isAdmin) => {
      if (isAdmin && (loaded.value || loading.value)) void refresh()
    },
  )

  onSessionEnd(() => {
    latest.drop()
    session++
    loadFirst.drop()
    cameras.value = []
    loading.value = false
    loaded.value = false
    error.value = null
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
    getCamera: (cameraId: string) => byId.value.get(cameraId),
    getCamerasByIntegration: (integrationId: string) =>
      cameras.value.filter((camera) => camera.integration_id === integrationId),
    isLocked,
    initialize,
    refresh,
    isStale,
    updateCameraOrder,
    verifySecretPin,
    setPrivacyBlur,
    addCamera,
    updateCamera,
    removeCamera,
  }
})
