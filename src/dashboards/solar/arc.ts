import type { SolarSnapshot } from './types'

/* The half-circle from the left horizon to the right one, in the units of the drawing. */

export const CENTRE = { x: 200, y: 200 }
export const RADIUS = 180

/** Where on the arc a share of the way from rise to set is. */
export function pointAt(progress: number): { x: number; y: number } {
  const angle = Math.PI * (1 - progress)
  return {
    x: CENTRE.x + RADIUS * Math.cos(angle),
    y: CENTRE.y - RADIUS * Math.sin(angle),
  }
}

const momentOf = (text?: string | null) => (text ? Date.parse(text) : NaN)

/** How far the sun has come from sunrise to sunset. */
export function sunProgress({ sun }: SolarSnapshot, now: number): number {
  const rise = momentOf(sun.times.sunrise)
  const set = momentOf(sun.times.sunset)
  if (now >= set) return 1
  return now > rise ? (now - rise) / (set - rise) : 0
}

/** The same for the moon, or null while it is below the horizon. */
export function moonProgress({ calculatedAt, moon }: SolarSnapshot): number | null {
  const { rise, set, alwaysDown } = moon.times
  if (alwaysDown) return null
  const now = momentOf(calculatedAt)
  const endOf = (days: number, hours: number) =>
    new Date(now).setUTCHours(24 * days + hours, 0, 0, 0)
  const start = rise ? momentOf(rise) : endOf(0, 0)
  let end = set ? momentOf(set) : endOf(1, 0) - 1
  // The moon went down before it came up: that belonged to the night before.
  if (end < start) end = endOf(1, 6)
  if (!(now >= start && now <= end)) return null
  // The moon on the horizon would lie half below it.
  return Math.min(0.98, Math.max(0.02, (now - start) / (end - start)))
}

/** The lit part of the moon's disc as the data of a path, around the origin. */
export function litPath(phase: number, radius: number): string {
  const isWaxing = phase < 0.5
  const isGibbous = phase > 0.25 && phase <= 0.75
  const width = Math.max(0.01, Math.abs(Math.cos(2 * Math.PI * phase)) * radius).toFixed(2)
  const limb = isWaxing ? 1 : 0
  // The line between light and dark bulges to the lit side in a crescent, away from it after that.
  const terminator = isWaxing === isGibbous ? 1 : 0
  return [
    `M 0 ${-radius}`,
    `A ${radius} ${radius} 0 0 ${limb} 0 ${radius}`,
    `A ${width} ${radius} 0 0 ${terminator} 0 ${-radius}`,
    'Z',
  ].join(' ')
}
