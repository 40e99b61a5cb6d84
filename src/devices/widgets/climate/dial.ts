import { clamp, positionInRange } from '../numbers'

/*
 * Geometry of the dial, an SVG of 240 × 240 units with its centre at (120, 120). Angles are in
 * degrees, clockwise from the right. The scale runs from the lower left over the top to the lower
 * right.
 */

export interface Range {
  min: number
  max: number
  step: number
}

const CENTRE = 120
export const RADIUS = 95
const START_ANGLE = 135
const SWEEP_ANGLE = 270
export const ARC_LENGTH = (SWEEP_ANGLE / 180) * Math.PI * RADIUS

export const angleOf = (share: number) => START_ANGLE + share * SWEEP_ANGLE

export function pointAt(angle: number, radius: number): { x: number; y: number } {
  const radians = (angle / 180) * Math.PI
  return { x: CENTRE + radius * Math.cos(radians), y: CENTRE + radius * Math.sin(radians) }
}

const svgPoint = (angle: number) => {
  const { x, y } = pointAt(angle, RADIUS)
  return `${x.toFixed(2)} ${y.toFixed(2)}`
}
export const ARC = `M${svgPoint(START_ANGLE)}A${RADIUS} ${RADIUS} 0 1 1 ${svgPoint(START_ANGLE + SWEEP_ANGLE)}`

export interface DialTick {
  value: number
  major: boolean
  angle: number
}

/**
 * Returns a line for each degree, or for every second one if the range is wide. The lines at
 * multiples of five are longer (`major`).
 */
export function dialTicks({ min, max }: Range): DialTick[] {
  const step = max - min <= 20 ? 1 : 2
  return Array.from({ length: Math.floor((max - min) / step) + 1 }, (_, index) => {
    const value = min + index * step
    return { value, major: value % 5 === 0, angle: angleOf(positionInRange(value, min, max)) }
  })
}

/**
 * Returns the temperature at the pointer's position. In the gap at the bottom of the dial, it is
 * the temperature at the nearer end of the scale.
 */
export function valueAt(
  { clientX, clientY }: { clientX: number; clientY: number },
  box: { left: number; top: number; width: number; height: number },
  { min, max, step }: Range,
): number {
  const x = ((clientX - box.left) / box.width - 0.5) * 2
  const y = ((clientY - box.top) / box.height - 0.5) * 2
  const angle = (Math.atan2(y, x) * 180) / Math.PI
  // Measure the angle from the bottom of the dial, where the scale has a gap. The result of `atan2`
  // jumps from 180 to −180 at the left, which is within the scale.
  const angleFromBottom = (angle - 90 + 360) % 360
  const share = clamp((angleFromBottom - (START_ANGLE - 90)) / SWEEP_ANGLE, 0, 1)
  const steps = Math.round((min + share * (max - min)) / step)
  return clamp(Number((steps * step).toFixed(4)), min, max)
}

/**
 * Returns the CSS duration of one blink of the heating dot. It is shorter the more the device
 * heats.
 */
export function blinkDuration(output: number | null): string | null {
  if (!output || output <= 0) return null
  return `${Math.max(0.6, 2 - (output / 100) * 1.4).toFixed(2)}s`
}
