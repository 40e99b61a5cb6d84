import type { SolarSnapshot } from './types'

/*
 * Sun and moon move on a semicircle, from the left end of the horizon to the right one. Lengths are
 * in units of the SVG.
 */

export const CENTRE = { x: 200, y: 200 }
export const RADIUS = 180

/** Returns the point on the arc for a progress between 0 (rise) and 1 (set). */
export function pointAt(progress: number): { x: number; y: number } {
  const angle = Math.PI * (1 - progress)
  return {
    x: CENTRE.x + RADIUS * Math.cos(angle),
    y: CENTRE.y - RADIUS * Math.sin(angle),
  }
}

const momentOf = (text?: string | null) => (text ? Date.parse(text) : NaN)

/** Returns the sun's progress from sunrise (0) to sunset (1). */
export function sunProgress({ sun }: SolarSnapshot, now: number): number {
  const rise = momentOf(sun.times.sunrise)
  const set = momentOf(sun.times.sunset)
  if (now >= set) return 1
  return now > rise ? (now - rise) / (set - rise) : 0
}

/**
 * Returns the moon's progress from moonrise (0) to moonset (1), or null while it is below the
 * horizon.
 */
export function moonProgress({ calculatedAt, moon }: SolarSnapshot): number | null {
  const { rise, set, alwaysDown } = moon.times
  if (alwaysDown) return null
  const now = momentOf(calculatedAt)
  const utcTimeOf = (days: number, hours: number) =>
    new Date(now).setUTCHours(24 * days + hours, 0, 0, 0)
  const start = rise ? momentOf(rise) : utcTimeOf(0, 0)
  let end = set ? momentOf(set) : utcTimeOf(1, 0) - 1
  // If today's moonset is before moonrise, it belongs to the previous night. Assume that the moon
  // sets tomorrow at 6:00 UTC.
  if (end < start) end = utcTimeOf(1, 6)
  if (!(now >= start && now <= end)) return null
  // Keep away from the ends of the arc, where half of the moon would be below the horizon.
  return Math.min(0.98, Math.max(0.02, (now - start) / (end - start)))
}

/** Returns the SVG path of the moon's lit part, centred on the origin. */
export function litPath(phase: number, radius: number): string {
  const isWaxing = phase < 0.5
  const isGibbous = phase > 0.25 && phase <= 0.75
  const width = Math.max(0.01, Math.abs(Math.cos(2 * Math.PI * phase)) * radius).toFixed(2)
  const limb = isWaxing ? 1 : 0
  // In a crescent, the line between light and dark curves towards the lit side, otherwise away from
  // it.
  const terminator = isWaxing === isGibbous ? 1 : 0
  return [
    `M 0 ${-radius}`,
    `A ${radius} ${radius} 0 0 ${limb} 0 ${radius}`,
    `A ${width} ${radius} 0 0 ${terminator} 0 ${-radius}`,
    'Z',
  ].join(' ')
}
