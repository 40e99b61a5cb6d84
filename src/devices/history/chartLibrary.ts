import {
  BarController,
  BarElement,
  CategoryScale,
  Chart,
  Filler,
  Legend,
  LinearScale,
  LineController,
  LineElement,
  PointElement,
  Tooltip,
} from 'chart.js'

/*
 * The charting library with what the program draws, and nothing more. It is heavy: only components
 * that are loaded when a chart is first shown may import this.
 */
Chart.register(
  BarController,
  BarElement,
  CategoryScale,
  Filler,
  Legend,
  LinearScale,
  LineController,
  LineElement,
  PointElement,
  Tooltip,
)
Chart.defaults.animation = false
// With readings at uneven intervals, other curves can run backwards or show values that were never
// measured.
Chart.defaults.elements.line.cubicInterpolationMode = 'monotone'

export { Chart }
