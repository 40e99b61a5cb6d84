import { useIntervalFn } from '@vueuse/core'
import { readonly, ref } from 'vue'
import { apiPath } from '@/core/apiPath'
import { apiClient, apiSend } from '@/core/transport'
import { unwrapData } from '../unwrapData'

export type StreamHealth = 'unknown' | 'ok' | 'no-producer' | 'error'

interface StreamStatus {
  registered?: boolean
  producers?: unknown[]
}

const CHECK_MS = 10_000
/**
 * After the camera's stream was restarted, the hub needs about this long to receive it again. Only
 * then does the player reconnect.
 */
const RESTART_MS = 800

/**
 * Checks every ten seconds whether the hub receives a camera's stream. `reconnect` restarts the
 * stream.
 */
export function useStreamHealth(cameraId: string | number, reconnectPlayer: () => void) {
  const health = ref<StreamHealth>('unknown')

  async function check() {
    try {
      const answer = await apiClient.get(apiPath`/cameras/${cameraId}/go2rtc/status`)
      const { registered, producers } = unwrapData(answer) as StreamStatus
      health.value = registered && producers?.length ? 'ok' : 'no-producer'
    } catch {
      health.value = 'error'
    }
  }

  async function reconnect() {
    health.value = 'unknown'
    try {
      await apiSend('POST', apiPath`/cameras/${cameraId}/go2rtc/reconnect`)
      await new Promise((resolve) => setTimeout(resolve, RESTART_MS))
      reconnectPlayer()
      await check()
    } catch (error) {
      console.error('[CameraModal] Stream reconnect failed:', error)
      health.value = 'error'
    }
  }

  useIntervalFn(check, CHECK_MS, { immediateCallback: true })

  return { health: readonly(health), reconnect }
}
