/* Where moments lie on a timeline that shows a part of time, in per cent of its width. */

export interface TimeWindow {
  start: Date
  end: Date
}

const HOUR_MS = 3600_000
const LONG_MS = 20 * HOUR_MS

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
