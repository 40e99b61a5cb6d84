/*
 * Turns a table of holiday rules per country into dated calendar entries for one year.
 * `holidaysOf` takes each rule of a country through `dayOf`, which yields a `YYYY-MM-DD` string,
 * and then sorts the results. Rules relative to Easter go through `easter` first. The date
 * arithmetic uses UTC, so the hub's time zone can't shift a day.
 */
import type { Holiday } from '@/organiser/calendar/types'

/**
 * The day of a holiday: a date such as `12-25`, a number of days after Easter, or a weekday of a
 * month. For example, `[11, 4, 4]` is the fourth Thursday of November, and `[5, 1, -1]` the last
 * Monday of May.
 */
type HolidayRule = string | number | [month: number, weekday: number, which: number]

/**
 * A number counts from Easter Sunday: -2 is Good Friday and 50 is Whit Monday. Months count from
 * 1, and weekdays from 0 for Sunday. The days needn't be in date order, because `holidaysOf` sorts
 * them.
 */
const countries: Record<string, { name: string; days: [title: string, when: HolidayRule][] }> = {
  SI: {
    name: 'Slovenia',
    days: [
      ['New Year’s Day', '01-01'],
      ['New Year’s Day', '01-02'],
      ['Prešeren Day', '02-08'],
      ['Easter Monday', 1],
      ['Day of Uprising Against Occupation', '04-27'],
      ['May Day', '05-01'],
      ['May Day', '05-02'],
      ['Statehood Day', '06-25'],
      ['Assumption Day', '08-15'],
      ['Reformation Day', '10-31'],
      ['Remembrance Day', '11-01'],
      ['Christmas Day', '12-25'],
      ['Independence and Unity Day', '12-26'],
    ],
  },
  US: {
    name: 'United States',
    days: [
      ['New Year’s Day', '01-01'],
      ['Martin Luther King Jr. Day', [1, 1, 3]],
      ['Washington’s Birthday', [2, 1, 3]],
      ['Memorial Day', [5, 1, -1]],
      ['Juneteenth', '06-19'],
      ['Independence Day', '07-04'],
      ['Labor Day', [9, 1, 1]],
      ['Columbus Day', [10, 1, 2]],
      ['Veterans Day', '11-11'],
      ['Thanksgiving', [11, 4, 4]],
      ['Christmas Day', '12-25'],
    ],
  },
  DE: {
    name: 'Germany',
    days: [
      ['New Year’s Day', '01-01'],
      ['Good Friday', -2],
      ['Easter Monday', 1],
      ['Labour Day', '05-01'],
      ['Ascension Day', 39],
      ['Whit Monday', 50],
      ['German Unity Day', '10-03'],
      ['Christmas Day', '12-25'],
      ['Second Day of Christmas', '12-26'],
    ],
  },
  GB: {
    name: 'United Kingdom',
    days: [
      ['New Year’s Day', '01-01'],
      ['Good Friday', -2],
      ['Easter Monday', 1],
      ['Early May Bank Holiday', [5, 1, 1]],
      ['Spring Bank Holiday', [5, 1, -1]],
      ['Summer Bank Holiday', [8, 1, -1]],
      ['Christmas Day', '12-25'],
      ['Boxing Day', '12-26'],
    ],
  },
  FR: {
    name: 'France',
    days: [
      ['New Year’s Day', '01-01'],
      ['Easter Monday', 1],
      ['Labour Day', '05-01'],
      ['Victory Day', '05-08'],
      ['Ascension Day', 39],
      ['Whit Monday', 50],
      ['Bastille Day', '07-14'],
      ['Assumption Day', '08-15'],
      ['All Saints’ Day', '11-01'],
      ['Armistice Day', '11-11'],
      ['Christmas Day', '12-25'],
    ],
  },
}

export const holidayCountries = Object.entries(countries).map(([countryCode, { name }]) => ({
  countryCode,
  name,
}))

/** Returns null for a country that isn't in the list. */
export function holidaysOf(countryCode: string, year: number): Holiday[] | null {
  const days = countries[countryCode]?.days.map(([title, when]) => {
    const startAt = dayOf(when, year)
    return { id: `${countryCode}-${startAt}`, title, startAt, color: '#E53E3E', countryCode }
  })
  // Holidays that depend on Easter can overtake fixed ones: in France in 2016, Ascension Day falls
  // on 5 May, before Victory Day on 8 May. ISO dates sort correctly as text. `map` has made a new
  // array, so sorting leaves the table as it is.
  return days?.sort((one, other) => one.startAt.localeCompare(other.startAt)) ?? null
}

function dayOf(when: HolidayRule, year: number): string {
  if (typeof when === 'string') return `${year}-${when}`
  const date = typeof when === 'number' ? easter(year) : new Date(0)
  if (typeof when === 'number') date.setUTCDate(date.getUTCDate() + when)
  else {
    const [month, weekday, which] = when
    // A negative `which` counts back from the first day of the following month. For `[5, 1, -1]`
    // in 2025 that is Sunday, 1 June, so `daysAhead` is 1 and the day becomes 1 + 1 - 7 = -5,
    // which `setUTCDate` rolls back to 26 May. For `[11, 4, 4]` the start is Saturday, 1 November,
    // and 1 + 5 + 21 gives 27 November.
    date.setUTCFullYear(year, which < 0 ? month : month - 1, 1)
    const daysAhead = (weekday - date.getUTCDay() + 7) % 7
    date.setUTCDate(1 + daysAhead + (which < 0 ? which : which - 1) * 7)
  }
  return date.toISOString().slice(0, 10)
}

/** Returns the date of Easter Sunday, by the Gregorian computus. */
function easter(year: number): Date {
  const golden = year % 19
  const century = Math.floor(year / 100)
  const epact =
    (century - Math.floor(century / 4) - Math.floor((8 * century + 13) / 25) + 19 * golden + 15) %
    30
  const moon =
    epact -
    Math.floor(epact / 28) * (1 - Math.floor(29 / (epact + 1)) * Math.floor((21 - golden) / 11))
  const weekday = (year + Math.floor(year / 4) + moon + 2 - century + Math.floor(century / 4)) % 7
  // For 2025, `moon` is 23 and `weekday` is 0, so this asks for 51 March, which `Date.UTC` turns
  // into 20 April.
  return new Date(Date.UTC(year, 2, 28 + moon - weekday))
}
