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
 * Registers only those parts of the charting library that the app uses. They are still large, so
 * import this file only from components that are loaded when a chart is first shown.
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
// Readings come at uneven intervals. With the default interpolation, the curve could then run
// backwards or show values that were never measured.
Chart.defaults.elements.line.cubicInterpolationMode = 'monotone'

export { Chart }
