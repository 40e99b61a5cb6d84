/*
 * Checks the way of a schedule from the hub into the form and back, where seconds become minutes
 * and then seconds again. Also checks which role is shown for a code that isn't in the list.
 */
import { expect, test } from 'vitest'
import { roleOf } from '../service'
import { irrigation, waterSources } from '../irrigation'
import { pool } from '../pool'
import { irrigationFormOf, poolFormOf, scheduleOf } from './scheduleForm'

test('a new schedule has defaults for everything except its name', () => {
  // The default of 10 minutes becomes 600 seconds. toEqual would also fail if `minutes` were sent
  // along.
  expect(scheduleOf({ ...irrigationFormOf(null), scheduleName: 'Dawn' })).toEqual({
    scheduleName: 'Dawn',
    cronExpression: '0 6 * * *',
    durationSeconds: 600,
    checkWeather: true,
    skipIfRainForecast: true,
    skipIfRainMm: 5,
    checkWaterLevel: true,
    minWaterLevel: 10,
    autoRefill: false,
    enabled: true,
  })
  expect(scheduleOf(poolFormOf(null))).toMatchObject({
    scheduleType: 'FILTRATION',
    durationSeconds: 3600,
  })
})

test('editing a schedule keeps values that the form doesn’t know', () => {
  const stored = {
    id: 'x',
    scheduleName: ' Dusk',
    cronExpression: '@sunset',
    durationSeconds: 150,
    enabled: false,
    scheduleType: 'SINGING',
    zoneId: 'main',
  }
  // The unknown type and the unusual time expression pass through unchanged, and 150 seconds
  // survive as 2.5 minutes. `id` and `zoneId` are dropped because the form's defaults don't have
  // them.
  expect(scheduleOf(poolFormOf(stored))).toEqual({
    scheduleName: ' Dusk',
    cronExpression: '@sunset',
    durationSeconds: 150,
    enabled: false,
    scheduleType: 'SINGING',
  })
})

// For example, 61 seconds become 1.02 minutes, which is 61.2 seconds and rounds to 61 again. Two
// decimal places are off by at most 0.3 seconds, less than the half second that would change the
// result.
test.each([1, 45, 59, 61, 100, 450])('a duration of %i seconds stays exact', (durationSeconds) => {
  const stored = { id: 'x', scheduleName: 'Drip', cronExpression: '0 6 * * *', enabled: true }
  expect(scheduleOf(irrigationFormOf({ ...stored, durationSeconds }))).toEqual({
    scheduleName: 'Drip',
    cronExpression: '0 6 * * *',
    enabled: true,
    durationSeconds,
  })
  // Without a stored duration the key is left out altogether, so no 0 is sent in its place.
  expect(scheduleOf(irrigationFormOf(stored))).not.toHaveProperty('durationSeconds')
})

test('an unknown role is shown with a fallback', () => {
  // The sensors name no fallback role, so the option is made from the code and the icon of the
  // list.
  expect(roleOf(irrigation.sensors, 'NOSE')).toMatchObject({ icon: 'sensors', label: 'NOSE' })
  expect(roleOf(irrigation.outputs, 'TAP').label).toBe('Valve')
  expect(roleOf(waterSources, 'WELL').label).toBe('Water Meter')
  expect(roleOf(pool.outputs, 'SLIDE')).toMatchObject({ icon: 'output', label: 'SLIDE' })
})
