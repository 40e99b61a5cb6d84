/*
 * Turns typed text into a list of cities. Each change of the text restarts a timer of half a
 * second, and its end calls the same `run` that callers can use directly. Only the latest search
 * may write its result, so slow answers to older texts are ignored.
 */
import { useTimeoutFn } from '@vueuse/core'
import { reactive, watch } from 'vue'
import { withQuery } from '@/core/apiPath'
import { latestWins } from '@/core/async'
import { parseRecords } from '@/core/parseRecords'
import { apiJson } from '@/core/transport'

export interface City {
  name: string
  state?: string
  /** ISO code. */
  country: string
  lat: number
  lon: number
}

const PAUSE_MS = 500
const MIN_LENGTH = 2

/**
 * Searches for cities by name. The search starts when the user pauses typing, or at once with
 * `run`.
 */
export function useCitySearch() {
  const latest = latestWins()
  const search = reactive({
    text: '',
    cities: [] as City[],
    busy: false,
    error: '',
    /** True if the last search has found no city. */
    isEmpty: false,
    async run() {
      // A direct call cancels the waiting search, which would otherwise send the same query again.
      timer.stop()
      const query = search.text.trim()
      if (query.length < MIN_LENGTH) return
      const isLatest = latest()
      Object.assign(search, { busy: true, error: '', isEmpty: false })
      try {
        const answer = await apiJson<{ cities?: unknown } | null>(
          withQuery('/weather/search-cities', { query }),
        )
        if (!isLatest()) return
        search.cities = parseRecords<City>(answer?.cities ?? [], 'name')
        search.isEmpty = search.cities.length === 0
      } catch (error) {
        // An outdated search also leaves `busy` alone, because that now belongs to the newer one.
        if (!isLatest()) return
        search.cities = []
        search.error = (error as Error).message || 'Failed to search'
      }
      search.busy = false
    },
    clear() {
      // A search under way must not fill the list again. Emptying the text may start the timer,
      // but `run` then stops at the minimum length.
      latest.drop()
      Object.assign(search, { text: '', cities: [], busy: false, error: '', isEmpty: false })
    },
  })
  const timer = useTimeoutFn(search.run, PAUSE_MS, { immediate: false })
  watch(
    () => search.text,
    () => {
      search.isEmpty = false
      timer.start()
    },
  )
  return search
}

const countries: Record<string, string> = {
  AT: 'Austria',
  AU: 'Australia',
  BE: 'Belgium',
  CA: 'Canada',
  DE: 'Germany',
  ES: 'Spain',
  FR: 'France',
  GB: 'United Kingdom',
  IT: 'Italy',
  JP: 'Japan',
  NL: 'Netherlands',
  SE: 'Sweden',
  US: 'United States',
}

/**
 * A code that isn't in the table is shown as it is, so `PL` stays `PL`.
 */
export const countryName = (code: string) => countries[code] ?? code
