import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { latestWins } from '@/core/async'
import { withQuery } from '@/core/apiPath'
import { afterFirstScreen } from '@/core/firstScreen'
import { hubOnline, onHubConnect, onHubEvent } from '@/core/hubEvents'
import { parseRecords } from '@/core/parseRecords'
import { onSessionEnd } from '@/core/session'
import { apiJson, UNREACHABLE_TEXT } from '@/core/transport'
import type { DeviceValueChange } from '@/devices/model/types'
import { reasonOf } from '@/ui/useActions'
import { useDelayedTrue } from '@/ui/useDelayedTrue'

/** A device value that needs attention, such as an open window or a leak. */
export interface StatusItem {
  valueId: string
  deviceId: string
  deviceName: string
  valueKey: string
  valueName: string
  currentValue: unknown
  notificationLevel: 'error' | 'warning' | 'alert'
  notificationMessage?: string
  lastUpdated?: string
}

export interface SystemEvent {
  id: string
  deviceId?: string | null
  severity: string
  message: string
  createdAt: string
}

const PAGE_SIZE = 20
const MAX_LIVE_EVENTS = 100
const RELOAD_DELAY_MS = 2000
const itemDefaults = { deviceName: '', valueName: '', notificationLevel: 'alert' } as const
const levels = ['error', 'warning', 'alert'] as const

export const useSystemStatusStore = defineStore('systemStatus', () => {
  const statusItems = ref<StatusItem[]>([])
  const eventLog = shallowRef<SystemEvent[]>([])
  const loadingEvents = ref(false)
  /** Why the event log couldn't be loaded. */
  const eventsError = ref('')
  const initialized = ref(false)

  const countOf = (level: string) => () =>
    statusItems.value.filter((item) => item.notificationLevel === level).length
  const errorCount = computed(countOf('error'))
  const warningCount = computed(countOf('warning'))
  const alertCount = computed(countOf('alert'))
  const totalCount = computed(() => statusItems.value.length)
  const loadError = ref('')
  /** Becomes true together with the notice "Connection lost". */
  const isConnectionLost = useDelayedTrue(() => !hubOnline.value, 5_000)
  /** Why the status isn't known. Alerts that were loaded before are still shown. */
  const statusError = computed(() => (isConnectionLost.value ? UNREACHABLE_TEXT : loadError.value))
  /** True if the status isn't loaded, so the app can't claim that everything is fine. */
  const isUnknown = computed(
    () => totalCount.value === 0 && (!initialized.value || Boolean(statusError.value)),
  )
  const highestSeverity = computed(
    () =>
      levels.find((level) => statusItems.value.some((i) => i.notificationLevel === level)) ??
      'none',
  )

  /** A map, because every value change of the whole home is looked up here. */
  const itemsByValue = computed(() => new Map(statusItems.value.map((item) => [keyOf(item), item])))

  const statusLoads = latestWins()
  const eventLoads = latestWins()
  let reloadTimer: ReturnType<typeof setTimeout> | undefined

  let isLoadingStatus = false

  async function fetchStatusValues() {
    const isLatest = statusLoads()
    isLoadingStatus = true
    try {
      const answer = await apiJson<StatusItem[] | null>('/devices/status-values')
      if (!isLatest()) return
      statusItems.value = parseRecords<StatusItem>(answer ?? [], 'valueId', itemDefaults)
      loadError.value = ''
    } catch (error) {
      if (isLatest()) loadError.value = reasonOf(error)
      console.error('[systemStatus] Failed to fetch status values', error)
    } finally {
      if (isLatest()) isLoadingStatus = false
    }
  }

  async function fetchEvents(reset = true) {
    if (!reset && loadingEvents.value) return
    const isLatest = eventLoads()
    loadingEvents.value = true
    try {
      const offset = reset ? 0 : eventLog.value.length
      const answer = await apiJson<{ events?: SystemEvent[] } | SystemEvent[] | null>(
        withQuery('/events', { limit: PAGE_SIZE, offset }),
      )
      if (!isLatest()) return
      const page = parseRecords<SystemEvent>(
        (Array.isArray(answer) ? answer : answer?.events) ?? [],
        'id',
        { severity: 'info', message: '', createdAt: '' },
      )
      eventLog.value = reset ? page : withoutRepeats([...eventLog.value, ...page])
      eventsError.value = ''
    } catch (error) {
      if (isLatest()) eventsError.value = reasonOf(error)
      console.error('[systemStatus] Failed to fetch events', error)
    } finally {
      if (isLatest()) loadingEvents.value = false
    }
  }
  const loadMoreEvents = () => fetchEvents(false)

  let runningLoad: Promise<void> | null = null

  /**
   * Loads status and events. Calls during a running load share its result, unless another user has
   * signed in meanwhile.
   */
  function loadAll(): Promise<void> {
    if (runningLoad) return runningLoad
    const newLoad: Promise<void> = afterFirstScreen().then(async () => {
      if (runningLoad !== newLoad) return
      await Promise.all([fetchStatusValues(), fetchEvents()])
      if (runningLoad !== newLoad) return
      runningLoad = null
      initialized.value = true
    })
    return (runningLoad = newLoad)
  }
  async function initialize() {
    if (!initialized.value) await loadAll()
    else if (eventsError.value) await fetchEvents()
  }

  onHubEvent<DeviceValueChange>('device_value_changed', (change) => {
    const item = itemsByValue.value.get(keyOf(change))
    if (!item) {
      // This value may need attention now, so load the status again. Wait a moment before that, so
      // that one request is enough for several changes.
      reloadTimer ??= setTimeout(() => {
        reloadTimer = undefined
        void fetchStatusValues()
      }, RELOAD_DELAY_MS)
      return
    }
    if (isActive(change.value)) {
      item.currentValue = change.value
      item.lastUpdated = new Date().toISOString()
    } else {
      statusItems.value = statusItems.value.filter(({ valueId }) => valueId !== item.valueId)
    }
    // A response that is on its way may be older than this change and would undo it, so load again.
    if (isLoadingStatus) void fetchStatusValues()
  })

  onHubEvent<SystemEvent>('system_event', (event) => {
    eventLog.value = withoutRepeats([event, ...eventLog.value]).slice(0, MAX_LIVE_EVENTS)
    void fetchStatusValues()
  })

  // Load everything after each connect, because the hub doesn't repeat events that were missed
  // while disconnected.
  onHubConnect(() => void loadAll())

  onSessionEnd(() => {
    statusLoads.drop()
    isLoadingStatus = false
    eventLoads.drop()
    runningLoad = null
    clearTimeout(reloadTimer)
    reloadTimer = undefined
    statusItems.value = []
    loadError.value = eventsError.value = ''
    eventLog.value = []
    loadingEvents.value = false
    initialized.value = false
  })

  return {
    statusItems,
    eventLog,
    loadingEvents,
    eventsError,
    initialized,
    errorCount,
    warningCount,
    alertCount,
    totalCount,
    highestSeverity,
    statusError,
    isUnknown,
    fetchStatusValues,
    fetchEvents,
    loadMoreEvents,
    initialize,
  }
})

const keyOf = ({ deviceId, valueKey }: { deviceId: string; valueKey: string }) =>
  `${deviceId}/${valueKey}`

/** Some hubs send boolean and numeric values as text. */
const isActive = (value: unknown) => Boolean(value) && value !== 'false' && value !== '0'

/**
 * Removes events that are in the list twice. When new events are added to the hub's log, its pages
 * shift, and the next page repeats events that are already loaded.
 */
function withoutRepeats(events: SystemEvent[]): SystemEvent[] {
  const seen = new Set<string>()
  return events.filter(({ id }) => !seen.has(id) && seen.add(id))
}
