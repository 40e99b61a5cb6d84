import { DAY, plotted, type HistoryPoint } from './valueHistory'

export const WIDTH = 240
export const HEIGHT = 40
/** Half a line's width, so that the line isn't cut at its highest point. */
const EDGE = 2

interface Spot {
  x: number
  y: number
}

const at = ({ x, y }: Spot) => `${x.toFixed(1)} ${y.toFixed(1)}`

/** What an SVG draws: a line, if there is one, and the area below it. */
interface Shape {
  line: string
  area: string
}

/** The last 24 hours up to `now`: a curve, steps, or bars for what is counted. */
export function sparklineShape(
  points: readonly HistoryPoint[],
  loggingType: string | undefined,
  now: number,
): Shape {
  const values = points
    .map((point) => ({ time: Date.parse(point.timestamp), height: plotted(point, loggingType) }))
    .filter((value): value is { time: number; height: number } => value.height !== null)
  if (!values.length) return { line: '', area: '' }
  const heights = values.map(({ height }) => height)
  const bars = loggingType === 'Counter'
  const low = bars ? 0 : Math.min(...heights)
  const span = Math.max(...heights) - low
  const spots = values.map(({ time, height }) => ({
    x: Math.min(1, Math.max(0, 1 - (now - time) / DAY)) * WIDTH,
    y: HEIGHT - EDGE - (span ? (height - low) / span : bars ? 0 : 0.5) * (HEIGHT - 2 * EDGE),
  }))
  if (bars) return { line: '', area: barsPath(spots) }
  const line = loggingType === 'Setpoint' ? stepsPath(spots) : curvePath(spots)
  return { line, area: `${line}V${HEIGHT}H${spots[0]!.x.toFixed(1)}z` }
}

function barsPath(spots: Spot[]): string {
  const width = Math.max(1, (WIDTH / spots.length) * 0.8)
  return spots
    .map(
      ({ x, y }) =>
        `M${at({ x: x - width, y: HEIGHT })}V${y.toFixed(1)}h${width.toFixed(1)}V${HEIGHT}z`,
    )
    .join('')
}

/** What was set last still holds. */
const stepsPath = ([first, ...rest]: Spot[]): string =>
  `M${at(first!)}${rest.map(({ x, y }) => `H${x.toFixed(1)}V${y.toFixed(1)}`).join('')}H${WIDTH}`

function curvePath(spots: Spot[]): string {
  const tension = 0.15
  const pull = (spot: Spot, from: Spot, to: Spot) =>
    at({ x: spot.x + (to.x - from.x) * tension, y: spot.y + (to.y - from.y) * tension })
  return spots.reduce((path, spot, place) => {
    const before = spots[place - 1]
    if (!before) return `M${at(spot)}`
    const start = pull(before, spots[place - 2] ?? before, spot)
    const end = pull(spot, spots[place + 1] ?? spot, before)
    return `${path}C${start} ${end} ${at(spot)}`
  }, '')
}
