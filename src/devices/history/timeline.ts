import type { DeviceValue } from '../model/types'
import { parseRgb, type Channels } from '../widgets/colors'
import { lampColor } from '../widgets/light/lampColor'
import { clamp } from '../widgets/numbers'
import { isOn } from '../widgets/widget'
import { formatReading, type HistoryPoint } from './valueHistory'

/** A time span in which a value didn't change. */
export interface ActivitySegment {
  startTime: number
  endTime: number
  value: unknown
  /** What set the value, such as `user` or `automation`. */
  source: string | null
  /** Start and width, in percent of the strip. */
  startPct: number
  widthPct: number
  color: string
  /** True if the value in this time span isn't known. */
  noData: boolean
}

/** Turns the points of a value into segments between `start` and `end`. */
export function buildTimelineSegments(
  points: readonly HistoryPoint[],
  start: number,
  end: number,
  colorOf: (value: unknown) => string,
): ActivitySegment[] {
  const unknownPoint = { timestamp: new Date(start).toISOString(), value: null }
  const first = points[0]
  const isStartKnown = first && Date.parse(first.timestamp) <= start
  const allPoints: HistoryPoint[] = isStartKnown ? [...points] : [unknownPoint, ...points]
  const segments: ActivitySegment[] = []
  allPoints.forEach((point, index) => {
    const next = allPoints[index + 1]
    const startTime = Math.max(start, Date.parse(point.timestamp))
    const endTime = next ? Math.min(end, Date.parse(next.timestamp)) : end
    if (!(endTime > startTime)) return
    const noData = point === unknownPoint
    segments.push({
      startTime,
      endTime,
      value: point.value ?? null,
      source: point.source ?? null,
      startPct: ((startTime - start) / (end - start)) * 100,
      widthPct: ((endTime - startTime) / (end - start)) * 100,
      color: noData ? '#9ca3af' : colorOf(point.value),
      noData,
    })
  })
  return segments
}

const GREY = '#6b7280'
const BLUE = '#3b82f6'
const YELLOW: Channels = [250, 204, 21]

type Value = Pick<DeviceValue, 'valueKey' | 'loggingType' | 'unit'>

const isTrue = (value: unknown) => value === true || value === 1 || value === 'true'

function digitalColor(key: string, accent: string): string {
  if (/(^|__)alarm$/.test(key)) return 'rgb(220, 38, 38)'
  if (/(^|__)armed$/.test(key)) return 'rgb(34, 197, 94)'
  return key === 'occupancy' ? 'rgb(168, 85, 247)' : accent
}

const blend = (from: Channels, to: Channels, part: number) =>
  `rgb(${from.map((channel, i) => Math.round(channel + (to[i]! - channel) * part)).join(',')})`

/** Returns the colour for a value. `accent` is the colour for "on". */
export function timelineSegmentColor(
  { valueKey, loggingType, unit }: Value,
  value: unknown,
  accent: string,
): string {
  const key = (valueKey ?? '').toLowerCase()
  if (loggingType === 'Digital') return isTrue(value) ? digitalColor(key, accent) : GREY
  switch (key) {
    case 'power':
    case 'on_off':
    case 'state':
      // `power` with a unit, such as W, is the power that a plug consumes, not its on/off state.
      if (unit) return BLUE
      return isOn(value) ? accent : GREY
    case 'brightness':
    case 'dimming':
    case 'level': {
      const level = clamp(Number(value) || 0, 0, 100)
      const fullColor = parseRgb(accent.replaceAll(' ', '')) ?? YELLOW
      return level ? blend([107, 114, 128], fullColor, level / 100) : GREY
    }
    case 'color':
    case 'rgb':
      return lampColor(value) ?? '#facc15'
    case 'color_temp':
    case 'color_temperature': {
      const warmth = clamp(((Number(value) || 4000) - 2000) / 4500, 0, 1)
      return blend([245, 158, 11], [59, 130, 246], warmth)
    }
    default:
      if (typeof value === 'boolean') return value ? accent : GREY
      return BLUE
  }
}

type Named = Pick<DeviceValue, 'valueKey' | 'unit' | 'decimalPlaces'>

/**
 * Formats a reading with its unit. Numbers are rounded to integers if the value has no
 * `decimalPlaces`.
 */
export function timelineReading({ unit, decimalPlaces }: Named, value: unknown): string {
  const text = formatReading(value, unit, () => decimalPlaces ?? 0)
  return typeof value === 'number' && unit ? `${text} ${unit}` : text
}

export function timelineSegmentLabel(segment: ActivitySegment, value: Named): string {
  if (segment.noData) return 'No prior data'
  const text = timelineReading(value, segment.value)
  const isColor = typeof segment.value === 'string' && value.valueKey?.toLowerCase() === 'color'
  return isColor ? text.toUpperCase() : text
}

export function durationText(milliseconds: number): string {
  const seconds = milliseconds / 1000
  if (seconds < 60) return `${Math.round(seconds)}s`
  if (seconds < 3600) return `${Math.round(seconds / 60)}m`
  if (seconds < 86_400) return `${(seconds / 3600).toFixed(1)}h`
  return `${(seconds / 86_400).toFixed(1)}d`
}
