import { sizeLabel } from '@/shell/sizeLabel'
import type { RecordingSegment } from './types'

export interface RecordingDay {
  /** The date in UTC, such as `2026-01-31`, because the hub counts days in UTC. */
  day: string
  label: string
  segments: RecordingSegment[]
}

/** Groups recordings by day, newest day first. Within a day they keep the hub's order. */
export function groupByDay(segments: readonly RecordingSegment[]): RecordingDay[] {
  const days = new Map<string, RecordingSegment[]>()
  for (const segment of segments) {
    const start = new Date(segment.startTime)
    const day = isNaN(start.getTime()) ? '' : start.toISOString().slice(0, 10)
    days.set(day, [...(days.get(day) ?? []), segment])
  }
  return [...days]
    .map(([day, daySegments]) => ({ day, label: dayLabel(day), segments: daySegments }))
    .sort((one, other) => other.day.localeCompare(one.day))
}

const dayLabel = (day: string) =>
  day
    ? new Date(day).toLocaleDateString(undefined, { dateStyle: 'full', timeZone: 'UTC' })
    : 'Unknown day'

const timeFormat = { hour: '2-digit', minute: '2-digit', second: '2-digit' } as const

export const timeLabel = ({ startTime }: RecordingSegment) =>
  new Date(startTime).toLocaleTimeString(undefined, timeFormat)

/**
 * Returns the local time of a recording. `day` is the UTC day in the heading above the recording.
 * If the recording's local date is a different one, the date is added.
 */
export function timeUnderHeading(day: string, segment: RecordingSegment): string {
  const start = new Date(segment.startTime)
  if (!day || start.toDateString() === new Date(`${day}T00:00`).toDateString())
    return timeLabel(segment)
  return start.toLocaleString(undefined, { month: 'short', day: 'numeric', ...timeFormat })
}

/**
 * Formats a file size. Below a megabyte it is rounded to whole kilobytes, because videos are large.
 */
export function recordingSizeLabel(bytes: number): string {
  if (!bytes) return '0 B'
  return bytes < 1024 ** 2 ? `${Math.round(bytes / 1024)} KB` : sizeLabel(bytes)
}

export const recordingsLabel = (count: number) => `${count} recording${count === 1 ? '' : 's'}`
