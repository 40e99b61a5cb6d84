import { onScopeDispose, reactive, watch } from 'vue'
import { promiseTimeout } from '@vueuse/core'
import { apiPath } from '@/core/apiPath'
import { eachLimited, latestWins } from '@/core/async'
import { onHubConnect, onHubEvent } from '@/core/hubEvents'
import { hubList, isRecord } from '@/core/hubList'
import { apiJson, apiSend } from '@/core/transport'
import { useHubRecord } from '@/core/useHubRecord'
import { unwrapped } from '../unwrapped'
import type { ListedCamera } from './types'

/** What a camera's recordings come to. */
export interface CameraStats {
  storageBytes?: number
  recordingCount?: number
}

const AT_A_TIME = 4
const RETURNS_WITHIN = 15
const ASKED_EVERY_MS = 1000

export async function readCameras(integrationId: string): Promise<ListedCamera[]> {
  const answer = unwrapped(await apiJson(apiPath`/integrations/${integrationId}/cameras`))
  return hubList<ListedCamera>(answer, 'cameraId', { cameraName: 'Camera' })
}

/** The cameras of one integration, kept current by the hub's events, and what is done with them. */
export function useCameraList(integrationId: string) {
  const read = useHubRecord<{ cameras: ListedCamera[] }>({
    initial: { cameras: [] },
    load: async () => ({ cameras: await readCameras(integrationId) }),
  })

  function take(change: Partial<ListedCamera>) {
    read.record.cameras = read.record.cameras.map((camera) =>
      camera.cameraId === change.cameraId ? { ...camera, ...change } : camera,
    )
  }
  onHubEvent('camera:updated', take)
  onHubEvent<ListedCamera>('camera:privacy_blur', ({ cameraId, privacyBlurActive }) =>
    take({ cameraId, privacyBlurActive }),
  )
  // What changed while no events came is only known to the hub.
  onHubConnect(() => {
    if (read.loaded) void read.reload()
  })

  const stats = reactive(new Map<string, CameraStats>())
  const latest = latestWins()
  async function readStats() {
    const isLatest = latest()
    await eachLimited(read.record.cameras, AT_A_TIME, async ({ cameraId }) => {
      if (!isLatest()) return
      try {
        const answer = unwrapped(await apiJson(apiPath`/cameras/${cameraId}/stats`))
        if (isLatest() && isRecord(answer)) stats.set(cameraId, answer)
      } catch (error) {
        console.error('Error loading camera stats:', error)
      }
    })
  }
  watch(
    () => read.loaded,
    (loaded) => loaded && readStats(),
  )

  let isLeft = false
  onScopeDispose(() => {
    isLeft = true
    latest.drop()
  })

  return {
    read,
    stats,
    async reload() {
      await read.reload()
      if (!isLeft) await readStats()
    },
    remove: ({ cameraId }: ListedCamera) => apiSend('DELETE', apiPath`/cameras/${cameraId}`),
    /** Answers whether the camera came back, as long as somebody waits for it. */
    async reconnect({ cameraId }: ListedCamera): Promise<boolean> {
      await apiSend('POST', apiPath`/cameras/${cameraId}/reconnect`)
      for (let asked = 0; asked < RETURNS_WITHIN; asked++) {
        await promiseTimeout(ASKED_EVERY_MS)
        if (isLeft) return true
        await read.reload()
        const camera = read.record.cameras.find((item) => item.cameraId === cameraId)
        if (camera?.connected) return true
      }
      return false
    },
  }
}
