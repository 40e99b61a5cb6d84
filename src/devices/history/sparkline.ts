import { isStepped, intervalStarts, DAY, plottedNumber, type HistoryPoint } from './valueHistory'

export const WIDTH = 240
export const HEIGHT = 40
/** Space above and below, so that the line isn't cut off at its highest and lowest points. */
const MARGIN = 2

interface Spot {
  x: number
  y: number
}

const coordinates = ({ x, y }: Spot) => `${x.toFixed(1)} ${y.toFixed(1)}`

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
  const isCounter = loggingType === 'Counter'
  const low = isCounter ? 0 : Math.min(...heights)
  const span = Math.max(...heights) - low
  const xOf = (time: number) => Math.min(1, Math.max(0, 1 - (now - time) / DAY)) * WIDTH
  const spots = values.map(({ time, height }) => ({
    x: xOf(time),
    y:
      HEIGHT -
      MARGIN -
      (span ? (height - low) / span : isCounter ? 0 : 0.5) * (HEIGHT - 2 * MARGIN),
  }))
  if (isCounter) {
    const barStarts = intervalStarts(values.map(({ time }) => time))
    return { line: '', area: barsPath(spots, barStarts.map(xOf)) }
  }
  // Extend the line to the right edge, because the last reading is still valid.
  const line = `${isStepped(points, loggingType) ? stepsPath(spots) : curvePath(spots)}H${WIDTH}`
  return { line, area: `${line}V${HEIGHT}H${spots[0]!.x.toFixed(1)}z` }
}

const barsPath = (spots: Spot[], barStarts: number[]): string =>
  spots
    .map(({ x, y }, index) => {
      const width = Math.max(1, (x - barStarts[index]!) * 0.8)
      return `M${coordinates({ x: x - width, y: HEIGHT })}V${y.toFixed(1)}h${width.toFixed(1)}V${HEIGHT}z`
    })
    .join('')

const stepsPath = ([first, ...rest]: Spot[]): string =>
  `M${coordinates(first!)}${rest.map(({ x, y }) => `H${x.toFixed(1)}V${y.toFixed(1)}`).join('')}`

/**
 * Returns a smooth curve through all points. Between two readings it never leaves their range, so
 * it doesn't show values that were never measured.
 */
function curvePath(spots: Spot[]): string {
  const slopes = spots.slice(1).map(({ x, y }, index) => {
    const previous = spots[index]!
    return x > previous.x ? (y - previous.y) / (x - previous.x) : 0
  })
  const slopeAt = (index: number) => {
    const [slopeBefore, slopeAfter] = [
      slopes[index - 1] ?? slopes[index]!,
      slopes[index] ?? slopes.at(-1)!,
    ]
    return slopeBefore * slopeAfter > 0
      ? (2 * slopeBefore * slopeAfter) / (slopeBefore + slopeAfter)
      : 0
  }
  return spots.reduce((path, spot, index) => {
    const previous = spots[index - 1]
    if (!previous) return `M${coordinates(spot)}`
    const third = (spot.x - previous.x) / 3
    const start = { x: previous.x + third, y: previous.y + third * slopeAt(index - 1) }
    const end = { x: spot.x - third, y: spot.y - third * slopeAt(index) }
    return `${path}C${coordinates(start)} ${coordinates(end)} ${coordinates(spot)}`
  }, '')
}
