import { format, isSameDay, isToday, isTomorrow } from 'date-fns'
import { parseRecords, isRecord, fillDefaults } from '@/core/parseRecords'

export interface CurrentConditions {
  temperature: number
  feelsLike: number
  humidity: number
  windSpeed: number
  description: string
  icon: string
}

interface ForecastEntry {
  /** Unix time in seconds. */
  dt: number
  icon: string
  description: string
  /** Probability of precipitation, 0 to 1. */
  pop: number
  windSpeed: number
}

export interface HourEntry extends ForecastEntry {
  temp: number
}

export interface DayEntry extends ForecastEntry {
  humidity: number
  tempMax: number
  tempMin: number
}

export interface WeatherAlert {
  event: string
  start: number
  end: number
  description: string
}

export interface WeatherReport {
  current?: CurrentConditions
  hourly: HourEntry[]
  daily: DayEntry[]
  alerts: WeatherAlert[]
}

const textDefaults = { icon: '', description: '' }
const entryDefaults = { ...textDefaults, dt: 0, pop: 0 }

/**
 * Reads the hub's response. Returns null if the hub has no report. Missing numbers are shown as a
 * dash.
 */
export function weatherReport(answer: unknown): WeatherReport | null {
  if (!isRecord(answer)) return null
  const { current, hourly, daily, alerts } = answer
  return {
    current: isRecord(current) ? (fillDefaults(current, textDefaults) as never) : undefined,
    hourly: parseRecords<HourEntry>(hourly ?? [], 'dt', entryDefaults),
    daily: parseRecords<DayEntry>(daily ?? [], 'dt', entryDefaults),
    alerts: parseRecords<WeatherAlert>(alerts ?? [], null, {
      event: '',
      description: '',
      start: Number.NaN,
      end: Number.NaN,
    }),
  }
}

const timeOf = (seconds: number) => new Date(seconds * 1000)

/** Rounds to a whole number. If the number is missing, returns a dash. `+ 0` turns -0 into 0. */
export const formatWhole = (value: number | undefined) =>
  Number.isFinite(value) ? String(Math.round(value!) + 0) : '–'
export const formatPercent = (share: number) => formatWhole(share * 100)

/** Returns the class that tints a card's background like the sky. */
export function skyTint(icon = ''): string {
  if (icon.endsWith('n')) return 'from-violet-soft'
  return /^0[12]/.test(icon) ? 'from-glow-soft' : 'from-cool-soft'
}

export function hourLabel(seconds: number, now = new Date()): string {
  const time = timeOf(seconds)
  return format(time, isSameDay(time, now) ? 'HH:mm' : 'EEE HH:mm')
}

export function dayLabel(seconds: number): string {
  const time = timeOf(seconds)
  if (isToday(time)) return 'Today'
  return isTomorrow(time) ? 'Tomorrow' : format(time, 'EEEE')
}

/** Returns the text for an alert's start and end. A time that the hub hasn't sent is left out. */
export const alertTimes = ({ start, end }: WeatherAlert) =>
  [start, end]
    .filter(Number.isFinite)
    .map((seconds) => format(timeOf(seconds), 'MMM d, HH:mm'))
    .join(' - ')

const ALERT_LENGTH = 150

export const shortenText = (text: string) =>
  text.length > ALERT_LENGTH ? `${text.slice(0, ALERT_LENGTH)}...` : text
