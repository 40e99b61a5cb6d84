import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { latestWins } from '@/core/async'
import { withQuery } from '@/core/apiPath'
import { afterFirstScreen } from '@/core/firstScreen'
import { onHubConnect, onHubEvent } from '@/core/hubEvents'
import { hubList } from '@/core/hubList'
import { onSessionEnd } from '@/core/session'
import { apiJson } from '@/core/transport'
import type { DeviceValueChange } from '@/devices/model/types'
import { reasonOf } from '@/ui/useActions'

/** A device value that currently asks for attention. */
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

const PAGE = 20
const LIVE_LOG = 100
const REREAD_DELAY = 2000
const itemDefaults = { deviceName: '', valueName: '', notificationLevel: 'alert' } as const
const levels = ['error', 'warning', 'alert'] as const

export const useSystemStatusStore = defineStore('systemStatus', () => {
  const statusItems = ref<StatusItem[]>([])
  const eventLog = shallowRef<SystemEvent[]>([])
  const loadingEvents = ref(false)
  /** Why the log couldn't be had. */
  const eventsError = ref('')
  const initialized = ref(false)

  const countOf = (level: string) => () =>
    statusItems.value.filter((item) => item.notificationLevel === level).length
  const errorCount = computed(countOf('error'))
  const warningCount = computed(countOf('warning'))
  const alertCount = computed(countOf('alert'))
  const totalCount = computed(() => statusItems.value.length)
  const failure = ref('')
  /** Why nobody can say that all is well. */
  const doubt = computed(() => (totalCount.value === 0 ? failure.value : ''))
  /** Nobody can say that all is well: the hub couldn't, or hasn't answered yet. */
  const isUnknown = computed(
    () => totalCount.value === 0 && (!initialized.value || Boolean(failure.value)),
  )
  const highestSeverity = computed(
    () =>
      levels.find((level) => statusItems.value.some((i) => i.notificationLevel === level)) ??
      'none',
  )

  /** Every value change of the house passes here, so an item is found without a search. */
  const itemsByValue = computed(() => new Map(statusItems.value.map((item) => [keyOf(item), item])))

  const statusReads = latestWins()
  const eventReads = latestWins()
  let reread: ReturnType<typeof setTimeout> | undefined

  let isReadingStatus = false

  async function fetchStatusValues() {
    const isLatest = statusReads()
    isReadingStatus = true
    try {
      const answer = await apiJson<StatusItem[] | null>('/devices/status-values')
      if (!isLatest()) return
      statusItems.value = hubList<StatusItem>(answer ?? [], 'valueId', itemDefaults)
      failure.value = ''
    } catch (error) {
      if (isLatest()) failure.value = reasonOf(error)
      console.error('[systemStatus] Failed to fetch status values', error)
    } finally {
      if (isLatest()) isReadingStatus = false
    }
  }

  async function fetchEvents(reset = true) {
    if (!reset && loadingEvents.value) return
    const isLatest = eventReads()
    loadingEvents.value = true
    try {
      const offset = reset ? 0 : eventLog.value.length
      const answer = await apiJson<{ events?: SystemEvent[] } | SystemEvent[] | null>(
        withQuery('/events', { limit: PAGE, offset }),
      )
      if (!isLatest()) return
      const page = hubList<SystemEvent>(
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

  let reading: Promise<void> | null = null

  /** Shared by all who ask while it runs, but never with the next person who signs in. */
  function readAll(): Promise<void> {
    if (reading) return reading
    const run: Promise<void> = afterFirstScreen().then(async () => {
      if (reading !== run) return
      await Promise.all([fetchStatusValues(), fetchEvents()])
      if (reading !== run) return
      reading = null
      initialized.value = true
    })
    return (reading = run)
  }
  async function initialize() {
    if (!initialized.value) await readAll()
    else if (eventsError.value) await fetchEvents()
  }

  onHubEvent<DeviceValueChange>('device_value_changed', (change) => {
    const item = itemsByValue.value.get(keyOf(change))
    if (!item) {
      // It may just have become active. One read answers for all changes until then.
      reread ??= setTimeout(() => {
        reread = undefined
        void fetchStatusValues()
      }, REREAD_DELAY)
      return
    }
    if (isActive(change.value)) {
      item.currentValue = change.value
      item.lastUpdated = new Date().toISOString()
    } else {
      statusItems.value = statusItems.value.filter(({ valueId }) => valueId !== item.valueId)
    }
    // The answer that is on its way may be older than this change, and would bring it back.
    if (isReadingStatus) void fetchStatusValues()
  })

  onHubEvent<SystemEvent>('system_event', (event) => {
    eventLog.value = withoutRepeats([event, ...eventLog.value]).slice(0, LIVE_LOG)
    void fetchStatusValues()
  })

  // What happened while the connection was away is in no event.
  onHubConnect(() => void readAll())

  onSessionEnd(() => {
    statusReads.drop()
    isReadingStatus = false
    eventReads.drop()
    reading = null
    clearTimeout(reread)
    reread = undefined
    statusItems.value = []
    failure.value = eventsError.value = ''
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
    doubt,
    isUnknown,
    fetchStatusValues,
    fetchEvents,
    loadMoreEvents,
    initialize,
  }
})

const keyOf = ({ deviceId, valueKey }: { deviceId: string; valueKey: string }) =>
  `${deviceId}/${valueKey}`

/** Hubs report some values as text. */
const isActive = (value: unknown) => Boolean(value) && value !== 'false' && value !== '0'

/** Events that arrived meanwhile push the pages down: what is held already comes once more. */
function withoutRepeats(events: SystemEvent[]): SystemEvent[] {
  const seen = new Set<string>()
  return events.filter(({ id }) => !seen.has(id) && seen.add(id))
}
