/*
 * Checks the timeline's calculations against a window of 24 hours around 12:30 UTC. Times are
 * given in hours from that moment, so -12 is the left edge and 12 the right one.
 */
import { expect, test } from 'vitest'
import { hourMarks, seekTimeFor, positionOnTimeline, visibleSpan } from './timeWindow'

const HOUR_MS = 3600_000
const now = Date.UTC(2026, 0, 5, 12, 30)
const at = (hours: number) => new Date(now + hours * HOUR_MS)
const day = { start: at(-12), end: at(12) }

// One hour is 100 / 24 percent wide. A recording that merely touches an edge, such as -20 to -12,
// has no visible width.
test.each([
  [-11, -5, { left: 100 / 24, width: 25 }],
  [-30, -11, { left: 0, width: 100 / 24 }],
  [6, 40, { left: 75, width: 25 }],
  [-20, -12, null],
  [12, 13, null],
])('a recording from %i to %i hours only shows the part within the timeline', (from, to, seen) => {
  const stretch = visibleSpan(at(from).toISOString(), at(to).toISOString(), day)
  if (!seen) return expect(stretch).toBeNull()
  expect(stretch?.left).toBeCloseTo(seen.left)
  expect(stretch?.width).toBeCloseTo(seen.width)
})

test('the marks are at full hours, and a timeline without length causes no error', () => {
  const hours = (marks: Date[]) => marks.map((time) => time.getUTCHours())
  // The window from 00:30 to 00:30 is longer than 20 hours, so every second hour is marked.
  expect(hours(hourMarks(day))).toEqual([2, 4, 6, 8, 10, 12, 14, 16, 18, 20, 22, 0])
  expect(hours(hourMarks({ start: at(-0.5), end: at(1.5) }))).toEqual([12, 13, 14])
  expect(positionOnTimeline(at(1), { start: at(0), end: at(0) })).toBe(0)
})

// The reach is half an hour. A click at -2.8 misses the recording that ends at -3 by 0.2, so
// playback starts at -2.8 - 0.5 = -3.3. For -4.2 that would be -4.7, before the recording, so it
// starts at -4.
test.each([
  ['on a recording', -3.5, -3.5],
  ['right before one', -4.2, -4],
  ['right after one', -2.8, -3.3],
  ['after a short one that has two files', -0.8, -1],
  ['between two, nearer to the later one', -1.2, -1],
  ['far from all', -2.2, -2.2],
])('a click %s plays the right moment', (_, pressed, meant) => {
  // The files are out of order, and two of them meet at -0.98. Unless they are sorted and joined,
  // the click at -0.8 would lead to -0.98 instead of -1.
  const recorded = [
    [-0.98, -0.96],
    [-4, -3],
    [-1, -0.98],
    [-1.5, -1.45],
  ].map(([from, to], id) => ({
    id: String(id),
    startTime: at(from!).toISOString(),
    endTime: at(to!).toISOString(),
    fileUrl: '',
  }))
  expect((seekTimeFor(at(pressed).getTime(), recorded, HOUR_MS / 2) - now) / HOUR_MS).toBeCloseTo(
    meant,
  )
})
