/*
 * Covers the history feature from the pure functions that shape points to mounted charts, tiles
 * and timelines. No request reaches a hub: the mocked `apiJson` returns promises that stay
 * pending, and puts their resolvers into `answers` in the order of the requests. A test therefore
 * decides when each response arrives, and counts `requestedPaths` to see what was loaded. The
 * clock is fake and starts at `NOW`, so reload timers run only when a test advances them.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { LineElement } from 'chart.js'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, reactive } from 'vue'
import { setHubLink } from '@/core/hubEvents'
import { apiJson } from '@/core/transport'
import { isPageCovered } from '@/ui/useIsVisible'
import { normalizeDevice, normalizeDeviceValue } from '../model/normalizers'
import { Chart } from './chartLibrary'
import { chartSeries } from './chartSeries'
import HistoryChart from './HistoryChart.vue'
import SetpointTimeline from './SetpointTimeline.vue'
import { sparklineShape } from './sparkline'
import { tickText, timeTicks } from './timeAxis'
import { useValueHistory } from './useValueHistory'
import ValueSparkline from './ValueSparkline.vue'
import ValueTile from './ValueTile.vue'
import {
  intervalStarts,
  loadLastDay,
  pointsOf,
  formatReading,
  type ValueHistory,
} from './valueHistory'

// Vitest moves this call above the imports, so the modules under test get the mocked transport as
// well.
vi.mock('@/core/transport', () => ({ apiJson: vi.fn(), isHubUnavailable: () => true }))

/**
 * In the month before this date, no country changes its clocks, so the tests work in any time zone.
 */
const NOW = Date.parse('2026-02-10T12:00:00Z')
const HOUR = 3_600_000
const ago = (hours: number, rest: object = {}) => ({
  timestamp: new Date(NOW - hours * HOUR).toISOString(),
  ...rest,
})

/**
 * `answers[n]` belongs to the request at `requestedPaths()[n]`. Passing a rejected promise to it
 * makes that request fail.
 */
let answers: ((answer: unknown) => void)[] = []
const requestedPaths = () => vi.mocked(apiJson).mock.calls.map(([path]) => path)

beforeEach(() => {
  vi.useFakeTimers({ now: NOW })
  setActivePinia(createPinia())
  answers = []
  vi.mocked(apiJson)
    .mockReset()
    .mockImplementation(() => new Promise((resolve) => answers.push(resolve)))
})
afterEach(() => void vi.useRealTimers())

// The unit decides how 1 and 0 are read: without one they are `On` and `Off`, with one they are
// numbers.
test.each([
  [null, null, '—'],
  ['on', null, 'On'],
  [1, null, 'On'],
  [0, null, 'Off'],
  [0, '°C', '0.0'],
  [1, '%', '1.0'],
  [21.25, '°C', '21.3'],
  ['armed_home', null, 'armed_home'],
])('%j with the unit %s is shown as %s', (value, unit, text) =>
  expect(formatReading(value, unit, () => 1)).toBe(text),
)

test('invalid points in a response are ignored', () => {
  const data = [{ timestamp: 'yesterday' }, null, ago(1, { value: 3 })]
  expect(pointsOf({ data } as ValueHistory)).toEqual([data[2]])
  // A body without a list of points, such as an HTML page, gives an empty list instead of an
  // error.
  expect(pointsOf({ data: '<html>' } as never)).toEqual([])
  expect(pointsOf(null)).toEqual([])
})

const heights = (history: ValueHistory) =>
  chartSeries(history, NOW - 24 * HOUR, NOW).map(({ label, data }) => [
    label,
    data.map(({ y }) => y),
  ])

test('the logging type decides which lines or bars a chart has', () => {
  // Only the first point has a minimum and a maximum, so the edges of the band are null from the
  // second point on.
  const data = [ago(2, { avg: 20, min: 19, max: 22 }), ago(1, { value: 21 })]
  expect(heights({ loggingType: 'Analog', data })).toEqual([
    // The line is extended to the end, because the last reading is still valid.
    ['Value', [20, 21, 21]],
    ['Range (Min-Max)', [22, null, null]],
    ['Min', [19, null, null]],
  ])
  // The first point alone decides whether there is a band. In reverse order it has no minimum, so
  // only the main line is left.
  expect(heights({ loggingType: 'Analog', data: data.toReversed() })).toHaveLength(1)
  // A counter point without a delta counts as 0, and bars aren't extended to the end as lines are.
  expect(heights({ loggingType: 'Counter', data: [ago(2, { delta: 3 }), ago(1)] })).toEqual([
    ['Delta', [3, 0]],
  ])
  const steps = {
    loggingType: 'Setpoint',
    data: [ago(2, { value: true }), ago(1, { value: false })],
  }
  expect(heights(steps)).toEqual([['Setpoint', [1, 0, 0]]])
  // Without a logging type, the average isn't plotted, so the first height is null.
  expect(heights({ data })).toEqual([['Value', [null, 21, 21]]])
})

test('states are drawn in steps, and a single reading as a dot', () => {
  const lineOf = (history: ValueHistory) => chartSeries(history, NOW - 24 * HOUR, NOW)[0]!
  // The first reading is 30 hours old, which is before the chart's start, so its point has to be
  // moved to the left edge.
  const door = [ago(30, { value: false }), ago(2, { value: true }), ago(1, { value: false })]
  for (const loggingType of ['Digital', 'Setpoint', undefined]) {
    const line = lineOf({ loggingType, data: door })
    expect(line).toMatchObject({ stepped: 'before' })
    expect(line.data[0], 'within the period').toEqual({ x: NOW - 24 * HOUR, y: 0 })
  }
  const measured = [ago(3, { value: 20 }), ago(2, { value: 21 })]
  // Two readings give three radii, because the point that extends the line to the end has its own,
  // which is 0.
  expect(lineOf({ data: measured })).toMatchObject({ stepped: false, pointRadius: [0, 0, 0] })
  expect(lineOf({ data: measured.slice(1) })).toMatchObject({ pointRadius: [3, 0] })
})

/** Long gaps, and several readings within a short time. */
const uneven = [24, 12, 11.9, 11.8, 1, 0.9].map((hours, place) =>
  ago(hours, { value: [20, 20, 29, 20, 21, 25][place] }),
)
/**
 * The first number has no predecessor and is compared with itself. Equal neighbours count as
 * rising.
 */
const isRising = (numbers: number[]) =>
  numbers.every((number, place) => number >= (numbers[place - 1] ?? number))

test('a curve never runs backwards or leaves the range of its readings', () => {
  const [line] = chartSeries({ loggingType: 'Analog', data: uneven }, NOW - 24 * HOUR, NOW)
  const points = line!.data.map(({ x, y }) => ({ x: (x! - NOW) / HOUR, y: y! }))
  // Chart.js limits control points to the chart area. This area is far larger than the data, so
  // that the limit can't hide a curve that overshoots.
  const area = { left: -1000, right: 1000, top: -1000, bottom: 1000 }
  // The defaults carry the interpolation mode set in `chartLibrary`, so the check depends on that
  // setting.
  const options = { ...Chart.defaults.elements.line, ...line }
  const curve = Object.assign(new LineElement({} as never), { options, points })
  curve.updateControlPoints(area as never, 'x' as never)
  const drawnPoints = points as unknown as Record<'x' | 'cp1x' | 'cp2x' | 'cp1y' | 'cp2y', number>[]
  // The first point has no control point before it and the last has none after it, so their own
  // `x` stands in.
  expect(isRising(drawnPoints.flatMap(({ cp1x, x, cp2x }) => [cp1x ?? x, x, cp2x ?? x]))).toBe(true)
  const heights = drawnPoints.flatMap(({ cp1y, cp2y }) => [cp1y, cp2y]).filter(Number.isFinite)
  // Makes sure that control points were calculated at all. Six readings and the extension make
  // seven points with 12 control points between them.
  expect(heights.length).toBeGreaterThan(uneven.length)
  expect([Math.min(...heights), Math.max(...heights)]).toEqual([20, 29])

  const { line: path } = sparklineShape(uneven, 'Analog', NOW)
  // The final `H240` has no y. Without it the numbers alternate, with x at even places and y at
  // odd ones.
  const numbers = path
    .replace(/H240$/, '')
    .match(/-?[\d.]+/g)!
    .map(Number)
  expect(isRising(numbers.filter((_, place) => place % 2 === 0))).toBe(true)
  const across = numbers.filter((_, place) => place % 2 === 1)
  // The highest reading is drawn at 2 and the lowest at 38, which is the height of 40 less the
  // margin.
  expect([Math.min(...across), Math.max(...across)]).toEqual([2, 38])
})

test('after a gap, the bar of a counter covers the usual interval, and at most a day', () => {
  const startHours = (...hours: number[]) => intervalStarts(hours.map((hour) => hour * HOUR))
  expect(startHours(100)).toEqual([76 * HOUR])
  // The gap from 48 to 120 is 72 hours, but the bar at 120 starts at 96, one day earlier.
  expect(startHours(24, 48, 120, 144)).toEqual([0, 24, 96, 120].map((hour) => hour * HOUR))
  expect(startHours(1, 2, 3, 3.5)).toEqual([0, 1, 2, 3].map((hour) => hour * HOUR))
})

test('a sparkline has bars, steps or a curve, and is empty without points', () => {
  const points = [ago(24, { value: 1, delta: 1 }), ago(12, { value: 3, delta: 3 })]
  expect(sparklineShape([], 'Analog', NOW)).toEqual({ line: '', area: '' })
  // The reading from 12 hours ago is at half the width, 120. The line stays at the old height
  // until there, then jumps.
  expect(sparklineShape(points, 'Setpoint', NOW).line).toBe('M0.0 38.0H120.0V2.0H240')
  expect(sparklineShape(points, 'Counter', NOW).area.match(/M/g)).toHaveLength(2)
  // Equal readings have no span to scale by, so the line runs at half the height, 20.
  expect(sparklineShape([ago(24, { value: 5 }), ago(0, { value: 5 })], '', NOW).line).toMatch(
    /^M0.0 20.0C.* 240.0 20.0H240$/,
  )
})

test('the time axis has ticks at round times, and shows each date once', () => {
  const start = new Date(2026, 2, 9, 13, 20).getTime()
  const ticks = timeTicks(start, start + 24 * HOUR, 8).map(({ value }) => value)
  // Steps of two hours would give 12 ticks, more than the 8 allowed, so the step is three hours
  // and the first tick after 13:20 is at 15:00.
  expect(ticks.map((mark) => new Date(mark).getHours())).toEqual([15, 18, 21, 0, 3, 6, 9, 12])
  const texts = ticks.map((mark, place) => tickText(mark, ticks[place - 1], false))
  // Only the first tick and the one at midnight, at place 3, show a date.
  expect(texts.filter(Boolean)).toHaveLength(2)
  expect(texts[3]).not.toBe('')
  expect(timeTicks(NOW, NOW, 5).length).toBeLessThan(2)
})

test('in a bar chart, too, the grid line of a day is at its beginning', () => {
  const brush: Record<string | symbol, unknown> = {}
  const context = new Proxy(brush, {
    // Properties that were set are returned as they are. Any other name gives a function whose
    // result has a width, which is enough for measuring text.
    get: (set, name) => set[name] ?? (() => ({ width: 10 })),
  })
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockImplementation(function (this: unknown) {
    // Chart.js accepts a context only if its `canvas` is the element it was requested from.
    brush.canvas = this
    return context as never
  })
  vi.spyOn(Chart.defaults, 'responsive', 'get').mockReturnValue(false)
  const history = { loggingType: 'Counter', data: [ago(30, { delta: 2 }), ago(2, { delta: 3 })] }
  const props = { history, valueId: 'water', period: '7d' }
  const chart = mount(HistoryChart, { props, attachTo: document.body })
  const { x } = Chart.getChart(chart.get('canvas').element)!.scales
  // Chart.js shifts the grid lines of bar charts by half a step by default, which would move them
  // away from the start of the day.
  expect(x!.options).toMatchObject({ grid: { offset: false } })
  chart.unmount()
  vi.restoreAllMocks()
})

test('a late response for the previous period is ignored', async () => {
  const { history, loading, error, load } = effectScope().run(useValueHistory)!
  void load('a/b', '30d')
  const [path] = requestedPaths()
  // The slash in the id has to be encoded, or it would split the path. The start is 30 days before
  // `NOW`.
  expect(path).toMatch(/^\/values\/a%2Fb\/history\?start=2026-01-11T12%3A00%3A00.000Z&end=/)
  void load('a/b', '1h')
  // The newer request is answered first, so the older response arrives last and would win if it
  // weren't ignored.
  answers[1]!({ unit: 'new' })
  answers[0]!({ unit: 'old' })
  await flushPromises()
  expect(history.value).toEqual({ unit: 'new' })
  expect(loading.value).toBe(false)

  void load('a/b', '6h')
  answers[2]!(Promise.reject(new Error('The recorder is off')))
  await flushPromises()
  expect([history.value, error.value]).toEqual([null, 'The recorder is off'])

  // Connecting to the hub repeats the failed request, and its success clears the error.
  setHubLink('socket', true)
  answers[3]!({ unit: 'back' })
  await flushPromises()
  expect([history.value, error.value]).toEqual([{ unit: 'back' }, null])
})

// A string is formatted as a number only if all of it is numeric, so `21.5 or so` stays as it is.
test.each([
  [21.456, '21.5'],
  ['21.456', '21.5'],
  ['21.5 or so', '21.5 or so'],
  [' ', ''],
  [true, 'On'],
])('on the charts page the reading %j is shown as %j', (value, text) => {
  const deviceValue = normalizeDeviceValue({ id: 'it', name: 'It', value, loggingType: 'Analog' })
  const props = { deviceValue, numeric: true }
  const tile = mount(ValueTile, { props, global: { stubs: { ValueSparkline: true } } })
  expect(tile.get('span.font-semibold.leading-8').text()).toBe(text)
})

test('sparklines load a few at a time, and not at all once they are unmounted', async () => {
  const abortedRequest = new AbortController()
  const loads = ['1', '2', '3', '4', '5', '6'].map((id) =>
    loadLastDay(id, id === '5' ? abortedRequest.signal : new AbortController().signal),
  )
  // Four requests run at once, so 5 and 6 are still waiting. When the first one fails, its place
  // goes to 6, because 5 has been aborted.
  expect(requestedPaths()).toHaveLength(4)
  abortedRequest.abort()
  answers[0]!(Promise.reject(new Error('Gone')))
  await flushPromises()
  expect(requestedPaths()).toHaveLength(5)
  expect(requestedPaths()[4]).toContain('/values/6/')
  answers.forEach((answer) => answer({ data: [ago(1)] }))
  // Failed and aborted loads resolve to an empty list instead of rejecting.
  expect((await Promise.all(loads)).map((points) => points.length)).toEqual([0, 1, 1, 1, 0, 1])
})

test('a sparkline that stays open is reloaded regularly', async () => {
  const view = mount(ValueSparkline, { props: { valueId: 'watts' } })
  answers[0]!({ data: [ago(6, { value: 1 })] })
  await flushPromises()
  vi.advanceTimersByTime(HOUR / 6)
  expect(requestedPaths()).toHaveLength(2)
  answers[1]!({})
  await flushPromises()
  // A tablet's timers stop while it sleeps. When it wakes and reconnects, the sparkline has to
  // reload.
  vi.setSystemTime(NOW + 8 * HOUR)
  setHubLink('socket', true)
  expect(requestedPaths()).toHaveLength(3)
  answers[2]!({})
  view.unmount()
  vi.advanceTimersByTime(HOUR)
  expect(requestedPaths()).toHaveLength(3)
})

test('the timeline of a device that reports often is reloaded at intervals, and only while it is visible', async () => {
  const { deviceValues } = reactive(
    normalizeDevice({
      id: 'plug',
      values: [
        { id: 'on', valueKey: 'on_off', loggingType: 'Setpoint', value: true },
        { id: 'watts', valueKey: 'active_power', loggingType: 'Analog', value: 4, unit: 'W' },
        { id: 'rssi', valueKey: 'rssi', loggingType: 'None', value: 4 },
      ],
    }),
  )
  const view = mount(SetpointTimeline, {
    props: { deviceValues: deviceValues!, deviceId: 'plug' },
  })
  const reportWatts = async (value: number) => {
    deviceValues![1]!.currentValue = value
    await nextTick()
  }
  // The value with the logging type `None` isn't requested.
  expect(requestedPaths()).toHaveLength(2)
  await reportWatts(5)
  await reportWatts(6)
  answers.forEach((answer) => answer({ data: [ago(6, { value: true, source: 'scene' })] }))
  await flushPromises()
  expect(view.text()).toContain('active_power6 W')
  expect(view.findAll('[style*="background"]')).toHaveLength(4)
  await reportWatts(7)
  // A new report changes the text at once, but the history is requested again only after a delay.
  expect(requestedPaths()).toHaveLength(2)
  vi.advanceTimersByTime(3000)
  expect(requestedPaths()).toHaveLength(4)
  // The old timeline stays visible while the reload is still unanswered.
  expect(view.findAll('[style*="background"]')).toHaveLength(4)

  // This ref is shared by the whole module, so it has to be set back to false. Uncovering the page
  // then sends the two postponed requests at once.
  isPageCovered.value = true
  await reportWatts(8)
  vi.advanceTimersByTime(HOUR)
  expect(requestedPaths()).toHaveLength(4)
  isPageCovered.value = false
  await nextTick()
  expect(requestedPaths()).toHaveLength(6)

  deviceValues![2]!.currentValue = 9
  // Neither the last report nor responses that arrive after unmounting may start another reload.
  view.unmount()
  answers.forEach((answer) => answer({}))
  await flushPromises()
  vi.advanceTimersByTime(60_000)
  expect(requestedPaths()).toHaveLength(6)
})
