/*
 * Calculates the sun's position and the light's colours and strengths for an hour. The hour
 * selects night, twilight or full day, and twilight blends from a low sun to the day's values. The
 * sun's path is calculated separately, and each call returns new objects, so a caller may change
 * them.
 */
import { Color, Vector3 } from 'three'

export interface Daylight {
  sunPosition: Vector3
  sun: Color
  sunIntensity: number
  hemiSky: Color
  hemiGround: Color
  ambientIntensity: number
  sky: Color
}

const SUN_DISTANCE = 300
/**
 * Twilight ends at these same colours, so they don't jump at 8 and 16.
 */
const DAY = { sun: '#fff5e0', hemiSky: '#87ceeb', sky: '#6699cc' }
const LOW_SUN = '#ff4400'

/** Returns the light at an hour of the day, from 0 to 24. */
export function daylightAt(hour: number): Daylight {
  const sunPosition = sunAt(hour)
  if (hour < 5.5 || hour > 18.5) {
    return {
      sunPosition,
      sun: new Color('#112244'),
      sunIntensity: 0.05,
      hemiSky: new Color('#080818'),
      hemiGround: new Color('#050510'),
      ambientIntensity: 0.12,
      sky: new Color('#060610'),
    }
  }
  // At 6.75 the progress is 0.5, which gives a sun intensity of 0.85.
  if (hour < 8) return twilight(sunPosition, (hour - 5.5) / 2.5, '#ff7733')
  if (hour > 16) return twilight(sunPosition, (18.5 - hour) / 2.5, '#ff5522')
  return {
    sunPosition,
    sun: new Color(DAY.sun),
    sunIntensity: 1.4,
    hemiSky: new Color(DAY.hemiSky),
    hemiGround: new Color('#7cba7c'),
    ambientIntensity: 0.6,
    sky: new Color(DAY.sky),
  }
}

/**
 * Returns the light around sunrise and sunset. `progress` is 0 with the sun on the horizon, and 1
 * in full daylight.
 */
function twilight(sunPosition: Vector3, progress: number, horizonColor: string): Daylight {
  // `lerp` changes the color it is called on, so each mix needs a new one.
  const mix = (low: string, high: string) => new Color(low).lerp(new Color(high), progress)
  return {
    sunPosition,
    sun: mix(LOW_SUN, DAY.sun),
    sunIntensity: 0.3 + 1.1 * progress,
    hemiSky: mix(horizonColor, DAY.hemiSky),
    hemiGround: new Color('#8b7355'),
    ambientIntensity: 0.25 + 0.35 * progress,
    sky: mix(horizonColor, DAY.sky),
  }
}

function sunAt(hour: number): Vector3 {
  // These limits must match those of the night in `daylightAt`, or a sun below the horizon would
  // get twilight colours.
  const isDay = hour >= 5.5 && hour <= 18.5
  const dayProgress = (Math.min(Math.max(hour, 6), 18) - 6) / 12
  // The sun climbs to 70 degrees at noon. By day it stays at least 2 degrees up, even from 5.5 to
  // 6, where the clamped progress is 0.
  const degrees = isDay ? Math.max(2, Math.sin(Math.PI * dayProgress) * 70) : -20
  const elevation = (degrees * Math.PI) / 180
  // The sun moves from +z at 6 through +x at noon to -z at 18.
  const azimuth = dayProgress * Math.PI
  return new Vector3(
    Math.cos(elevation) * Math.sin(azimuth),
    Math.sin(elevation),
    Math.cos(elevation) * Math.cos(azimuth),
  ).multiplyScalar(SUN_DISTANCE)
}
