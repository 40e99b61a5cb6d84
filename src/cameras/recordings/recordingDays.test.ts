/*
 * Checks how recordings are grouped by UTC day and how their times and sizes are shown. The
 * expected texts are in US English, so the tests need a runtime with that default locale.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { groupByDay, recordingSizeLabel, timeUnderHeading } from './recordingDays'

afterEach(() => void vi.unstubAllEnvs())

const at = (startTime: string) => ({
  cameraId: 'gate',
  recordingEventId: startTime,
  segmentNumber: 1,
  startTime,
  durationSeconds: 1,
  fileSizeBytes: 1,
})

test('recordings are grouped by their day in UTC, newest first', () => {
  // Half past midnight at +02:00 is 22:30 UTC on April 30, so the second recording joins that day.
  // `?` isn't a date, so it gets the empty day, which sorts last.
  const times = ['2024-04-30T08:00:00Z', '2024-05-01T00:30:00+02:00', '2024-05-01T09:00:00Z', '?']
  const days = groupByDay(times.map(at))
  expect(days.map(({ day, segments }) => [day, segments.length])).toEqual([
    ['2024-05-01', 1],
    ['2024-04-30', 2],
    ['', 1],
  ])
  expect(days[0]!.label).toBe('Wednesday, May 1, 2024')
})

test('a recording that belongs to another day in local time shows its date', () => {
  vi.stubEnv('TZ', 'America/New_York')
  expect(timeUnderHeading('2024-05-01', at('2024-05-01T01:30:00Z'))).toBe('Apr 30, 09:30:00 PM')
  expect(timeUnderHeading('2024-05-01', at('2024-05-01T09:30:00Z'))).toBe('05:30:00 AM')
})

test.each([
  [0, '0 B'],
  [500, '0 KB'],
  [500 * 1024, '500 KB'],
  [5 * 1024 ** 2, '5.0 MB'],
  [1.5 * 1024 ** 3, '1.50 GB'],
])('%d bytes are shown as %s', (bytes, text) => {
  expect(recordingSizeLabel(bytes)).toBe(text)
})
