import { expect, test } from 'vitest'
import { marksOf, placeOf, stretchOf } from './timeWindow'

const HOUR_MS = 3600_000
const now = Date.UTC(2026, 0, 5, 12, 30)
const at = (hours: number) => new Date(now + hours * HOUR_MS)
const day = { start: at(-12), end: at(12) }

test.each([
  [-11, -5, { left: 100 / 24, width: 25 }],
  [-30, -11, { left: 0, width: 100 / 24 }],
  [6, 40, { left: 75, width: 25 }],
  [-20, -12, null],
  [12, 13, null],
])('of a recording from %i to %i hours only what lies in the window shows', (from, to, seen) => {
  const stretch = stretchOf(at(from).toISOString(), at(to).toISOString(), day)
  if (!seen) return expect(stretch).toBeNull()
  expect(stretch?.left).toBeCloseTo(seen.left)
  expect(stretch?.width).toBeCloseTo(seen.width)
})

test('marks stand on full hours, and a window without length has a beginning', () => {
  const hours = (marks: Date[]) => marks.map((time) => time.getUTCHours())
  expect(hours(marksOf(day))).toEqual([2, 4, 6, 8, 10, 12, 14, 16, 18, 20, 22, 0])
  expect(hours(marksOf({ start: at(-0.5), end: at(1.5) }))).toEqual([12, 13, 14])
  expect(placeOf(at(1), { start: at(0), end: at(0) })).toBe(0)
})
