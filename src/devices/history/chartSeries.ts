import type { ChartDataset, Point } from 'chart.js'
import { channelsOf } from '../widgets/colors'
import { heightOf, plotted, pointsOf, type ValueHistory } from './valueHistory'

export interface SeriesLook {
  /** Named in the legend and beside the pointer. */
  label?: string
  /** `#rrggbb` or `rgb(r, g, b)`; blue if there is none. */
  color?: string | null
  /** Each point has a dot, unless there are so many that they would run together. */
  dots?: boolean
}

const BLUE = 'rgb(59, 130, 246)'
const MOST_DOTS = 120
/** Carries the lower edge of the band between minimum and maximum; nobody is told of it. */
export const LOWER_EDGE = 'Min'

export const isBars = ({ loggingType }: ValueHistory) => loggingType === 'Counter'

/** What a chart draws of a history up to `end`, by the way in which the value is logged. */
export function chartSeries(
  history: ValueHistory,
  end: number,
  { label, color, dots: wantsDots }: SeriesLook = {},
): ChartDataset<'line' | 'bar', Point[]>[] {
  const { loggingType } = history
  const points = pointsOf(history)
  const dots = wantsDots && points.length <= MOST_DOTS
  const line = color || BLUE
  const fill = (opacity: number) =>
    `rgba(${(channelsOf(line) ?? [59, 130, 246]).join(', ')}, ${opacity})`
  const along = (height: (point: (typeof points)[number]) => number | null) =>
    points.map((point) => ({ x: Date.parse(point.timestamp), y: height(point) as number }))
  const data = along((point) => plotted(point, loggingType))

  if (isBars(history)) {
    const bars = { backgroundColor: fill(0.7), borderColor: line, borderWidth: 1 }
    return [{ type: 'bar', label: label || 'Delta', data, ...bars, barThickness: 'flex' }]
  }

  const drawn = { type: 'line', borderColor: line, backgroundColor: fill(0.5) } as const
  if (loggingType === 'Setpoint') {
    // What was set last still holds.
    const last = data.at(-1)
    const held = last && last.x < end ? [...data, { x: end, y: last.y }] : data
    const radius = held.map((_, place) => (place < data.length ? 3 : 0))
    const steps = { stepped: 'before', pointRadius: radius, pointHoverRadius: 5 } as const
    return [{ ...drawn, label: label || 'Setpoint', data: held, borderWidth: 2, ...steps }]
  }

  const curve = { ...drawn, label: label || 'Value', data, tension: 0.3 }
  if (loggingType !== 'Analog') return [{ ...curve, pointRadius: dots ? 3 : 0 }]

  const average = { ...curve, borderWidth: 2, pointRadius: dots ? 2 : 0, pointHoverRadius: 4 }
  const first = points[0]
  if (heightOf(first?.min) === null || heightOf(first?.max) === null) return [average]
  const edge = { type: 'line', borderWidth: 0, pointRadius: 0, pointHoverRadius: 0 } as const
  return [
    average,
    {
      ...edge,
      label: 'Range (Min-Max)',
      data: along(({ max }) => heightOf(max)),
      backgroundColor: fill(0.2),
      fill: '+1',
      tension: 0.3,
    },
    { ...edge, label: LOWER_EDGE, data: along(({ min }) => heightOf(min)), tension: 0.3 },
  ]
}
