import type { TimelineSegment } from '../recordings/types'

/* Calculations for the timeline of recordings. Positions are in percent of the timeline's width. */

export interface TimeWindow {
  start: Date
  end: Date
}

const HOUR_MS = 3600_000
const LONG_TIMELINE_MS = 20 * HOUR_MS
/** Two files with no more than this time between them belong to the same recording. */
const MAX_GAP_MS = 1000

const lengthOf = ({ start, end }: TimeWindow) => end.getTime() - start.getTime()

export function positionOnTimeline(time: Date | string, window: TimeWindow): number {
  const length = lengthOf(window)
  return length ? ((new Date(time).getTime() - window.start.getTime()) / length) * 100 : 0
}

/**
 * Returns the position and width of a time span's visible part, or null if none of it is visible.
 */
export function visibleSpan(from: string, to: string, window: TimeWindow) {
  const left = Math.max(0, positionOnTimeline(from, window))
  const width = Math.min(100, positionOnTimeline(to, window)) - left
  return left < 100 && width > 0 ? { left, width } : null
}

/**
 * Returns the times to mark on the timeline: every hour, or every second hour on a long timeline.
 */
export function hourMarks(window: TimeWindow): Date[] {
  const step = lengthOf(window) > LONG_TIMELINE_MS ? 2 * HOUR_MS : HOUR_MS
  const marks: Date[] = []
  const end = window.end.getTime()
  for (let time = Math.ceil(window.start.getTime() / step) * step; time <= end; time += step) {
    marks.push(new Date(time))
  }
  return marks
}

/** Joins the files of a recording: those with no more than `MAX_GAP_MS` between them. */
function joinSegments(segments: readonly TimelineSegment[]) {
  const stretches: { from: number; to: number }[] = []
  const files = segments
    .map(({ startTime, endTime }) => ({ from: Date.parse(startTime), to: Date.parse(endTime) }))
    .filter(({ from, to }) => from <= to)
    .sort((one, other) => one.from - other.from)
  for (const file of files) {
    const last = stretches.at(-1)
    if (last && file.from <= last.to + MAX_GAP_MS) last.to = Math.max(last.to, file.to)
    else stretches.push(file)
  }
  return stretches
}

/**
 * Returns the time to play after a click on the timeline. Most recordings are too narrow to be hit
 * exactly. So if a click misses a recording by up to `reach` milliseconds, playback starts within
 * the recording: `reach` before the click, but not before the recording begins.
 */
export function seekTimeFor(time: number, segments: readonly TimelineSegment[], reach: number) {
  const nearest = joinSegments(segments)
    .map(({ from, to }) => ({ from, missedBy: Math.max(from - time, time - to, 0) }))
    .sort((one, other) => one.missedBy - other.missedBy)[0]
  if (!nearest || nearest.missedBy === 0 || nearest.missedBy > reach) return time
  return Math.max(nearest.from, time - reach)
}
