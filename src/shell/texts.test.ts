/*
 * Checks two text helpers against tables of inputs and expected results: how long ago a moment
 * was, and the initials made from a name or an email address.
 */
import { expect, test, vi } from 'vitest'
import { formatRelativeTime } from './formatRelativeTime'
import { initialsOf } from './pictures'

test.each([
  ['2026-12-22T12:00:30Z', 'Just now'],
  ['2026-12-22T11:59:01Z', 'Just now'],
  ['2026-12-22T11:58:59Z', '1m ago'],
  ['2026-12-22T11:00:01Z', '59m ago'],
  ['2026-12-21T12:00:01Z', '23h ago'],
  ['2026-12-15T12:00:01Z', '6d ago'],
  // Without a Z, this is the reader's local time.
  ['2026-12-03T12:00:00', 'Dec 3'],
  ['yesterday', ''],
])('%s is shown as "%s"', (moment, text) => {
  // Fixes the clock at noon UTC, so 11:59:01 is 59 seconds ago and still "Just now", while
  // 11:58:59 is 61 seconds ago and becomes "1m ago".
  vi.setSystemTime('2026-12-22T12:00:00Z')
  expect(formatRelativeTime(moment)).toBe(text)
  vi.useRealTimers()
})

test('`withYear` adds the year to a date', () => {
  expect(formatRelativeTime('2025-03-05T12:00:00', undefined, true)).toBe('Mar 5, 2025')
})

test.each([
  ['Ana Maria Novak', 'ana@home.example', 'AM'],
  ['  žiga ', null, 'Ž'],
  ['', 'jo@home.example', 'JO'],
  [null, undefined, 'U'],
])('%s, %s has the initials %s', (name, email, initials) => {
  expect(initialsOf(name, email)).toBe(initials)
})
