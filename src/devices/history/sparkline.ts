import { isStepped, intervalStarts, DAY, plottedNumber, type HistoryPoint } from './valueHistory'

export const WIDTH = 240
export const HEIGHT = 40
/** Half of the line's width, so that the line isn't cut off at its highest point. */
const EDGE = 2

interface Spot {
  x: number
  y: number
}

const at = ({ x, y }: Spot) => `${x.toFixed(1)} ${y.toFixed(1)}`

/** The SVG paths of a sparkline: a line (empty for bars) and the area below it. */
interface Shape {
  line: string
  area: string
}

/** Returns the shape for the 24 hours before `now`: a curve, steps, or bars for a counter. */
export function sparklineShape(
  points: readonly HistoryPoint[],
  loggingType: string | undefined,
  now: number,
): Shape {
  const values = points
    .map((point) => ({
      time: Date.parse(point.timestamp),
      height: plottedNumber(point, loggingType),
    }))
    .filter((value): value is { time: number; height: number } => value.height !== null)
  if (!values.length) return { line: '', area: '' }
  const heights = values.map(({ height }) => height)
  const bars = loggingType === 'Counter'
  const low = bars ? 0 : Math.min(...heights)
  const span = Math.max(...heights) - low
  const across = (time: number) => Math.min(1, Math.max(0, 1 - (now - time) / DAY)) * WIDTH
  const spots = values.map(({ time, height }) => ({
    x: across(time),
    y: HEIGHT - EDGE - (span ? (height - low) / span : bars ? 0 : 0.5) * (HEIGHT - 2 * EDGE),
  }))
  if (bars) {
    const since = intervalStarts(values.map(({ time }) => time))
    return { line: '', area: barsPath(spots, since.map(across)) }
  }
  // Extend the line to the right edge, because the last reading is still valid.
  const line = `${isStepped(points, loggingType) ? stepsPath(spots) : curvePath(spots)}H${WIDTH}`
  return { line, area: `${line}V${HEIGHT}H${spots[0]!.x.toFixed(1)}z` }
}

const barsPath = (spots: Spot[], since: number[]): string =>
  spots
    .map(({ x, y }, place) => {
      const width = Math.max(1, (x - since[place]!) * 0.8)
      return `M${at({ x: x - width, y: HEIGHT })}V${y.toFixed(1)}h${width.toFixed(1)}V${HEIGHT}z`
    })
    .join('')

const stepsPath = ([first, ...rest]: Spot[]): string =>
  `M${at(first!)}${rest.map(({ x, y }) => `H${x.toFixed(1)}V${y.toFixed(1)}`).join('')}`

/**
 * Returns a smooth curve through all points. Between two readings it never leaves their range, so it
 * doesn't show values that were never measured.
 */
function curvePath(spots: Spot[]): string {
  const slopes = spots.slice(1).map(({ x, y }, place) => {
    const before = spots[place]!
    return x > before.x ? (y - before.y) / (x - before.x) : 0
  })
  const slopeAt = (place: number) => {
    const [before, after] = [slopes[place - 1] ?? slopes[place]!, slopes[place] ?? slopes.at(-1)!]
    return before * after > 0 ? (2 * before * after) / (before + after) : 0
  }
  return spots.reduce((path, spot, place) => {
    const before = spots[place - 1]
    if (!before) return `M${at(spot)}`
    const third = (spot.x - before.x) / 3
    const start = { x: before.x + third, y: before.y + third * slopeAt(place - 1) }
    const end = { x: spot.x - third, y: spot.y - third * slopeAt(place) }
    return `${path}C${at(start)} ${at(end)} ${at(spot)}`
  }, '')
}
