import { computed, onScopeDispose, ref, shallowRef, watch, type Ref } from 'vue'
import { eachLimited } from '@/core/async'
import { refreshEvery } from '@/core/refreshEvery'
import type { DeviceValue } from '../model/types'
import { buildTimelineSegments, timelineSegmentColor, type ActivitySegment } from './timeline'
import { isLogged, loadHistory, periodLength, pointsOf, HISTORY_RELOAD_MS } from './valueHistory'

const MAX_REQUESTS = 3
/**
 * After a report of the device, wait this long before the strips are reloaded. A power meter can
 * report every second, and would otherwise cause a reload each time.
 */
const REFRESH_MS = 3000

interface TimelineProps {
  deviceValues: DeviceValue[]
  deviceId: string
  filterTypes?: string[]
}

interface Strips {
  start: number
  end: number
  segments: Map<string, ActivitySegment[]>
}

/**
 * Loads the activity strips of a device, only while they are on the screen. All strips are replaced
 * together when a load is complete. If the device reports a value during a load, the strips are
 * loaded once more.
 */
export function useTimeline(
  props: TimelineProps,
  accentColor: () => string,
  isVisible: Readonly<Ref<boolean>>,
) {
  const period = ref('24h')
  const strips = shallowRef<Strips>()
  const shownValues = computed(() =>
    props.deviceValues.filter((value) =>
      props.filterTypes ? props.filterTypes.includes(value.loggingType ?? '') : isLogged(value),
    ),
  )

  let request = new AbortController()
  let isLoading = false
  let isOutdated = false
  let reloadTimer: number | undefined

  async function load() {
    stop()
    isOutdated = false
    isLoading = true
    const { signal } = (request = new AbortController())
    const end = Date.now()
    const start = end - periodLength(period.value)
    const segments = new Map<string, ActivitySegment[]>()
    await eachLimited(shownValues.value, MAX_REQUESTS, async (value) => {
      const colorOf = (reading: unknown) => timelineSegmentColor(value, reading, accentColor())
      try {
        const points = pointsOf(await loadHistory(value.id, start, end, signal))
        segments.set(value.id, buildTimelineSegments(points, start, end, colorOf))
      } catch {
        segments.set(value.id, [])
      }
    })
    if (signal.aborted) return
    strips.value = { start, end, segments }
    isLoading = false
    if (isOutdated) scheduleReload()
  }

  function stop() {
    request.abort()
    window.clearTimeout(reloadTimer)
    reloadTimer = undefined
    isOutdated ||= isLoading
    isLoading = false
  }

  function scheduleReload() {
    isOutdated = true
    if (isVisible.value && !isLoading) reloadTimer ??= window.setTimeout(load, REFRESH_MS)
  }

  /**
   * For another device or period, remove the old strips at once instead of showing them until the
   * new ones are loaded.
   */
  watch(
    [() => props.deviceId, period, () => shownValues.value.map(({ id }) => id).join()],
    () => {
      strips.value = undefined
      stop()
      isOutdated = shownValues.value.length > 0
      if (isOutdated && isVisible.value) void load()
    },
    { immediate: true },
  )
  watch(isVisible, (isSeen) => {
    if (!isSeen) stop()
    else if (isOutdated) void load()
  })
  watch(() => shownValues.value.map(({ currentValue }) => currentValue), scheduleReload)
  refreshEvery(scheduleReload, HISTORY_RELOAD_MS)
  onScopeDispose(stop)

  return { period, shownValues, strips }
}
