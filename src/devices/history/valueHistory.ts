import { apiPath, withQuery } from '@/core/apiPath'
import { apiJson } from '@/core/transport'
import type { Device, DeviceValue } from '../model/types'

/**
 * A single reading (`value`), or a summary of the interval that ends at `timestamp` (`avg`, `min`,
 * `max` or `delta`).
 */
export interface HistoryPoint {
  timestamp: string
  value?: unknown
  avg?: number | null
  min?: number | null
  max?: number | null
  delta?: number | null
  /** What set the value, such as `user` or `automation`. */
  source?: string | null
}

export interface ValueHistory {
  /** Oldest first. */
  data?: HistoryPoint[]
  loggingType?: string
  unit?: string | null
  decimalPlaces?: number | null
  range?: { min?: number | null; max?: number | null } | null
  colors?: { max?: string } | null
}

/** A logged value with the names of its device, room and area. */
export interface ChartValue {
  id: string
  valueName: string
  deviceId?: string
  deviceName?: string
  roomId?: string | null
  roomName?: string | null
  areaId?: string | null
  areaName?: string | null
  loggingType?: string
  unit?: string | null
  decimalPlaces?: number | null
  currentValue?: unknown
  statusColorMin?: string | null
  statusColorMax?: string | null
}

export const chartValueOf = (
  value: DeviceValue,
  device: Pick<Device, 'id' | 'deviceName'>,
): ChartValue => ({
  id: value.id,
  valueName: value.name || value.valueKey,
  deviceId: device.id,
  deviceName: device.deviceName,
  loggingType: value.loggingType || 'Analog',
  unit: value.unit,
  decimalPlaces: value.decimalPlaces,
})

export interface ChartPeriod {
  label: string
  value: string
}

const HOUR = 3_600_000
export const DAY = 24 * HOUR
/**
 * The time between two reloads of a history that ends "now". Without reloads, a control view that
 * stays open on a dashboard for months would show an old history.
 */
export const HISTORY_RELOAD_MS = 10 * 60_000

const periodLengths: Record<string, number> = {
  '1h': HOUR,
  '6h': 6 * HOUR,
  '24h': DAY,
  '7d': 7 * DAY,
  '30d': 30 * DAY,
}

export const chartPeriods: ChartPeriod[] = Object.keys(periodLengths).map((value) => ({
  label: value,
  value,
}))

/** Returns the length in milliseconds. An unknown period counts as a day. */
export const periodLength = (period: string): number =>
  Object.hasOwn(periodLengths, period) ? periodLengths[period]! : DAY

/**
 * Returns the start of a period that ends at `end`. It is calculated with the local clock: `7d` is
 * the same time of day a week ago, even if the clocks have been changed in between.
 */
export function periodStart(period: string, end: number): number {
  const start = new Date(end)
  const length = periodLength(period)
  if (length > DAY) start.setDate(start.getDate() - length / DAY)
  else start.setHours(start.getHours() - length / HOUR)
  return start.getTime()
}

/** Returns whether the hub stores this value's history. */
export const isLogged = ({ loggingType }: Pick<DeviceValue, 'loggingType'>): boolean =>
  !!loggingType && loggingType !== 'None'

export function loadHistory(
  valueId: string,
  start: number,
  end: number,
  signal?: AbortSignal,
): Promise<ValueHistory | null> {
  const [from, to] = [start, end].map((time) => new Date(time).toISOString())
  return apiJson(withQuery(apiPath`/values/${valueId}/history`, { start: from, end: to }), {
    signal,
  })
}

/** Returns the points with a valid timestamp, or an empty array if the response has no list. */
export function pointsOf(history: ValueHistory | null | undefined): HistoryPoint[] {
  const points = history?.data
  if (!Array.isArray(points)) return []
  return points.filter((point) => !Number.isNaN(Date.parse(point?.timestamp)))
}

/**
 * Returns a reading as a number for the y axis: 1 for "on", 0 for "off", and null for any other
 * text.
 */
export function toChartNumber(value: unknown): number | null {
  if (value === null || value === undefined || value === '') return null
  if (value === 'on') return 1
  if (value === 'off') return 0
  const height = Number(value)
  return Number.isFinite(height) ? height : null
}

/**
 * Returns the number to draw for a point. The logging type decides whether it is taken from
 * `delta`, `avg` or `value`.
 */
export function plottedNumber(point: HistoryPoint, loggingType?: string): number | null {
  if (loggingType === 'Counter') return toChartNumber(point.delta) ?? 0
  return toChartNumber(loggingType === 'Analog' ? (point.avg ?? point.value) : point.value)
}

/**
 * Returns true if the line has to be drawn in steps, because each reading is valid until the next
 * one. This applies to target values and on/off states. Measured values change gradually between
 * two readings.
 */
export const isStepped = (points: readonly HistoryPoint[], loggingType?: string): boolean =>
  loggingType === 'Setpoint' ||
  loggingType === 'Digital' ||
  points.some(({ value }) => typeof value === 'boolean' || value === 'on' || value === 'off')

/**
 * Each reading of a counter is the increase during an interval. Returns the start of this interval
 * for each reading. Usually it is the time of the previous reading. If readings are missing in
 * between, the interval is assumed to be as long as usual, but at most a day.
 */
export function intervalStarts(times: readonly number[]): number[] {
  const intervals = times.slice(1).map((time, index) => time - times[index]!)
  const usualInterval =
    intervals.toSorted((one, other) => one - other)[intervals.length >> 1] ?? DAY
  return times.map((time, index) =>
    Math.max(time - Math.min(usualInterval, DAY), times[index - 1] ?? -Infinity),
  )
}

/** Like `toFixed`, but doesn't throw if the hub sent an invalid number of decimals. */
export const safeToFixed = (value: number, decimals: number): string =>
  value.toFixed(Math.min(20, Math.max(0, Math.trunc(decimals) || 0)))

/**
 * Formats a reading without its unit. Some devices report 1 and 0 for "On" and "Off". But if the
 * value has a unit, 1 and 0 are shown as numbers, because 0 °C isn't "Off".
 */
export function formatReading(
  value: unknown,
  unit: string | null | undefined,
  decimals: (value: number) => number,
): string {
  if (value === undefined || value === null) return '—'
  if (value === true || value === 'on' || (value === 1 && !unit)) return 'On'
  if (value === false || value === 'off' || (value === 0 && !unit)) return 'Off'
  if (typeof value === 'number') return safeToFixed(value, decimals(value))
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

/** Formats a reading of a value, by default its current one. The unit isn't included. */
export function formatDeviceValue(
  { currentValue, unit, decimalPlaces, enum_options }: DeviceValue,
  reading = currentValue,
): string {
  const option = enum_options?.find(({ value }) => value === reading)
  const decimals = (value: number) => decimalPlaces ?? (Number.isInteger(value) ? 0 : 1)
  return option?.label ?? formatReading(reading, unit, decimals)
}

const MAX_REQUESTS = 4
const waitingLoads: (() => void)[] = []
let runningLoadCount = 0

/**
 * Loads the last 24 hours of a value for a sparkline. A page can have many sparklines, so only a
 * few requests run at a time. Returns an empty array after a failure.
 */
export async function loadLastDay(valueId: string, signal: AbortSignal): Promise<HistoryPoint[]> {
  if (runningLoadCount < MAX_REQUESTS) runningLoadCount++
  else await new Promise<void>((start) => waitingLoads.push(start))
  try {
    if (signal.aborted) return []
    const now = Date.now()
    return pointsOf(await loadHistory(valueId, now - DAY, now, signal))
  } catch {
    return []
  } finally {
    const next = waitingLoads.shift()
    if (next) next()
    else runningLoadCount--
  }
}
