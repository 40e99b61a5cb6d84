import { ref, shallowRef } from 'vue'
import { singleFlight } from '@/core/async'
import { onHubConnect } from '@/core/hubEvents'
import { refreshEvery } from '@/core/refreshEvery'
import { apiJson } from '@/core/transport'
import { weatherReport, type WeatherReport } from './weather'

const QUARTER_HOUR = 15 * 60_000

/** Components that load at the same time share one request. */
const readReport = singleFlight(async () => weatherReport(await apiJson('/weather')))

/** Loads the hub's weather report. `what` is the word for the report in error messages. */
export function useWeather(what = 'weather') {
  const report = shallowRef<WeatherReport | null>(null)
  const loading = ref(false)
  const error = ref<string | null>(null)
  /** True once a request has succeeded or failed. */
  const hasResponse = ref(false)

  /** With `isQuiet`, an error stays visible until there is a report, so that nothing jumps. */
  async function load(task = 'load', isQuiet = false) {
    if (!isQuiet) {
      loading.value = true
      error.value = null
    }
    try {
      report.value = await readReport()
      error.value = null
    } catch (reason) {
      console.error(`Error ${task}ing ${what}:`, reason)
      error.value = (reason as Error).message || `Failed to ${task} ${what}`
    } finally {
      loading.value = false
      hasResponse.value = true
    }
  }
  const refresh = () => load('refresh')
  const refreshQuietly = () => load('refresh', true)

  void load()
  // Refresh the report regularly, because a page on a wall panel stays open for months.
  refreshEvery(refreshQuietly, QUARTER_HOUR)
  onHubConnect(() => {
    if (error.value) void refreshQuietly()
  })

  return { report, loading, error, hasResponse, refresh }
}
