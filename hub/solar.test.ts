/*
 * Checks `skyAt` at moments whose sky is known: a June day for the sun, and a new and a full moon
 * in April 2024.
 */
import { expect, test } from 'vitest'
import { skyAt } from './solar'

/** Minutes between two times of day, whichever day they are on. */
const minutesBetween = (actual: string | null | undefined, time: string) =>
  Math.abs(Date.parse(`2024-06-21${actual?.slice(10)}`) - Date.parse(`2024-06-21T${time}Z`)) /
  60_000

test('sunrise, noon and sunset in Ljubljana are right to three minutes', () => {
  // Only the moment is passed in. The place comes from the home's location, which must match the
  // expected times.
  const { times, position } = skyAt(Date.parse('2024-06-21T11:00Z')).sun
  expect(minutesBetween(times.sunrise, '03:11')).toBeLessThan(3)
  expect(minutesBetween(times.solarNoon, '11:04')).toBeLessThan(3)
  expect(minutesBetween(times.sunset, '18:57')).toBeLessThan(3)
  expect(position.isDay).toBe(true)
  // With 0 digits, the altitude may differ by less than half a degree.
  expect(position.altitude).toBeCloseTo(67.4, 0)
})

test('the moon is new during a solar eclipse, and full half a month later', () => {
  const dark = skyAt(Date.parse('2024-04-08T18:20Z')).moon.illumination
  expect(dark.phaseName).toBe('New Moon')
  expect(dark.fraction).toBeLessThan(0.001)
  const full = skyAt(Date.parse('2024-04-23T23:49Z')).moon.illumination
  expect(full.phaseName).toBe('Full Moon')
  // Two digits allow a difference below 0.005.
  expect(full.phase).toBeCloseTo(0.5, 2)
})
