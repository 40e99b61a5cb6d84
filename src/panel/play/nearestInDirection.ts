const directions = {
  ArrowLeft: { ahead: 'left', behind: 'right', sign: -1 },
  ArrowRight: { ahead: 'right', behind: 'left', sign: 1 },
  ArrowUp: { ahead: 'top', behind: 'bottom', sign: -1 },
  ArrowDown: { ahead: 'bottom', behind: 'top', sign: 1 },
} as const

export type ArrowKey = keyof typeof directions

export const isArrowKey = (key: string): key is ArrowKey => Object.hasOwn(directions, key)

export type Box = Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom'>

/**
 * Distance to the side counts this many times as much as distance ahead. So an element in the same
 * row is preferred to a nearer one in another row.
 */
const SIDEWAYS_WEIGHT = 3

const isWithin = (inner: Box, outer: Box) =>
  inner.left >= outer.left &&
  inner.right <= outer.right &&
  inner.top >= outer.top &&
  inner.bottom <= outer.bottom

/** Returns the index of the box to which an arrow key moves the focus, or -1 if there is none. */
export function nearestInDirection(key: ArrowKey, from: Box, boxes: readonly Box[]): number {
  const { ahead, behind, sign } = directions[key]
  const isHorizontal = key === 'ArrowLeft' || key === 'ArrowRight'
  const [start, end] = isHorizontal ? (['top', 'bottom'] as const) : (['left', 'right'] as const)

  function distanceTo(box: Box): number {
    const isNested = isWithin(box, from) || isWithin(from, box)
    // A small button within a tile is reached with the up and down keys. Left and right skip it, so
    // that the user doesn't have to stop at each button on the way along a row.
    const isAhead = isNested
      ? !isHorizontal && (box.top + box.bottom - from.top - from.bottom) * sign > 0
      : (box[ahead] - from[ahead]) * sign > 0 && (box[behind] - from[behind]) * sign > 0
    if (!isAhead) return Infinity
    const distanceAhead = Math.max(0, (box[behind] - from[ahead]) * sign)
    const distanceAside = Math.max(0, box[start] - from[end], from[start] - box[end])
    const centerOffset = Math.abs(box[start] + box[end] - from[start] - from[end]) / 2
    return distanceAhead + SIDEWAYS_WEIGHT * distanceAside + centerOffset / 10
  }

  const distances = boxes.map(distanceTo)
  const nearest = Math.min(...distances)
  return nearest === Infinity ? -1 : distances.indexOf(nearest)
}
