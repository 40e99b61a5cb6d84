import { useDocumentVisibility, useIntervalFn } from '@vueuse/core'
import { computed, reactive, ref, shallowReactive, watch } from 'vue'
import { onHubConnect } from '@/core/hubEvents'
import { useClock } from '@/core/useClock'
import type { HubReadState } from '@/core/useHubRecord'
import { reasonOf } from '@/ui/useActions'
import { useEnergyStore, type Period } from '../useEnergyStore'

const FLOW_MS = 30_000
/** Events tell only of the flow: an open page has to learn of a new day, and of others' schedules. */
const DAY_MS = 5 * 60_000

export type Range = 'day' | Period
type Load = () => Promise<void>

/** Reads what the energy page shows, each thing on its own, and only while somebody can see it. */
export function useEnergyPage() {
  const energy = useEnergyStore()
  const range = ref<Range>('day')
  /** What isn't there, or isn't the newest, by its name. */
  const failed = shallowReactive(new Map<string, { reason: string; load: Load }>())

  async function read(name: string, load: Load) {
    try {
      await load()
      failed.delete(name)
    } catch (error) {
      console.error(`[Energy] Failed to load the ${name}:`, error)
      failed.set(name, { reason: reasonOf(error), load })
    }
  }

  const readFlow = () => read('power flow', energy.loadOverview)
  const readSuggestions = () => read('suggestions', energy.loadSuggestions)
  async function readPeriod() {
    const period = range.value
    if (period !== 'day') await read('period', () => energy.loadPeriodSummaries(period))
    // Nobody waits any more for a period that has been left.
    if (range.value !== period || period === 'day') failed.delete('period')
  }
  const readDay = () =>
    Promise.all([
      read('day', energy.loadTodaySummary),
      read('prices', () => energy.loadPrices()),
      read('schedules', energy.loadSchedules),
      readPeriod(),
    ])
  const refresh = () => Promise.all([readFlow(), readDay()])

  const isRetrying = ref(false)
  async function retry() {
    isRetrying.value = true
    await Promise.all([...failed].map(([name, { load }]) => read(name, load)))
    isRetrying.value = false
  }

  const visibility = useDocumentVisibility()
  const polls = [useIntervalFn(readFlow, FLOW_MS), useIntervalFn(readDay, DAY_MS)]
  watch(
    () => visibility.value === 'visible',
    (isSeen) => {
      polls.forEach(({ pause, resume }) => (isSeen ? resume() : pause()))
      if (!isSeen) return
      void read('configuration', energy.loadConfig)
      void refresh()
    },
    { immediate: true },
  )
  // They name the hours of one day.
  const now = useClock(DAY_MS)
  watch(
    () => energy.config?.geminiEnabled && now.value.toDateString(),
    (day) => day && void readSuggestions(),
    { immediate: true },
  )
  watch(range, (chosen) => (chosen === 'day' ? readDay() : readPeriod()))
  onHubConnect(retry)

  return {
    range,
    /** Summaries of the chosen range only: what another one left is no answer to this one. */
    summaries: computed(() => {
      if (range.value === 'day') return energy.todaySummary ? [energy.todaySummary] : []
      return energy.summaryPeriod === range.value ? energy.periodSummaries : []
    }),
    readState: reactive({
      loaded: computed(() => failed.size === 0),
      loading: isRetrying,
      loadError: computed(() => [...failed.values()][0]?.reason ?? ''),
      reload: retry,
    }) satisfies HubReadState,
    refresh,
    readSuggestions,
  }
}
