/*
 * Serves a simulated weather report, its settings and a city search. Each report is computed from
 * the clock on request and not stored: the current values, 24 hours and seven days all come from
 * the same functions of time. Of the settings, only the units affect the report, which is built in
 * metric units and converted at the end. The settings live in memory and start from the defaults
 * with each call of `weather`.
 */
import type { DayEntry, HourEntry, WeatherAlert, WeatherReport } from '@/dashboards/weather/weather'
import type { WeatherSettings } from '@/settings/system/weather/useWeatherSettings'
import { citiesLike } from './administration/cities'
import { seededRandom, cloudCover, daylight, outdoorTemperature } from './home/curves'
import { allow, bodyOf, HubError, numberIn, textOf } from './http'
import type { Hub } from './hub'

const HOUR = 3_600_000

/**
 * Simulates the weather. The forecast follows the same curves as the sensors of the home, so that
 * both agree.
 */
export function weather({ api }: Hub) {
  let settings: WeatherSettings = {
    city: 'Ljubljana',
    country: 'SI',
    lat: 46.0511,
    lon: 14.5051,
    units: 'metric',
  }

  api.get('/weather', (call) => {
    const report = reportAt(Date.now())
    return call.json(settings.units === 'imperial' ? toImperial(report) : report)
  })
  api.get('/weather/settings', (call) => call.json(settings))
  api.post('/weather/settings', async (call) => {
    allow(call, 'installer')
    const body = await bodyOf(call)
    const { units } = body
    if (units !== 'metric' && units !== 'imperial') throw new HubError(400, 'Unknown units')
    // The new object replaces the old one only after all its fields have been read. If one of
    // these calls throws, the previous settings stay as they were.
    settings = {
      city: textOf(body, 'city'),
      country: textOf(body, 'country'),
      lat: numberIn(body, 'lat', -90, 90),
      lon: numberIn(body, 'lon', -180, 180),
      units,
    }
    return call.json(settings)
  })
  api.get('/weather/search-cities', (call) => {
    const query = call.req.query('query') ?? ''
    if (query.length < 2) throw new HubError(400, 'query must have at least 2 characters')
    return call.json({ cities: citiesLike(query) })
  })
}

/** Converts temperatures to Fahrenheit. Wind speeds stay in metres per second. */
function toImperial(report: WeatherReport): WeatherReport {
  // The replacer sees each nested property by name, so hourly and daily entries are converted too.
  // A numeric field whose name begins with `temp` counts as a temperature, which matters when
  // adding fields. For example, 10 becomes 50.
  const converted = JSON.stringify(report, (name, value: unknown) => {
    if (typeof value !== 'number') return value
    return /^temp|^feelsLike$/.test(name) ? value * 1.8 + 32 : value
  })
  return JSON.parse(converted) as WeatherReport
}

function reportAt(now: number): WeatherReport & { timezone: string } {
  const sky = skyAt(now)
  const temperature = outdoorTemperature(now)
  const thisHour = Math.floor(now / HOUR) * HOUR
  const daily = Array.from({ length: 7 }, (_, day) => dayAt(now, day))
  return {
    current: {
      temperature,
      feelsLike: temperature - sky.windSpeed * 0.4,
      humidity: Math.round(60 + 30 * cloudCover(now)),
      windSpeed: sky.windSpeed,
      description: sky.description,
      icon: sky.icon,
    },
    hourly: Array.from({ length: 24 }, (_, hour): HourEntry => {
      // The list begins with the next full hour. At 14:20 UTC, the first entry is for 15:00 and
      // the last for 14:00 on the following day. `dt` is in seconds, unlike the times used for
      // calculating.
      const time = thisHour + (hour + 1) * HOUR
      return { dt: time / 1000, temp: outdoorTemperature(time), ...skyAt(time) }
    }),
    daily,
    alerts: alertsFor(daily),
    timezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
  }
}

function dayAt(now: number, day: number): DayEntry {
  const noon = new Date(now).setHours(12, 0, 0, 0) + day * 24 * HOUR
  // Samples every second hour from 12 hours before noon to 10 hours after it, usually midnight to
  // 22:00. The day's extremes are those of these 12 samples.
  const hours = Array.from({ length: 12 }, (_, step) =>
    outdoorTemperature(noon + (step * 2 - 12) * HOUR),
  )
  return {
    dt: noon / 1000,
    ...skyAt(noon),
    humidity: Math.round(60 + 30 * cloudCover(noon)),
    tempMax: Math.max(...hours),
    tempMin: Math.min(...hours),
  }
}

/** Returns a warning if one of the next three days is very cold or hot. */
function alertsFor(days: DayEntry[]): WeatherAlert[] {
  // The hours count from `dt`, which is noon: -12 to -3 means midnight to 9:00, and 0 to 7 means
  // noon to 19:00.
  const warn = (dt: number, event: string, hours: [number, number], description: string) => [
    { event, start: dt + hours[0] * 3600, end: dt + hours[1] * 3600, description },
  ]
  // The earliest matching day ends the search, so there is at most one warning. On a single day,
  // frost goes before heat.
  for (const { dt, tempMin, tempMax } of days.slice(0, 3)) {
    if (tempMin < -4) {
      const text =
        'Paths, steps and bridges can be icy. Cover what stands outside and is not hardy.'
      return warn(dt, 'Severe frost', [-12, -3], text)
    }
    if (tempMax > 31) {
      const text = 'Close the shutters before noon, drink enough, and look after older neighbours.'
      return warn(dt, 'Heat', [0, 7], text)
    }
  }
  return []
}

function skyAt(time: number) {
  const cover = cloudCover(time)
  const isCold = outdoorTemperature(time) < 1
  const part = daylight(time) > 0 ? 'd' : 'n'
  // The seed is the number of the three-hour block, so the wind stays the same within a block and
  // when a report is requested again.
  const windSpeed = 1 + 5 * seededRandom(`wind/${Math.floor(time / (3 * HOUR))}`)
  // Rises from 0 at a cover of 0.6. A cover of 0.8 gives 0.4, and full cover gives 0.8.
  const pop = Math.max(0, (cover - 0.6) * 2)
  const sky = (icon: string, description: string) => ({
    icon: icon + part,
    description,
    pop,
    windSpeed,
  })
  // The limits are tested from the highest down, so each later line can rely on the cover being at
  // or below the earlier limits.
  if (cover > 0.85) return isCold ? sky('13', 'light snow') : sky('10', 'light rain')
  if (cover > 0.6) return sky('04', 'overcast clouds')
  if (cover > 0.3) return sky('02', 'few clouds')
  return sky('01', 'clear sky')
}
