import { computed, onScopeDispose, ref, shallowRef, watch, type Ref } from 'vue'
import { eachLimited } from '@/core/async'
import { refreshEvery } from '@/core/refreshEvery'
import type { DeviceValue } from '../model/types'
import { buildTimelineSegments, timelineSegmentColor, type ActivitySegment } from './timeline'
import { isLogged, loadHistory, periodLength, pointsOf, HISTORY_RELOAD_MS } from './valueHistory'

const MAX_REQUESTS = 3
/** Reload the strips at most this often, because a power meter can report every second. */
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
 * together when a load is complete. If the device reports something meanwhile, one more load
 * follows.
 */
export function useTimeline(
  props: TimelineProps,
  accentColor: () => string,
  inSight: Readonly<Ref<boolean>>,
) {
  const period = ref('24h')
  const strips = shallowRef<Strips>()
  const shown = computed(() =>
    props.deviceValues.filter((value) =>
      props.filterTypes ? props.filterTypes.includes(value.loggingType ?? '') : isLogged(value),
    ),
  )

  let request = new AbortController()
  let running = false
  let outdated = false
  let reloadTimer: number | undefined

  async function load() {
    stop()
    outdated = false
    running = true
    const { signal } = (request = new AbortController())
    const end = Date.now()
    const start = end - periodLength(period.value)
    const segments = new Map<string, ActivitySegment[]>()
    await eachLimited(shown.value, MAX_REQUESTS, async (value) => {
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
    running = false
    if (outdated) refresh()
  }

  function stop() {
    request.abort()
    window.clearTimeout(reloadTimer)
    reloadTimer = undefined
    outdated ||= running
    running = false
  }

  function refresh() {
    outdated = true
    if (inSight.value && !running) reloadTimer ??= window.setTimeout(load, REFRESH_MS)
  }

  /**
   * For another device or period, remove the old strips at once instead of showing them until the
   * new ones are loaded.
   */
  watch(
    [() => props.deviceId, period, () => shown.value.map(({ id }) => id).join()],
    () => {
      strips.value = undefined
      stop()
      outdated = shown.value.length > 0
      if (outdated && inSight.value) void load()
    },
    { immediate: true },
  )
  watch(inSight, (isSeen) => {
    if (!isSeen) stop()
    else if (outdated) void load()
  })
  watch(() => shown.value.map(({ currentValue }) => currentValue), refresh)
  refreshEvery(refresh, HISTORY_RELOAD_MS)
  onScopeDispose(stop)

  return { period, shown, strips }
}
