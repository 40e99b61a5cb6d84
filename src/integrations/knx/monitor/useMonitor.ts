import { computed, onScopeDispose, ref } from 'vue'
import { apiPath } from '@/core/apiPath'
import { isRecord } from '@/core/hubList'
import { onHubConnect, onHubEvent } from '@/core/hubEvents'
import { isCloudMode } from '@/core/runtimeConfig'
import { ONLY_AT_HOME } from '@/core/sendNow'
import { ApiError, apiSend } from '@/core/transport'
import { useSocketStore } from '@/core/useSocketStore'
import { useToast } from '@/shell/useToast'
import { useNewestRows } from './useNewestRows'

const KEPT = 1000

interface MonitorOptions {
  integrationId: string
  /** What the hub is asked to stream, and the event by which it comes. */
  type: 'group' | 'bus'
  event: string
  newestFirst?: boolean
  /** The start failed for another reason than that somebody else is watching. */
  failed: (error: unknown) => void
}

/**
 * What the hub streams from a bus to this connection while somebody watches. It ends with the
 * component, and goes on by itself after the line was down.
 */
export function useMonitor<T extends object>(options: MonitorOptions) {
  const { integrationId, type } = options
  const line = useSocketStore()
  const toast = useToast()
  const newest = useNewestRows<T>(KEPT, options.newestFirst ?? false)
  const live = ref(false)
  const paused = ref(false)
  /** Why the hub refuses: somebody else watches. */
  const refusal = ref<string | null>(null)

  const ask = (step: 'start' | 'stop', record?: object) =>
    apiSend('POST', apiPath`/integrations/${integrationId}/monitor/${type}/${step}`, record)
  const tell = (event: string) => line.emit(event, { integrationId, monitorType: type })

  onHubEvent<unknown>(options.event, (heard) => {
    if (live.value && !paused.value && isRecord(heard)) newest.add(heard as T)
  })

  /** One step after the other: the line may break and come back while one is under way. */
  let steps = Promise.resolve()
  const waiting = ref(0)
  function next(step: () => Promise<void>): Promise<void> {
    waiting.value++
    steps = steps.then(step).finally(() => waiting.value--)
    return steps
  }

  async function open() {
    refusal.value = null
    try {
      await ask('start', { socketId: line.socket?.id })
      live.value = true
      tell('subscribe:monitor')
    } catch (error) {
      live.value = false
      if (error instanceof ApiError && error.status === 409) {
        const reason = isRecord(error.data) ? error.data.error : ''
        refusal.value = typeof reason === 'string' ? reason : ''
      } else options.failed(error)
    }
  }

  async function close() {
    if (!live.value) return
    try {
      await ask('stop')
    } catch (error) {
      console.error(`Error stopping ${type} monitor:`, error)
      // Nobody answered, so the hub goes on.
      if (!(error instanceof ApiError)) return
    }
    tell('unsubscribe:monitor')
    live.value = false
  }

  // The hub knows this client by its connection, and that is another one now.
  onHubConnect(() => {
    if (!live.value && waiting.value === 0) return
    void next(async () => {
      if (!live.value) return
      await ask('stop').catch(() => {})
      await open()
    })
  })
  onScopeDispose(() => void next(close))

  return {
    rows: newest.rows,
    live,
    paused,
    refusal,
    busy: computed(() => waiting.value > 0),
    async start() {
      // The relay carries no telegrams: the hub would stream to nobody, and turn others away.
      if (isCloudMode()) return void toast.error(ONLY_AT_HOME)
      await next(async () => {
        await open()
        if (!live.value) return
        paused.value = false
        newest.clear()
      })
    },
    stop: () => next(close),
    clear() {
      newest.clear()
      tell('monitor:clear')
    },
  }
}
