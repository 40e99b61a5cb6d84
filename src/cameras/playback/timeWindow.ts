import type { TimelineSegment } from '../recordings/types'

/* Where moments lie on a timeline that shows a part of time, in per cent of its width. */

export interface TimeWindow {
  start: Date
  end: Date
}

const HOUR_MS = 3600_000
const LONG_MS = 20 * HOUR_MS
/** Between two files of one recording. */
const BREAK_MS = 1000

const lengthOf = ({ start, end }: TimeWindow) => end.getTime() - start.getTime()

export function placeOf(time: Date | string, window: TimeWindow): number {
  const length = lengthOf(window)
  return length ? ((new Date(time).getTime() - window.start.getTime()) / length) * 100 : 0
}

/** What of a stretch of time can be seen; null when it lies outside. */
export function stretchOf(from: string, to: string, window: TimeWindow) {
  const left = Math.max(0, placeOf(from, window))
  const width = Math.min(100, placeOf(to, window)) - left
  return left < 100 && width > 0 ? { left, width } : null
}

/** Full hours, every second one when there are many. */
export function marksOf(window: TimeWindow): Date[] {
  const step = lengthOf(window) > LONG_MS ? 2 * HOUR_MS : HOUR_MS
  const marks: Date[] = []
  const end = window.end.getTime()
  for (let time = Math.ceil(window.start.getTime() / step) * step; time <= end; time += step) {
    marks.push(new Date(time))
  }
  return marks
}

/** What was recorded in one go, be it in several files. */
function stretchesIn(segments: readonly TimelineSegment[]) {
  const stretches: { from: number; to: number }[] = []
  const files = segments
    .map(({ startTime, endTime }) => ({ from: Date.parse(startTime), to: Date.parse(endTime) }))
    .filter(({ from, to }) => from <= to)
    .sort((one, other) => one.from - other.from)
  for (const file of files) {
    const last = stretches.at(-1)
    if (last && file.from <= last.to + BREAK_MS) last.to = Math.max(last.to, file.to)
    else stretches.push(file)
  }
  return stretches
}

/**
 * The moment that a press means. Most recordings are as narrow as a line: who misses the nearest one
 * by no more than `reach` means its beginning, or what lies that far back of one that goes on for hours.
 */
export function meantTime(time: number, segments: readonly TimelineSegment[], reach: number) {
  const near = stretchesIn(segments)
    .map(({ from, to }) => ({ from, missedBy: Math.max(from - time, time - to, 0) }))
    .sort((one, other) => one.missedBy - other.missedBy)[0]
  if (!near || near.missedBy === 0 || near.missedBy > reach) return time
  return Math.max(near.from, time - reach)
}
