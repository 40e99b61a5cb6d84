import { ref, shallowRef } from 'vue'
import { apiJson } from '@/core/transport'
import type { WeatherReport } from './weather'

/** A report that several panels ask for at the same moment is read once. */
let reading: Promise<WeatherReport | null> | null = null

function read(): Promise<WeatherReport | null> {
  reading ??= apiJson<WeatherReport | null>('/weather').finally(() => (reading = null))
  return reading
}

/** The hub's weather report for one panel: loaded once, and again when asked. */
export function useWeather(what = 'weather') {
  const report = shallowRef<WeatherReport | null>(null)
  const loading = ref(false)
  const error = ref<string | null>(null)

  async function load(task = 'load') {
    loading.value = true
    error.value = null
    try {
      report.value = await read()
    } catch (reason) {
      console.error(`Error ${task}ing ${what}:`, reason)
      error.value = (reason as Error).message || `Failed to ${task} ${what}`
    } finally {
      loading.value = false
    }
  }

  void load()
  return { report, loading, error, refresh: () => load('refresh') }
}
