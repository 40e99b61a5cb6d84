/*
 * Answers requests for the current sky and, if activity is simulated, also emits it once a minute.
 * Both use `skyAt`, which keeps no state between calls.
 */
import type { SolarSnapshot } from '@/dashboards/solar/types'
import { moon, moonPhase, riseAndSet, positionOf, solarNoon, sun } from './home/sunAndMoon'
import { home } from './home/locations'
import type { Hub } from './hub'

const MINUTE = 60_000

/**
 * Reports where the sun and the moon are in the sky above the house, and when they rise and set.
 */
export function solar({ api, simulateActivity, emit, every }: Hub) {
  api.get('/solar/current', (call) => call.json(skyAt(Date.now())))
  if (simulateActivity) every(MINUTE, () => emit('solar:update', skyAt(Date.now())))
}

/**
 * Null means that there is no such time. It has to be kept, because `new Date(null)` would give a
 * date in 1970.
 */
const toIsoText = (time: number | null) => (time === null ? null : new Date(time).toISOString())

export function skyAt(now: number): SolarSnapshot {
  // Midnight in the time zone of the process. Rise and set belong to the calendar day, so an
  // evening snapshot still contains that morning's sunrise.
  const midnight = new Date(now).setHours(0, 0, 0, 0)
  const day = riseAndSet(sun, midnight, home)
  const { rise, set, alwaysUp, alwaysDown } = riseAndSet(moon, midnight, home)
  // `isDay` allows an altitude slightly below zero: -0.5 is still day, -1 is not.
  const sunPosition = positionOf(sun, now, home)
  return {
    calculatedAt: new Date(now).toISOString(),
    sun: {
      position: { ...sunPosition, isDay: sunPosition.altitude > -0.833 },
      times: {
        sunrise: toIsoText(day.rise),
        sunset: toIsoText(day.set),
        solarNoon: toIsoText(solarNoon(new Date(now).setHours(12, 0, 0, 0), home)),
      },
    },
    moon: {
      illumination: moonPhase(now),
      position: positionOf(moon, now, home),
      times: { rise: toIsoText(rise), set: toIsoText(set), alwaysUp, alwaysDown },
    },
  }
}
