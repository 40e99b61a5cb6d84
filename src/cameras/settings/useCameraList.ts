import { computed, onScopeDispose, reactive, watch } from 'vue'
import { promiseTimeout } from '@vueuse/core'
import { apiPath } from '@/core/apiPath'
import { eachLimited, latestWins } from '@/core/async'
import { onHubEvent } from '@/core/hubEvents'
import { parseRecords, isRecord } from '@/core/parseRecords'
import { liveList } from '@/core/liveList'
import { apiDelete, apiJson, apiSend } from '@/core/transport'
import { unwrapData } from '../unwrapData'
import type { CameraWithSettings } from './types'

export interface CameraStats {
  storageBytes?: number
  recordingCount?: number
}

const MAX_REQUESTS = 4
const MAX_CHECKS = 15
const CHECK_INTERVAL_MS = 1000

export async function readCameras(integrationId: string): Promise<CameraWithSettings[]> {
  const answer = unwrapData(await apiJson(apiPath`/integrations/${integrationId}/cameras`))
  return parseRecords<CameraWithSettings>(answer, 'cameraId', { cameraName: 'Camera' })
}

/**
 * The cameras of one integration, with functions to reconnect and delete them. The hub's events
 * keep the list current.
 */
export function useCameraList(integrationId: string) {
  const list = liveList<CameraWithSettings>({
    read: () => readCameras(integrationId),
    key: 'cameraId',
  })
  const listState = reactive({
    cameras: list.list,
    loaded: list.loaded,
    loading: list.loading,
    loadError: computed(() => list.error.value ?? ''),
    reload: () => list.load(),
  })
  void listState.reload()

  onHubEvent<CameraWithSettings>('camera:updated', (change) => list.update(change.cameraId, change))
  onHubEvent<CameraWithSettings>('camera:deleted', ({ cameraId }) => list.remove(cameraId))
  onHubEvent<CameraWithSettings>('camera:privacy_blur', ({ cameraId, privacyBlurActive }) =>
    list.update(cameraId, { privacyBlurActive }),
  )

  const stats = reactive(new Map<string, CameraStats>())
  const beginRead = latestWins()
  async function readStats() {
    const isLatest = beginRead()
    await eachLimited(listState.cameras, MAX_REQUESTS, async ({ cameraId }) => {
      if (!isLatest()) return
      try {
        const answer = unwrapData(await apiJson(apiPath`/cameras/${cameraId}/stats`))
        if (isLatest() && isRecord(answer)) stats.set(cameraId, answer)
      } catch (error) {
        console.error('Error loading camera stats:', error)
      }
    })
  }
  watch(
    () => listState.loaded,
    (loaded) => loaded && readStats(),
  )

  let isUnmounted = false
  onScopeDispose(() => {
    isUnmounted = true
    beginRead.drop()
  })

  return {
    listState,
    stats,
    async reload() {
      await listState.reload()
      if (!isUnmounted) await readStats()
    },
    /** Deletes a camera with all its recordings. */
    remove({ cameraId }: CameraWithSettings) {
      const removing = apiDelete(apiPath`/cameras/${cameraId}`, { slow: true })
      return list.send(removing, () => list.remove(cameraId))
    },
    /**
     * Reconnects a camera. Returns false if it isn't back after 15 seconds. If the user leaves the
     * page before, it returns true, so that no warning is shown.
     */
    async reconnect({ cameraId }: CameraWithSettings): Promise<boolean> {
      await apiSend('POST', apiPath`/cameras/${cameraId}/reconnect`)
      for (let checks = 0; checks < MAX_CHECKS; checks++) {
        await promiseTimeout(CHECK_INTERVAL_MS)
        if (isUnmounted) return true
        await listState.reload()
        const camera = list.get(cameraId)
        if (camera?.connected) return true
      }
      return false
    },
  }
}
