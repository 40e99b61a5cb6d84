/*
 * Checks how zoneState turns a zone's mode and runtime into a status, a tone and the flags for
 * blocked and paused. The pool cases also use zones from irrigation's normalizer, since only the
 * mode and the runtime matter here.
 */
import { expect, test } from 'vitest'
import { irrigation } from '../irrigation'
import { pool } from '../pool'
import type { WaterZone } from '../types'
import { normalizeIrrigationZone } from '../useIrrigationStore'
import { zoneState } from './zoneState'

const zone = (mode: string, runtime: object | null): WaterZone =>
  normalizeIrrigationZone({ id: 'a', mode, runtime })
/**
 * This is fixed when the file loads, so the pause test has to run within a minute of that.
 */
const soon = new Date(Date.now() + 60_000).toISOString()

// The rows show what wins: the runtime's AUTO over the zone's OFF, and a leak over running. An
// empty runtime leaves the zone's own mode in force, and an unknown mode such as SLEEP is shown as
// off.
test.each([
  ['MANUAL', null, 'irrigation.modeManual', 'info'],
  ['OFF', { mode: 'AUTO' }, 'irrigation.modeAuto', 'good'],
  ['AUTO', { running: true }, 'irrigation.active', 'info'],
  ['AUTO', { running: true, leakDetected: true }, 'irrigation.leakDetected', 'bad'],
  ['RAIN_DELAY', {}, 'irrigation.modeRainDelay', 'warn'],
  ['SLEEP', {}, 'irrigation.modeOff', 'muted'],
])('%s with %o shows as %s', (mode, runtime, status, tone) => {
  expect(zoneState(zone(mode, runtime), irrigation)).toMatchObject({ status, tone })
})

test('a leak blocks irrigation; the pool is blocked by maintenance, but not by a chemical alert', () => {
  // The zone's own mode is MAINTENANCE throughout, which proves that only the runtime can block
  // it.
  const isBlocked = (runtime: object | null, service = pool) =>
    zoneState(zone('MAINTENANCE', runtime), service).isBlocked
  expect(isBlocked({ leakDetected: true }, irrigation)).toBe(true)
  expect(isBlocked({ chemicalAlert: true })).toBe(false)
  expect(isBlocked({ mode: 'MAINTENANCE' })).toBe(true)
  expect(isBlocked(null)).toBe(false)
})

test('a pause ends at its time, even if the mode still says otherwise', () => {
  const isPaused = (rainDelayUntil: string | null) =>
    zoneState(zone('RAIN_DELAY', { rainDelayUntil }), irrigation).isPaused
  // The text that isn't a date and the missing time both parse to NaN, which is never greater than
  // the current time.
  expect([soon, '2020-01-01T00:00:00Z', 'later', null].map(isPaused)).toEqual([
    true,
    false,
    false,
    false,
  ])
})
