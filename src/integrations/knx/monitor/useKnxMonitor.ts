import { computed, onScopeDispose, ref } from 'vue'
import { apiPath } from '@/core/apiPath'
import { isRecord } from '@/core/parseRecords'
import { onHubConnect, onHubEvent } from '@/core/hubEvents'
import { isCloudMode } from '@/core/runtimeConfig'
import { ONLY_AT_HOME } from '@/core/emitOrThrow'
import { ApiError, apiSend } from '@/core/transport'
import { useSocketStore } from '@/core/useSocketStore'
import { useToast } from '@/shell/useToast'
import { useNewestRows } from './useNewestRows'

const MAX_ROWS = 1000

interface MonitorOptions {
  integrationId: string
  /**
   * Which monitor to start. `event` is the name of the event with which the hub sends the
   * telegrams.
   */
  type: 'group' | 'bus'
  event: string
  newestFirst?: boolean
  /**
   * Called if the monitor can't be started. If the reason is that another user is watching,
   * `inUseText` is set instead.
   */
  onStartError: (error: unknown) => void
}

/**
 * Shows the telegrams of a KNX bus as they happen. After a reconnect the monitor restarts by
 * itself, and it stops when the component is unmounted.
 */
export function useKnxMonitor<T extends object>(options: MonitorOptions) {
  const { integrationId, type } = options
  const socketStore = useSocketStore()
  const toast = useToast()
  const newest = useNewestRows<T>(MAX_ROWS, options.newestFirst ?? false)
  const live = ref(false)
  const paused = ref(false)
  /**
   * The hub's message if it refused to start the monitor because another user is watching.
   * Otherwise null.
   */
  const inUseText = ref<string | null>(null)

  const request = (step: 'start' | 'stop', record?: object) =>
    apiSend('POST', apiPath`/integrations/${integrationId}/monitor/${type}/${step}`, record)
  const emitToHub = (event: string) => socketStore.emit(event, { integrationId, monitorType: type })

  onHubEvent<unknown>(options.event, (telegram) => {
    if (live.value && !paused.value && isRecord(telegram)) newest.add(telegram as T)
  })

  /**
   * Runs all starts and stops one after another. Otherwise, a restart after a lost connection could
   * overlap with a stop, and the monitor would run on.
   */
  let queue = Promise.resolve()
  const queueLength = ref(0)
  function enqueue(step: () => Promise<void>): Promise<void> {
    queueLength.value++
    queue = queue.then(step).finally(() => queueLength.value--)
    return queue
  }

  async function startMonitor() {
    inUseText.value = null
    try {
      await request('start', { socketId: socketStore.socket?.id })
      live.value = true
      emitToHub('subscribe:monitor')
    } catch (error) {
      live.value = false
      if (error instanceof ApiError && error.status === 409) {
        const reason = isRecord(error.data) ? error.data.error : ''
        inUseText.value = typeof reason === 'string' ? reason : ''
      } else options.onStartError(error)
    }
  }

  async function stopMonitor() {
    if (!live.value) return
    try {
      await request('stop')
    } catch (error) {
      console.error(`Error stopping ${type} monitor:`, error)
      // Without a response, the hub is probably still sending telegrams. So `live` stays true, and
      // the user can press "Stop" again.
      if (!(error instanceof ApiError)) return
    }
    emitToHub('unsubscribe:monitor')
    live.value = false
  }

  // The hub sends the telegrams to the Socket.IO connection that started the monitor. After a
  // reconnect, this client has a new connection, so the monitor has to be started again.
  onHubConnect(() => {
    if (!live.value && queueLength.value === 0) return
    void enqueue(async () => {
      if (!live.value) return
      await request('stop').catch(() => {})
      await startMonitor()
    })
  })
  onScopeDispose(() => void enqueue(stopMonitor))

  return {
    rows: newest.rows,
    live,
    paused,
    inUseText,
    busy: computed(() => queueLength.value > 0),
    async start() {
      // Away from home, the app reaches the hub through a relay that doesn't transfer telegrams.
      // The monitor would show nothing, and still keep other users from starting it.
      if (isCloudMode()) return void toast.error(ONLY_AT_HOME)
      await enqueue(async () => {
        await startMonitor()
        if (!live.value) return
        paused.value = false
        newest.clear()
      })
    },
    stop: () => enqueue(stopMonitor),
    clear() {
      newest.clear()
      emitToHub('monitor:clear')
    },
  }
}
