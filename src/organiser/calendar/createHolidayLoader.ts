/*
 * Holds the holidays, the list of countries and two settings, and fills the lists from the hub.
 * `loadHolidays` requests two years in parallel through `fetchHolidays`, and each answer replaces
 * only the entries of its own country and year. The end of the session resets all this state, and
 * an answer that arrives after that is dropped.
 */
import { ref, shallowRef } from 'vue'
import { apiPath } from '@/core/apiPath'
import { parseRecords } from '@/core/parseRecords'
import { onSessionEnd, sameSession } from '@/core/session'
import { apiJson } from '@/core/transport'
import { DEFAULT_COLOR } from './colors'
import { isValidDate } from './days'
import type { Holiday, HolidayCountry } from './types'

/**
 * Loads public holidays by country and year. Errors are only logged, because the calendar is usable
 * without them.
 */
export function createHolidayLoader() {
  // A shallow ref notices only a new array, so the list must be replaced and not changed in place.
  const holidays = shallowRef<Holiday[]>([])
  const availableCountries = shallowRef<HolidayCountry[]>([])
  const showHolidays = ref(true)
  const holidayCountry = ref('SI')

  async function fetchHolidays(country: string, year: number): Promise<void> {
    const isSame = sameSession()
    const code = country.toUpperCase()
    try {
      const answer = parseRecords<Holiday>(
        await apiJson(apiPath`/holidays/${code}/${year}`),
        'id',
        {
          title: '',
          startAt: '',
          color: DEFAULT_COLOR,
          countryCode: code,
        },
      ).filter(({ startAt }) => isValidDate(startAt))
      if (!isSame()) return
      // Reads the list after the request, because the other year may have been added meanwhile.
      // For SI and 2025, only SI entries whose start begins with 2025 are replaced, so loading
      // again creates no duplicates.
      const otherHolidays = holidays.value.filter(
        ({ countryCode, startAt }) => countryCode !== code || !startAt.startsWith(String(year)),
      )
      holidays.value = [...otherHolidays, ...answer]
    } catch (reason) {
      console.error('[CalendarStore] fetchHolidays error:', reason)
    }
  }

  /** Loads the holidays of this year and the next one. */
  async function loadHolidays(): Promise<void> {
    const year = new Date().getFullYear()
    // `fetchHolidays` catches its own errors, so one failed year doesn't affect the other.
    await Promise.all([year, year + 1].map((each) => fetchHolidays(holidayCountry.value, each)))
  }

  async function fetchAvailableCountries(): Promise<void> {
    // The list is loaded once per session. After an error or an empty answer, the next call tries
    // again.
    if (availableCountries.value.length > 0) return
    const isSame = sameSession()
    try {
      const answer = parseRecords<HolidayCountry>(
        await apiJson('/holidays/countries'),
        'countryCode',
      )
      if (isSame()) availableCountries.value = answer
    } catch (reason) {
      console.error('[CalendarStore] fetchAvailableCountries error:', reason)
    }
  }

  onSessionEnd(() => {
    holidays.value = []
    availableCountries.value = []
    showHolidays.value = true
    holidayCountry.value = 'SI'
  })

  return {
    holidays,
    availableCountries,
    showHolidays,
    holidayCountry,
    fetchHolidays,
    loadHolidays,
    fetchAvailableCountries,
  }
}
