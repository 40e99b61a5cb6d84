import { useDocumentVisibility, useIntervalFn } from '@vueuse/core'
import { computed, reactive, ref, shallowReactive, watch } from 'vue'
import { onHubConnect } from '@/core/hubEvents'
import { useClock } from '@/core/useClock'
import type { HubReadState } from '@/core/useHubRecord'
import { reasonOf } from '@/ui/useActions'
import { useEnergyStore, type Period } from '../useEnergyStore'

const FLOW_REFRESH_MS = 30_000
/**
 * The interval at which everything but the power flow is loaded again. The hub sends no event when
 * a new day begins, or when another user changes a schedule.
 */
const PAGE_REFRESH_MS = 5 * 60_000

export type Range = 'day' | Period
type Load = () => Promise<void>

/**
 * Loads the data of the energy page, and refreshes it while the page is visible. Each part is
 * loaded separately, so that one failure doesn't affect the others.
 */
export function useEnergyPage() {
  const energy = useEnergyStore()
  const range = ref<Range>('day')
  /** The parts whose last request failed, by name. */
  const failedParts = shallowReactive(new Map<string, { reason: string; load: Load }>())

  async function readPart(name: string, load: Load) {
    try {
      await load()
      failedParts.delete(name)
    } catch (error) {
      console.error(`[Energy] Failed to load the ${name}:`, error)
      failedParts.set(name, { reason: reasonOf(error), load })
    }
  }

  const readFlow = () => readPart('power flow', energy.loadOverview)
  const readSuggestions = () => readPart('suggestions', energy.loadSuggestions)
  async function readPeriod() {
    const period = range.value
    if (period !== 'day') await readPart('period', () => energy.loadPeriodSummaries(period))
    // Ignore the failure if the user has chosen another period in the meantime.
    if (range.value !== period || period === 'day') failedParts.delete('period')
  }
  const readDay = () =>
    Promise.all([
      readPart('day', energy.loadTodaySummary),
      readPart('prices', () => energy.loadPrices()),
      readPart('schedules', energy.loadSchedules),
      readPeriod(),
    ])
  const refresh = () => Promise.all([readFlow(), readDay()])

  const isRetrying = ref(false)
  async function retry() {
    isRetrying.value = true
    await Promise.all([...failedParts].map(([name, { load }]) => readPart(name, load)))
    isRetrying.value = false
  }

  const visibility = useDocumentVisibility()
  const polls = [useIntervalFn(readFlow, FLOW_REFRESH_MS), useIntervalFn(readDay, PAGE_REFRESH_MS)]
  watch(
    () => visibility.value === 'visible',
    (isVisible) => {
      polls.forEach(({ pause, resume }) => (isVisible ? resume() : pause()))
      if (!isVisible) return
      void readPart('configuration', energy.loadConfig)
      void refresh()
    },
    { immediate: true },
  )
  // The suggestions are for certain hours of one day, so load new ones each day.
  const now = useClock(PAGE_REFRESH_MS)
  watch(
    () => energy.config?.geminiEnabled && now.value.toDateString(),
    (day) => day && void readSuggestions(),
    { immediate: true },
  )
  watch(range, (newRange) => (newRange === 'day' ? readDay() : readPeriod()))
  onHubConnect(retry)

  return {
    range,
    /**
     * The summaries of the chosen range. Empty while the store still holds the summaries of another
     * range.
     */
    summaries: computed(() => {
      if (range.value === 'day') return energy.todaySummary ? [energy.todaySummary] : []
      return energy.summaryPeriod === range.value ? energy.periodSummaries : []
    }),
    readState: reactive({
      loaded: computed(() => failedParts.size === 0),
      loading: isRetrying,
      loadError: computed(() => [...failedParts.values()][0]?.reason ?? ''),
      reload: retry,
    }) satisfies HubReadState,
    refresh,
    readSuggestions,
  }
}
