import { useDocumentVisibility, useIntervalFn } from '@vueuse/core'
import { computed, reactive, ref, shallowReactive, watch } from 'vue'
import { onHubConnect } from '@/core/hubEvents'
import type { SettingsReadState } from '@/settings/frame/useSettingsRecord'
import { reasonOf } from '@/ui/useActions'
import { useEnergyStore, type Period } from '../useEnergyStore'

const FLOW_MS = 30_000
/** Events tell only of the flow: a page that stays open overnight has to learn of the new day. */
const DAY_MS = 5 * 60_000

export type Range = 'day' | Period

/** Reads what the energy page shows, each thing on its own, and only while somebody can see it. */
export function useEnergyPage() {
  const energy = useEnergyStore()
  const range = ref<Range>('day')
  const failures = shallowReactive(new Map<string, string>())

  async function attempt(name: string, load: () => Promise<void>) {
    try {
      await load()
      failures.delete(name)
    } catch (error) {
      console.error(`[Energy] Failed to load the ${name}:`, error)
      failures.set(name, reasonOf(error))
    }
  }

  const readFlow = () => attempt('power flow', energy.loadOverview)
  async function readPeriod() {
    failures.delete('period')
    const period = range.value
    if (period !== 'day') await attempt('period', () => energy.loadPeriodSummaries(period))
  }
  const readDay = () =>
    Promise.all([
      attempt('day', energy.loadTodaySummary),
      attempt('prices', () => energy.loadPrices()),
      readPeriod(),
    ])
  const refresh = () => Promise.all([readFlow(), readDay()])
  const readSuggestions = () => attempt('suggestions', energy.loadSuggestions)
  const isReading = ref(false)
  async function readAll() {
    isReading.value = true
    await Promise.all([
      attempt('configuration', energy.loadConfig),
      refresh(),
      attempt('schedules', energy.loadSchedules),
    ])
    isReading.value = false
  }

  const visibility = useDocumentVisibility()
  const polls = [useIntervalFn(readFlow, FLOW_MS), useIntervalFn(readDay, DAY_MS)]
  watch(
    () => visibility.value === 'visible',
    (isSeen) => {
      polls.forEach(({ pause, resume }) => (isSeen ? resume() : pause()))
      if (isSeen) void readAll()
    },
    { immediate: true },
  )
  watch(
    () => energy.config?.geminiEnabled,
    (isOn) => isOn && void readSuggestions(),
    { immediate: true },
  )
  watch(range, (chosen) => (chosen === 'day' ? readDay() : readPeriod()))
  onHubConnect(() => {
    if (failures.size > 0) void readAll()
  })

  return {
    range,
    /** Of the chosen range only: what another one left is no answer to this one. */
    summaries: computed(() => {
      if (range.value === 'day') return energy.todaySummary ? [energy.todaySummary] : []
      return energy.summaryPeriod === range.value ? energy.periodSummaries : []
    }),
    /** Whether something of the page isn't there, or isn't the newest. */
    read: reactive({
      loaded: computed(() => failures.size === 0),
      loading: isReading,
      loadError: computed(() => [...failures.values()][0] ?? ''),
      reload: readAll,
    }) satisfies SettingsReadState,
    refresh,
    readSuggestions,
  }
}
