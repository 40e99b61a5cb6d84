import { computed, onScopeDispose, reactive, watch } from 'vue'
import { promiseTimeout } from '@vueuse/core'
import { apiPath } from '@/core/apiPath'
import { eachLimited, latestWins } from '@/core/async'
import { onHubEvent } from '@/core/hubEvents'
import { hubList, isRecord } from '@/core/hubList'
import { liveList } from '@/core/liveList'
import { apiJson, apiSend } from '@/core/transport'
import { unwrapped } from '../unwrapped'
import type { ListedCamera } from './types'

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

/**
 * The cameras of one integration, with functions to reconnect and delete them. The hub's events
 * keep the list current.
 */
export function useCameraList(integrationId: string) {
  const list = liveList<ListedCamera>({
    read: () => readCameras(integrationId),
    key: 'cameraId',
  })
  const read = reactive({
    cameras: list.list,
    loaded: list.loaded,
    loading: list.loading,
    loadError: computed(() => list.error.value ?? ''),
    reload: () => list.load(),
  })
  void read.reload()

  onHubEvent<ListedCamera>('camera:updated', (change) => list.update(change.cameraId, change))
  onHubEvent<ListedCamera>('camera:deleted', ({ cameraId }) => list.remove(cameraId))
  onHubEvent<ListedCamera>('camera:privacy_blur', ({ cameraId, privacyBlurActive }) =>
    list.update(cameraId, { privacyBlurActive }),
  )

  const stats = reactive(new Map<string, CameraStats>())
  const latest = latestWins()
  async function readStats() {
    const isLatest = latest()
    await eachLimited(read.cameras, AT_A_TIME, async ({ cameraId }) => {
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
    /** Deletes a camera with all its recordings. */
    remove({ cameraId }: ListedCamera) {
      const removing = apiSend('DELETE', apiPath`/cameras/${cameraId}`, null, { slow: true })
      return list.send(removing, () => list.remove(cameraId))
    },
    /**
     * Reconnects a camera. Returns false if it isn't back after 15 seconds. If the user leaves the
     * page before, it returns true, so that no warning is shown.
     */
    async reconnect({ cameraId }: ListedCamera): Promise<boolean> {
      await apiSend('POST', apiPath`/cameras/${cameraId}/reconnect`)
      for (let asked = 0; asked < RETURNS_WITHIN; asked++) {
        await promiseTimeout(ASKED_EVERY_MS)
        if (isLeft) return true
        await read.reload()
        const camera = list.get(cameraId)
        if (camera?.connected) return true
      }
      return false
    },
  }
}
