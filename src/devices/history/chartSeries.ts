import type { ChartDataset, Plugin, Point } from 'chart.js'
import { parseRgb } from '../widgets/colors'
import {
  isStepped,
  intervalStarts,
  toChartNumber,
  plottedNumber,
  pointsOf,
  type ValueHistory,
} from './valueHistory'

export interface SeriesStyle {
  /** The name in the legend and the tooltip. */
  label?: string
  /** `#rrggbb` or `rgb(r, g, b)`; blue if there is none. */
  color?: string | null
  /**
   * True to draw a dot for each point, unless there are so many that the dots would run together.
   */
  dots?: boolean
}

const BLUE = 'rgb(59, 130, 246)'
const MAX_DOTS = 120
const THIN_BAR_PX = 6
/** The label of the line at the lower edge of the min–max band. The legend leaves it out. */
export const LOWER_EDGE = 'Min'

export const isBarChart = ({ loggingType }: ValueHistory) => loggingType === 'Counter'

/**
 * Returns the datasets for a chart from `start` to `end`. The value's logging type decides what is
 * drawn.
 */
export function chartSeries(
  history: ValueHistory,
  start: number,
  end: number,
  { label, color, dots: wantsDots }: SeriesStyle = {},
): ChartDataset<'line' | 'bar', Point[]>[] {
  const { loggingType } = history
  const points = pointsOf(history)
  const dots = wantsDots && points.length <= MAX_DOTS
  const lineColor = color || BLUE
  const fillColor = (opacity: number) =>
    `rgba(${(parseRgb(lineColor) ?? [59, 130, 246]).join(', ')}, ${opacity})`
  const toPoints = (heightOf: (point: (typeof points)[number]) => number | null) =>
    points.map((point) => ({
      // The first point can be older than `start`. Move it to `start`, because the y axis ignores
      // points outside the chart.
      x: Math.max(start, Date.parse(point.timestamp)),
      y: heightOf(point) as number,
    }))
  /** Extends the line to `end`, because the last reading is still valid. */
  const extendToEnd = (data: ReturnType<typeof toPoints>) => {
    const last = data.at(-1)
    return last && last.x < end ? [...data, { x: end, y: last.y }] : data
  }
  const data = toPoints((point) => plottedNumber(point, loggingType))

  if (isBarChart(history)) {
    return [
      {
        type: 'bar',
        label: label || 'Delta',
        data,
        // Fill thin bars with the colour of their outline. Otherwise outlines and fillings would
        // look like a striped pattern.
        backgroundColor: ({ chart }) =>
          chart.width / data.length < THIN_BAR_PX ? lineColor : fillColor(0.7),
        borderColor: lineColor,
        borderWidth: 1,
      },
    ]
  }

  const isSetpoint = loggingType === 'Setpoint'
  const radius = isSetpoint || dots ? (loggingType === 'Analog' ? 2 : 3) : 0
  const isAlone = (index: number) =>
    [data[index - 1], data[index + 1]].every((next) => typeof next?.y !== 'number')
  const mainSeries: ChartDataset<'line', Point[]> = {
    type: 'line',
    label: label || (isSetpoint ? 'Setpoint' : 'Value'),
    data: extendToEnd(data),
    borderColor: lineColor,
    borderWidth: 2,
    backgroundColor: fillColor(0.5),
    stepped: isStepped(points, loggingType) && 'before',
    // Draw a dot for a reading without neighbours, because no line leads to it.
    pointRadius: [...data.map((_, index) => (isAlone(index) ? 3 : radius)), 0],
    pointHoverRadius: isSetpoint ? 5 : 4,
  }
  const first = points[0]
  const hasBand = toChartNumber(first?.min) !== null && toChartNumber(first?.max) !== null
  if (loggingType !== 'Analog' || !hasBand) return [mainSeries]
  const edgeStyle = { type: 'line', borderWidth: 0, pointRadius: 0, pointHoverRadius: 0 } as const
  return [
    mainSeries,
    {
      ...edgeStyle,
      label: 'Range (Min-Max)',
      data: extendToEnd(toPoints(({ max }) => toChartNumber(max))),
      backgroundColor: fillColor(0.2),
      fill: '+1',
    },
    {
      ...edgeStyle,
      label: LOWER_EDGE,
      data: extendToEnd(toPoints(({ min }) => toChartNumber(min))),
    },
  ]
}

/** Lets each bar cover the time over which its increase was counted. */
export const barWidths: Plugin<'line' | 'bar'> = {
  id: 'barWidths',
  afterDatasetsUpdate(chart) {
    const { type, data: bars } = chart.getDatasetMeta(0)
    const axis = chart.scales.x!
    if (type !== 'bar') return
    const times = (chart.data.datasets[0]!.data as { x: number }[]).map(({ x }) => x)
    const barStarts = intervalStarts(times)
    bars.forEach((bar, index) => {
      const [from, to] = [Math.max(axis.min, barStarts[index]!), times[index]!].map((time) =>
        Math.round(axis.getPixelForValue(time)),
      )
      const width = to! - from!
      const gap = width < THIN_BAR_PX ? 0 : width / 10
      Object.assign(bar, { x: (from! + to!) / 2, width: Math.max(1, width - gap) })
    })
  },
}
