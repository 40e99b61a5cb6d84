import type { SentDevice, SentValue } from './home'

/*
 * Simulated measurements for any moment of a year. The same moment always gives the same value. So
 * a history needn't be stored but can be calculated when it is requested, and it matches the live
 * values.
 */

const HOUR = 3_600_000
const DAY = 24 * HOUR

/** Returns a pseudo-random number from 0 to 1. The same text always gives the same number. */
export function seededRandom(text: string): number {
  let hash = 2166136261
  for (let index = 0; index < text.length; index++) {
    hash = Math.imul(hash ^ text.charCodeAt(index), 16777619)
  }
  hash = Math.imul(hash ^ (hash >>> 15), 2246822507)
  return ((hash ^ (hash >>> 13)) >>> 0) / 2 ** 32
}

/** −1 in the middle of winter, 1 in the middle of summer. */
const season = (time: number) => -Math.cos(((time / DAY + 11) / 365.25) * 2 * Math.PI)

/** Hours since midnight, local time. */
const hourOf = (time: number) => {
  const date = new Date(time)
  return date.getHours() + date.getMinutes() / 60 + date.getSeconds() / 3600
}

/** Sunrise and sunset as hours of the day. */
export function sunHours(time: number): [number, number] {
  const half = 6 + 1.9 * season(time)
  return [12.4 - half, 12.4 + half]
}

/** 0 at night, 1 at the height of a summer's noon. */
export function daylight(time: number): number {
  const [rise, set] = sunHours(time)
  const hour = hourOf(time)
  if (hour <= rise || hour >= set) return 0
  return Math.sin(((hour - rise) / (set - rise)) * Math.PI) * (0.65 + 0.35 * season(time))
}

/**
 * Returns a smooth wave through the day, from −1 to 1, with its highest point at the hour `peak`.
 */
const dailyWave = (time: number, peak: number) => Math.cos(((hourOf(time) - peak) / 12) * Math.PI)

/**
 * Returns a value between −1 and 1 that changes smoothly, and heads for a new random value every
 * `hours` hours.
 */
function smoothRandom(seed: string, time: number, hours: number): number {
  const position = time / (hours * HOUR)
  const step = Math.floor(position)
  const ease = (1 - Math.cos((position - step) * Math.PI)) / 2
  const [from, to] = [seededRandom(`${seed}/${step}`), seededRandom(`${seed}/${step + 1}`)]
  return (from + (to - from) * ease) * 2 - 1
}

const clamp = (value: number, min: number, max: number) => Math.min(max, Math.max(min, value))

export const cloudCover = (time: number) => clamp(0.5 + 0.7 * smoothRandom('clouds', time, 9), 0, 1)

/** Returns how active the household is, from 0.1 at night to 1 in the morning and evening. */
const activity = (time: number) => {
  const hour = hourOf(time)
  if (hour < 6 || hour >= 23) return 0.1
  return hour < 9 || hour >= 17 ? 1 : 0.5
}

/**
 * Simulates an appliance that runs now and then. Returns the progress of its programme from 0 to 1,
 * or null while it is off.
 */
function applianceProgress(
  seed: string,
  time: number,
  hours: number,
  probability: number,
): number | null {
  const slot = Math.floor(time / (4 * HOUR))
  const hour = hourOf(slot * 4 * HOUR)
  if (hour < 6 || hour > 20 || seededRandom(`${seed}/${slot}`) > probability) return null
  const progress = (time - slot * 4 * HOUR) / (hours * HOUR)
  return progress < 1 ? progress : null
}

type Curve = (time: number, seed: string) => number

export const outdoorTemperature = (time: number) =>
  10.5 +
  10 * season(time) +
  (2 + 2 * daylight(time)) * dailyWave(time, 15) +
  4 * smoothRandom('weather', time, 40)

const solar: Curve = (time) => 7400 * daylight(time) * (1 - 0.8 * cloudCover(time))

const washing: Curve = (time, seed) => {
  const progress = applianceProgress(seed, time, 1.9, 0.55)
  if (progress === null) return 1
  if (progress < 0.25) return 2050 + 40 * smoothRandom(seed, time, 0.05)
  if (progress > 0.9) return 640 + 120 * smoothRandom(seed, time, 0.03)
  return 240 + 130 * smoothRandom(seed, time, 0.04)
}

const household: Curve = (time, seed) =>
  280 +
  620 * activity(time) * (1.1 + smoothRandom(seed, time, 0.7)) +
  washing(time, 'washing-machine') -
  220 * season(time)

/**
 * The curves of measured values. A key such as `fridge.temperature` is the id of a single value. A
 * key such as `temperature` applies to all devices that have no curve of their own for this value.
 */
const curves: Record<string, Curve> = {
  'weather-station.temperature': outdoorTemperature,
  'weather-station.humidity': (time) =>
    68 - 14 * dailyWave(time, 15) + 14 * smoothRandom('damp', time, 20),
  'weather-station.illuminance': (time) => 82000 * daylight(time) * (1 - 0.7 * cloudCover(time)),
  'weather-station.wind_speed': (time) =>
    Math.max(0, 9 + 9 * smoothRandom('wind', time, 5) + 4 * smoothRandom('gust', time, 0.1)),
  'weather-station.rain_today': (time) =>
    Math.max(0, (seededRandom(`rain/${Math.floor(time / DAY)}`) - 0.6) * 30 * (hourOf(time) / 24)),
  'pool-water.temperature': (time) => 15 + 11 * season(time) + 0.4 * dailyWave(time, 18),
  'pool-water.ph': (time) => 7.25 + 0.15 * smoothRandom('ph', time, 60),
  // The redox value falls while the chlorine is used up. Every three hours, new chlorine raises it
  // again.
  'pool-water.orp': (time) => 760 - 125 * ((time / HOUR / 3) % 1),
  'rain-barrel.level': (time) => 60 + 25 * smoothRandom('barrel', time, 60),
  'fridge.temperature': (time) => 4.4 + 0.9 * smoothRandom('fridge', time, 0.6),
  'freezer.temperature': (time) => -18.3 + 0.8 * smoothRandom('freezer', time, 0.8),
  'hot-water.temperature': (time) => 52 + 5 * smoothRandom('boiler', time, 3),
  'electricity-meter.active_power': household,
  'electricity-meter.voltage': (time) => 231 + 3 * smoothRandom('volts', time, 1.5),
  'electricity-meter.current': (time) => household(time, 'electricity-meter.active_power') / 231,
  'solar-roof.active_power': solar,
  'washing-machine.active_power': (time) => washing(time, 'washing-machine'),
  'dryer.active_power': (time) =>
    applianceProgress('dryer', time, 1.2, 0.25) === null
      ? 0
      : 780 + 90 * smoothRandom('dryer', time, 0.2),
  'television.active_power': (time, seed) => 118 + 30 * smoothRandom(seed, time, 0.05),
  'heat-pump.active_power': (time) =>
    Math.max(60, 900 - 1100 * season(time) + 500 * smoothRandom('heat', time, 1.5)),
  'car-charger.active_power': (time) => (hourOf(time) >= 22 || hourOf(time) < 3 ? 3680 : 0),
  'water-meter.flow': (time) => Math.max(0, activity(time) * 14 * smoothRandom('tap', time, 0.15)),
  temperature: (time, seed) =>
    20.2 +
    1.6 * seededRandom(seed) +
    0.7 * dailyWave(time, 18) +
    1.4 * Math.max(0, season(time)) +
    0.4 * smoothRandom(seed, time, 5),
  humidity: (time, seed) =>
    46 + 8 * season(time) + 5 * seededRandom(seed) + 6 * smoothRandom(seed, time, 4),
  co2: (time, seed) =>
    520 +
    420 * activity(time) * (0.7 + 0.5 * smoothRandom(seed, time, 2)) +
    60 * smoothRandom(seed, time, 0.5),
  pressure: (time) => 1014 + 13 * smoothRandom('pressure', time, 50),
  illuminance: (time, seed) =>
    380 * daylight(time) + 90 * activity(time) * (1 + smoothRandom(seed, time, 1)),
  heating_output: (time, seed) =>
    clamp(30 - 35 * season(time) + 20 * smoothRandom(seed, time, 3), 0, 100),
  valve_output: (time, seed) =>
    clamp(28 - 36 * season(time) + 22 * smoothRandom(seed, time, 3), 0, 100),
  battery: (time, seed) => 96 - 60 * ((time / DAY / 400 + seededRandom(seed)) % 1),
}
curves.current_temperature = curves.temperature!

/**
 * How much a counter rises in an hour, by value id. Counters that aren't listed follow the power of
 * their device.
 */
const rates: Record<string, Curve> = {
  'water-meter.volume': (time) => 18 * activity(time) * (1 + 0.8 * smoothRandom('taps', time, 1)),
}

/** Returns the curve of a measured value, or undefined if it has none. */
export function curveOf(value: SentValue): ((time: number) => number) | undefined {
  const curve = curves[value.id] ?? curves[value.valueKey]
  return curve && value.modeSettable === false ? (time) => curve(time, value.id) : undefined
}

/** Returns a function that takes a time and returns how much the counter rises per hour then. */
export function rateOf(value: SentValue): (time: number) => number {
  const rate = rates[value.id]
  if (rate) return (time) => rate(time, value.id)
  const power = curves[`${value.deviceId}.active_power`]
  return (time) => Math.max(0, power ? power(time, `${value.deviceId}.active_power`) / 1000 : 0.1)
}

export const roundValue = (number: number, { decimalPlaces }: SentValue) =>
  Number(number.toFixed(decimalPlaces ?? 0))

/** Sets the measured values of a device to what their curves give for this time. */
export function setMeasuredValues(device: SentDevice, now: number): SentDevice {
  for (const value of device.values) {
    value.lastUpdated = new Date(now).toISOString()
    const curve = curveOf(value)
    if (curve) value.currentValue = roundValue(curve(now), value)
  }
  return device
}
