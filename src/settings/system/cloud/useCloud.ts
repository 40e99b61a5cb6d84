/*
 * Keeps the hub's cloud registration in one record and offers three actions that change it.
 * Registering sets a provisional record and reads the real one two seconds later, unregistering
 * resets the record at once, and reconnecting only schedules a reload after three seconds. The
 * actions share one timer for these reloads, so a newer one replaces one that is still waiting.
 */
import { useTimeoutFn } from '@vueuse/core'
import { reactive, ref } from 'vue'
import { fillDefaults } from '@/core/parseRecords'
import { isCloudMode } from '@/core/runtimeConfig'
import { apiSend } from '@/core/transport'
import { readRecord, useHubRecord } from '@/core/useHubRecord'
import { useStatusLine } from '@/ui/useStatusLine'
import { useActions } from '@/ui/useActions'

export interface CloudStatus {
  registered: boolean
  /** The address of the cloud service where the hub is registered. */
  cloudApiUrl: string
  email: string
  hubId: string
  connectionStatus: 'connected' | 'connecting' | 'error' | 'disconnected' | 'cloud-mode'
}

const initial: CloudStatus = {
  registered: false,
  cloudApiUrl: '',
  email: '',
  hubId: '',
  connectionStatus: 'disconnected',
}

export type Cloud = ReturnType<typeof useCloud>

/**
 * The hub's registration with the cloud service, through which users reach the home from elsewhere.
 * The hub itself talks to that service.
 */
export function useCloud() {
  /** All actions in this section share one status line. */
  const status = useStatusLine()
  const registerAction = useActions(status)
  const unregisterAction = useActions(status)
  const reconnectAction = useActions(status)

  const cloudStatus = useHubRecord<CloudStatus>({
    initial,
    load: async () =>
      isCloudMode()
        ? { ...initial, connectionStatus: 'cloud-mode' }
        : readRecord('/cloud/status', initial),
  })
  const delay = ref(0)
  const delayedReload = useTimeoutFn(cloudStatus.reload, delay, { immediate: false })
  // The delay has to be set first, because the timer reads it when it starts.
  function reloadIn(ms: number) {
    delay.value = ms
    delayedReload.start()
  }

  async function register(email: string, cloudApiUrl: string) {
    const isDone = await registerAction.run(async () => {
      const request = { email, cloudApiUrl: cloudApiUrl || undefined }
      const answer = await cloudStatus.send(
        apiSend<CloudStatus | null>('POST', '/cloud/register', request),
      )
      // A null answer spreads to nothing, so the record then has the initial values, except that
      // it counts as registered and `connecting` until the reload.
      cloudStatus.setRecord({
        ...fillDefaults({ ...initial, ...answer }, initial),
        registered: true,
        connectionStatus: answer?.connectionStatus ?? 'connecting',
      })
    })
    // This comes before the check of the result, so the status is read again after a failed
    // attempt, too.
    reloadIn(2000)
    if (!isDone) return false
    status.show('Registered successfully', 'good', 5000)
    return true
  }

  async function unregister() {
    const isDone = await unregisterAction.run(() =>
      cloudStatus.send(apiSend('DELETE', '/cloud/register')),
    )
    if (!isDone) return
    // Without this, a reload left over from registering or reconnecting would still run after the
    // record was reset.
    delayedReload.stop()
    cloudStatus.setRecord({ ...initial })
    status.show('Unregistered successfully', 'good', Infinity)
  }

  async function reconnect() {
    const isDone = await reconnectAction.run(() =>
      cloudStatus.send(apiSend('POST', '/cloud/reconnect')),
    )
    if (!isDone) return
    status.show('Reconnecting...', 'info', 5000)
    reloadIn(3000)
  }

  return reactive({
    cloudStatus,
    status,
    registerAction,
    unregisterAction,
    reconnectAction,
    register,
    unregister,
    reconnect,
  })
}
