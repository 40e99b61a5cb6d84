/*
 * Holds the home's energy data in loaders, one for each kind, and offers their data and actions to
 * the pages. Nothing is requested until a caller runs one of the load functions. The power flow
 * and the prices also arrive as hub events, which go through the same parsers as the responses, so
 * both ways give the same shape. The parsers convert numbers that arrive as strings. Sources,
 * tariffs and schedules are changed through their list loaders, which hold the lists as well.
 */
import { defineStore } from 'pinia'
import { computed } from 'vue'
import { apiPath, withQuery } from '@/core/apiPath'
import { onHubEvent } from '@/core/hubEvents'
import { parseRecords, isRecord, fillDefaults } from '@/core/parseRecords'
import { sameSession } from '@/core/session'
import { apiSend, nullIfNoRecord } from '@/core/transport'
import { withNumbers } from './amounts'
import { createListLoader, createLoader } from './createLoader'
import type {
  EnergyConfig,
  EnergyPrice,
  EnergySchedule,
  EnergySource,
  EnergySummary,
  EnergyTariff,
  LiveSource,
  OptimizationSuggestion,
  PowerFlow,
  ScheduleBody,
  SourceBody,
  SourceCategory,
  TariffBracket,
} from './types'

/**
 * A single day isn't included, because today's summary has its own loader and a fixed request.
 */
export type Period = 'week' | 'month' | 'year'

/** The home's energy: power flow, summaries, prices and tariffs, sources and schedules. */
export const useEnergyStore = defineStore('energy', () => {
  // Null is the value before loading, but also what `parseConfig` returns if the hub has no
  // configuration. The data alone can't tell these apart.
  const config = createLoader<EnergyConfig | null>(null)
  const flow = createLoader<PowerFlow | null>(null)
  const today = createLoader<EnergySummary | null>(null)
  // The period and its summaries are a single value, so they change together and a page can't show
  // one period's name above another's summaries.
  const periods = createLoader({ period: '', summaries: [] as EnergySummary[] })
  const prices = createLoader<EnergyPrice[]>([])
  const sources = createListLoader<EnergySource>('/energy/sources', parseSource)
  const tariffs = createListLoader<EnergyTariff>('/energy/tariffs', parseTariff)
  const schedules = createListLoader<EnergySchedule>('/energy/schedules')
  const suggestions = createListLoader<OptimizationSuggestion>('/energy/optimization')

  // Each category is a view of the same list, so a source moves between the views when its
  // category changes.
  const sourcesIn = (category: SourceCategory) =>
    computed(() => sources.data.value.filter((source) => source.category === category))

  // Stores the hub's answer, or the sent configuration if the answer has no record. If the request
  // fails or the answer is invalid, this throws and the old configuration stays.
  async function saveConfig(newConfig: EnergyConfig): Promise<void> {
    // This has to be called before the request, so that the check afterwards notices if the
    // session has changed meanwhile. The answer then belongs to the former session and is dropped.
    const isSameSession = sameSession()
    const answer = parseConfig(nullIfNoRecord(await apiSend('PUT', '/energy/config', newConfig)))
    if (isSameSession()) config.setData(answer ?? newConfig)
  }

  // The callback remembers the period of its own request, so an answer can't be stored under a
  // period that was chosen later.
  const loadPeriodSummaries = (period: Period, date?: string) =>
    periods.load(withQuery('/energy/summary', { period, date }), (answer) => ({
      period,
      summaries: parseRecords<EnergySummary>(answer, 'date', textDefaults).map(parseSummary),
    }))

  /** Saves a tariff. Without an id, the hub creates a new one. */
  const saveTariff = (id: string | undefined, body: { brackets: TariffBracket[] }) =>
    id === undefined
      ? tariffs.create(body, 'PUT', '/energy/tariffs/')
      : tariffs.update(id, apiPath`/energy/tariffs/${id}`, body)

  // If the payload is neither a record nor null, `parseFlow` throws before `setData` is called, so
  // the previous flow stays.
  onHubEvent<unknown>('energy:update', (payload) => flow.setData(parseFlow(payload)))
  onHubEvent<unknown>('energy:price-update', (payload) => prices.setData(parsePrices(payload)))

  return {
    config: config.data,
    configLoaded: config.loaded,
    loadConfig: () => config.load('/energy/config', parseConfig),
    saveConfig,

    sources: sources.data,
    energySources: sourcesIn('SOURCE'),
    energyStorage: sourcesIn('STORAGE'),
    energyLoads: sourcesIn('LOAD'),
    loadSources: sources.load,
    createSource: (body: SourceBody) => sources.create(body),
    updateSource: (id: string, body: SourceBody) =>
      sources.update(id, apiPath`/energy/sources/${id}`, body),
    deleteSource: (id: string) => sources.remove(id, apiPath`/energy/sources/${id}`),

    powerFlow: flow.data,
    loadingOverview: flow.loading,
    loadOverview: () => flow.load('/energy/overview', parseFlow),

    todaySummary: today.data,
    loadTodaySummary: () => today.load('/energy/summary?period=day', parseToday),
    periodSummaries: computed(() => periods.data.value.summaries),
    /**
     * The period that `periodSummaries` covers. After the user has chosen another period, this
     * changes only when the new summaries are loaded.
     */
    summaryPeriod: computed(() => periods.data.value.period),
    loading: periods.loading,
    loadPeriodSummaries,

    prices: prices.data,
    loadPrices: (date?: string) => prices.load(withQuery('/energy/prices', { date }), parsePrices),

    tariffs: tariffs.data,
    loadTariffs: tariffs.load,
    saveTariff,
    deleteTariff: (id: string) => tariffs.remove(id, apiPath`/energy/tariffs/${id}`),

    schedules: schedules.data,
    loadSchedules: schedules.load,
    createSchedule: (body: ScheduleBody) => schedules.create(body),
    updateSchedule: (id: string, body: ScheduleBody) =>
      schedules.update(id, apiPath`/energy/schedules/${id}`, body),
    deleteSchedule: (id: string) => schedules.remove(id, apiPath`/energy/schedules/${id}`),

    suggestions: suggestions.data,
    loadingSuggestions: suggestions.loading,
    loadSuggestions: suggestions.load,
  }
})

/**
 * Returns the record, or null if the hub has none yet. Throws for any other response, so that an
 * invalid response isn't treated as an empty record.
 */
function recordOrNull<T extends object>(answer: unknown): T | null {
  // Only the outer shape is checked, and the type is a mere cast. Callers must still expect
  // missing fields, as `parseFlow` does for `sources`.
  if (answer === null || isRecord(answer)) return answer as T | null
  throw new TypeError('Unexpected response from the hub')
}

/**
 * Converts the totals and the numbers of each source. For example, a `solarPowerW` of '2300.5'
 * becomes 2300.5, and a missing source list becomes an empty one.
 */
function parseFlow(answer: unknown): PowerFlow | null {
  const flow = recordOrNull<PowerFlow>(answer)
  if (!flow) return null
  // `sources` must come after the spread, otherwise the unconverted list would overwrite it.
  return {
    ...withNumbers(flow, ['solarPowerW', 'gridPowerW', 'batteryPowerW', 'homePowerW']),
    sources: parseRecords<LiveSource>(flow.sources ?? [], 'id').map((source) =>
      withNumbers(source, ['currentPowerW', 'todayEnergyKwh', 'capacityKwh']),
    ),
  }
}

function parseConfig(answer: unknown): EnergyConfig | null {
  const config = recordOrNull<EnergyConfig>(answer)
  return config && withNumbers(config, ['locationLatitude', 'locationLongitude'])
}

const textDefaults = { date: '', currency: '' }

/**
 * An empty record becomes one with an empty date and currency, while null stays null.
 */
function parseToday(answer: unknown): EnergySummary | null {
  const summary = recordOrNull<EnergySummary>(answer)
  // On the first day, the summary can lack fields, because nothing was measured yet.
  return summary && parseSummary(fillDefaults(summary, textDefaults))
}

/**
 * Only the fields listed here are converted, so a new amount in `EnergySummary` has to be added.
 */
function parseSummary(summary: EnergySummary): EnergySummary {
  return withNumbers(summary, [
    'solarGeneratedKwh',
    'gridImportedKwh',
    'batteryDischargedKwh',
    'selfConsumptionPct',
    'costEstimate',
  ])
}

const parsePrices = (answer: unknown) =>
  parseRecords<EnergyPrice>(answer, 'timestamp', { currency: '' }).map((price) =>
    withNumbers(price, ['pricePerKwh']),
  )

const parseSource = (source: EnergySource) => withNumbers(source, ['capacityKwh'])

function parseTariff(tariff: EnergyTariff): EnergyTariff {
  // Without a list there is nothing to convert, and calling `filter` would throw.
  if (!Array.isArray(tariff.brackets)) return tariff
  // Drops entries such as null, so that the conversion gets only records.
  const brackets = tariff.brackets.filter(isRecord) as unknown as TariffBracket[]
  return { ...tariff, brackets: brackets.map((bracket) => withNumbers(bracket, ['pricePerKwh'])) }
}
