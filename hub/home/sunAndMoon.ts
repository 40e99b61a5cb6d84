/*
 * Calculates the positions of the sun and the moon from the largest terms of their orbits. The
 * result is accurate to about a tenth of a degree for the sun, and to two degrees for the moon.
 * Angles are in degrees, times in milliseconds.
 */

const DAY = 86_400_000
const J2000 = Date.UTC(2000, 0, 1, 12)
/** Tilt of the earth's axis. */
const TILT = 23.4397

const sin = (degrees: number) => Math.sin((degrees * Math.PI) / 180)
const cos = (degrees: number) => Math.cos((degrees * Math.PI) / 180)
const degrees = (radians: number) => (radians * 180) / Math.PI
const normalizeAngle = (angle: number) => ((angle % 360) + 360) % 360

type Place = readonly [latitude: number, longitude: number]
/**
 * A direction in ecliptic coordinates: the longitude along the yearly path of the sun, and the
 * latitude above it.
 */
type Direction = { longitude: number; latitude: number }
export type Body = (time: number) => Direction

export const sun: Body = (time) => {
  const days = (time - J2000) / DAY
  const anomaly = 357.5291 + 0.98560028 * days
  const longitude = anomaly + 1.9148 * sin(anomaly) + 0.02 * sin(2 * anomaly) + 282.9372
  return { longitude: normalizeAngle(longitude), latitude: 0 }
}

export const moon: Body = (time) => {
  const days = (time - J2000) / DAY
  const longitude = 218.316 + 13.176396 * days + 6.289 * sin(134.963 + 13.064993 * days)
  return { longitude: normalizeAngle(longitude), latitude: 5.128 * sin(93.272 + 13.22935 * days) }
}

/**
 * Returns the altitude and azimuth of a body, and its hour angle: how far it is past its highest
 * point.
 */
export function positionOf(body: Body, time: number, [latitude, longitude]: Place) {
  const { longitude: eclipticLongitude, latitude: eclipticLatitude } = body(time)
  const declination = degrees(
    Math.asin(
      sin(eclipticLatitude) * cos(TILT) +
        cos(eclipticLatitude) * sin(TILT) * sin(eclipticLongitude),
    ),
  )
  const ascension = degrees(
    Math.atan2(
      sin(eclipticLongitude) * cos(TILT) -
        (sin(eclipticLatitude) / cos(eclipticLatitude)) * sin(TILT),
      cos(eclipticLongitude),
    ),
  )
  const sidereal = 280.16 + 360.9856235 * ((time - J2000) / DAY) + longitude
  const hourAngle = normalizeAngle(sidereal - ascension + 180) - 180
  const altitude = degrees(
    Math.asin(sin(latitude) * sin(declination) + cos(latitude) * cos(declination) * cos(hourAngle)),
  )
  const azimuth = normalizeAngle(
    180 +
      degrees(
        Math.atan2(
          sin(hourAngle),
          cos(hourAngle) * sin(latitude) - (sin(declination) / cos(declination)) * cos(latitude),
        ),
      ),
  )
  return { altitude, azimuth, hourAngle }
}

/**
 * The altitude of a body's centre when its upper edge is at the horizon. It isn't 0: air refracts
 * the light, the sun and moon are discs rather than points, and the moon is so near that it appears
 * lower from the earth's surface than from its centre.
 */
const HORIZON = new Map([
  [sun, -0.833],
  [moon, 0.125],
])
const STEP_MS = 10 * 60_000

/** Returns when a body rises and sets on the day that begins at `start`. */
export function riseAndSet(body: Body, start: number, place: Place) {
  const horizon = HORIZON.get(body)!
  const heightAt = (time: number) => positionOf(body, time, place).altitude - horizon
  let rise: number | null = null
  let set: number | null = null
  let previousHeight = heightAt(start)
  const startsUp = previousHeight > 0
  for (let time = start + STEP_MS; time <= start + DAY; time += STEP_MS) {
    const height = heightAt(time)
    const crossing = time - STEP_MS * (height / (height - previousHeight))
    if (previousHeight <= 0 && height > 0) rise ??= crossing
    if (previousHeight > 0 && height <= 0) set ??= crossing
    previousHeight = height
  }
  const neverCrosses = rise === null && set === null
  return { rise, set, alwaysUp: neverCrosses && startsUp, alwaysDown: neverCrosses && !startsUp }
}

/** Returns when the sun is at its highest point. `noon` is twelve o'clock on the same day. */
export const solarNoon = (noon: number, place: Place) =>
  noon - (positionOf(sun, noon, place).hourAngle / 360) * DAY

const phaseNames = [
  'New Moon',
  'Waxing Crescent',
  'First Quarter',
  'Waxing Gibbous',
  'Full Moon',
  'Waning Gibbous',
  'Last Quarter',
  'Waning Crescent',
]

export function moonPhase(time: number) {
  const { longitude, latitude } = moon(time)
  const phaseAngle = normalizeAngle(longitude - sun(time).longitude)
  const phase = phaseAngle / 360
  return {
    fraction: (1 - cos(latitude) * cos(phaseAngle)) / 2,
    phase,
    phaseName: phaseNames[Math.round(phase * 8) % 8]!,
  }
}
