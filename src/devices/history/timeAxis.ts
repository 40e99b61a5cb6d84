import type { Tick } from 'chart.js'

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

const steps = [
  ...[5, 10, 15, 30].map((minutes) => minutes * MINUTE),
  ...[1, 2, 3, 6, 12].map((hours) => hours * HOUR),
  ...[1, 2, 5, 10, 30].map((days) => days * DAY),
]

const timezoneOffset = (time: number) => new Date(time).getTimezoneOffset() * MINUTE

/** Returns at most about `maxCount` ticks, at round times of the local clock. */
export function timeTicks(start: number, end: number, maxCount: number): Tick[] {
  const step = steps.find((size) => (end - start) / size <= maxCount) ?? end - start
  const ticks: Tick[] = []
  const startOffset = timezoneOffset(start)
  for (let clock = Math.ceil((start - startOffset) / step) * step; ; clock += step) {
    const value = clock + timezoneOffset(clock + startOffset)
    if (!(value <= end)) return ticks
    ticks.push({ value })
  }
}

const dateFormat = { month: 'short', day: 'numeric' } as const
const dateTimeFormat = { ...dateFormat, hour: '2-digit', minute: '2-digit' } as const

export const timeText = (time: number) => new Date(time).toLocaleString(undefined, dateTimeFormat)

/**
 * Returns the label of a tick. With `withTime` it is the date and time. Otherwise it is the date,
 * or empty if the previous tick has the same date.
 */
export function tickText(
  time: number,
  previousTime: number | undefined,
  withTime: boolean,
): string {
  if (withTime) return timeText(time)
  const day = (moment: number) => new Date(moment).toLocaleDateString(undefined, dateFormat)
  return previousTime !== undefined && day(previousTime) === day(time) ? '' : day(time)
}
