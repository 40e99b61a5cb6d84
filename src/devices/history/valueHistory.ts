import { apiPath, withQuery } from '@/core/apiPath'
import { apiJson } from '@/core/transport'
import type { Device, DeviceValue } from '../model/types'

/** A sample, or what the hub made of an interval that ends at its time. */
export interface HistoryPoint {
  timestamp: string
  value?: unknown
  avg?: number | null
  min?: number | null
  max?: number | null
  delta?: number | null
  /** Who set it. */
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

/** A logged value with whatever names its place in the home. */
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
/** Controls can stand on a dashboard for months: what ends "now" is read again this often. */
export const STAYS_RECENT_MS = 10 * 60_000

const lengths: Record<string, number> = {
  '1h': HOUR,
  '6h': 6 * HOUR,
  '24h': DAY,
  '7d': 7 * DAY,
  '30d': 30 * DAY,
}

export const chartPeriods: ChartPeriod[] = Object.keys(lengths).map((value) => ({
  label: value,
  value,
}))

/** In milliseconds; a day for a period that isn't known. */
export const periodLength = (period: string): number =>
  Object.hasOwn(lengths, period) ? lengths[period]! : DAY

/** When a period began that ends now, by the clock on the wall: also where that was changed since. */
export function periodStart(period: string, end: number): number {
  const start = new Date(end)
  const length = periodLength(period)
  if (length > DAY) start.setDate(start.getDate() - length / DAY)
  else start.setHours(start.getHours() - length / HOUR)
  return start.getTime()
}

/** Whether the hub keeps this value's history. */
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

/** The points that stand at a time, whatever the hub answered. */
export function pointsOf(history: ValueHistory | null | undefined): HistoryPoint[] {
  const points = history?.data
  if (!Array.isArray(points)) return []
  return points.filter((point) => !Number.isNaN(Date.parse(point?.timestamp)))
}

/** A reading as a height: what is on stands at 1. Texts have none. */
export function heightOf(value: unknown): number | null {
  if (value === null || value === undefined || value === '') return null
  if (value === 'on') return 1
  if (value === 'off') return 0
  const height = Number(value)
  return Number.isFinite(height) ? height : null
}

/** What is drawn of a point, by the way in which its value is logged. */
export function plotted(point: HistoryPoint, loggingType?: string): number | null {
  if (loggingType === 'Counter') return heightOf(point.delta) ?? 0
  return heightOf(loggingType === 'Analog' ? (point.avg ?? point.value) : point.value)
}

/** States hold until the next one; what is measured moves from reading to reading. */
export const areStates = (points: readonly HistoryPoint[], loggingType?: string): boolean =>
  loggingType === 'Setpoint' ||
  loggingType === 'Digital' ||
  points.some(({ value }) => typeof value === 'boolean' || value === 'on' || value === 'off')

/**
 * Since when each increase was counted: since the one before. After a pause it took no longer than
 * the others did, and a day at most.
 */
export function countedSince(times: readonly number[]): number[] {
  const lengths = times.slice(1).map((time, place) => time - times[place]!)
  const usual = lengths.toSorted((one, other) => one - other)[lengths.length >> 1] ?? DAY
  return times.map((time, place) =>
    Math.max(time - Math.min(usual, DAY), times[place - 1] ?? -Infinity),
  )
}

/** A number with so many decimals, whatever the hub thinks a number of decimals is. */
export const fixed = (value: number, decimals: number): string =>
  value.toFixed(Math.min(20, Math.max(0, Math.trunc(decimals) || 0)))

/**
 * A reading in words. Some devices report 1 and 0 for on and off; what has a unit is a number all
 * the same: nobody has "Off" degrees.
 */
export function readingText(
  value: unknown,
  unit: string | null | undefined,
  decimals: (value: number) => number,
): string {
  if (value === undefined || value === null) return '—'
  if (value === true || value === 'on' || (value === 1 && !unit)) return 'On'
  if (value === false || value === 'off' || (value === 0 && !unit)) return 'Off'
  if (typeof value === 'number') return fixed(value, decimals(value))
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

/** What a value reads, without its unit: now, or as it was told. */
export function readingOf(
  { currentValue, unit, decimalPlaces, enum_options }: DeviceValue,
  reading = currentValue,
): string {
  const option = enum_options?.find(({ value }) => value === reading)
  const decimals = (value: number) => decimalPlaces ?? (Number.isInteger(value) ? 0 : 1)
  return option?.label ?? readingText(reading, unit, decimals)
}

const AT_ONCE = 4
const waiting: (() => void)[] = []
let running = 0

/**
 * The points of the last 24 hours, for a small picture. Pages hold many of those, so the requests
 * of all of them go out a few at a time. A failure is a value without a picture.
 */
export async function loadLastDay(valueId: string, signal: AbortSignal): Promise<HistoryPoint[]> {
  if (running < AT_ONCE) running++
  else await new Promise<void>((start) => waiting.push(start))
  try {
    if (signal.aborted) return []
    const now = Date.now()
    return pointsOf(await loadHistory(valueId, now - DAY, now, signal))
  } catch {
    return []
  } finally {
    const next = waiting.shift()
    if (next) next()
    else running--
  }
}
