/*
 * Checks how readings become strip segments, colours and texts, using fixed inputs and no
 * rendering. `segmentsOf` runs the builder on a period from 1000 to 2000, so 10 ms is one percent,
 * and puts `unknown` in place of a value without data.
 */
import { expect, test } from 'vitest'
import type { DeviceValue } from '../model/types'
import {
  buildTimelineSegments,
  durationText,
  timelineSegmentColor,
  timelineSegmentLabel,
} from './timeline'

const accent = 'rgb(250, 204, 21)'
const grey = '#6b7280'

/**
 * The accent has spaces, but blended colours have none, so level 400, clamped to 100, gives
 * `rgb(250,204,21)`. Brightness 50 lies midway between grey and accent: red is 107 + 143 × 0.5 =
 * 178.5, rounded to 179.
 */
const colorCases: [Partial<DeviceValue>, unknown, string][] = [
  [{ valueKey: 'binary_sensor_alarm__alarm', loggingType: 'Digital' }, true, 'rgb(220, 38, 38)'],
  [{ valueKey: 'armed', loggingType: 'Digital' }, 'true', 'rgb(34, 197, 94)'],
  [{ valueKey: 'Occupancy', loggingType: 'Digital' }, 1, 'rgb(168, 85, 247)'],
  [{ valueKey: 'state', loggingType: 'Digital' }, 'on', grey],
  [{ valueKey: 'state' }, 'on', accent],
  [{ valueKey: 'on_off' }, false, grey],
  [{ valueKey: 'power', unit: 'W' }, 40, '#3b82f6'],
  [{ valueKey: 'brightness' }, 0, grey],
  [{ valueKey: 'brightness' }, 50, 'rgb(179,159,75)'],
  [{ valueKey: 'level' }, 400, 'rgb(250,204,21)'],
  [{ valueKey: 'color' }, '#ABCDEF', '#ABCDEF'],
  [{ valueKey: 'rgb' }, [255, 128, 0, 3], '#ff8000'],
  [{ valueKey: 'rgb' }, 'warm', '#facc15'],
  [{ valueKey: 'color_temp' }, 1800, 'rgb(245,158,11)'],
  [{ valueKey: 'color_temp' }, null, 'rgb(162,146,115)'],
  [{ valueKey: 'position' }, 20, '#3b82f6'],
  [{ valueKey: 'unlock' }, true, accent],
  [{ valueKey: 'unlock' }, false, grey],
]
test.each(colorCases)('%o with the value %j has the colour %s', (value, reading, color) =>
  expect(timelineSegmentColor(value as DeviceValue, reading, accent)).toBe(color),
)

const at = (time: number, value: unknown) => ({ timestamp: new Date(time).toISOString(), value })
const segmentsOf = (...points: [number, unknown][]) =>
  buildTimelineSegments(
    points.map(([time, value]) => at(time, value)),
    1000,
    2000,
    () => accent,
  ).map(({ value, startPct, widthPct, noData }) => [noData ? 'unknown' : value, startPct, widthPct])

test('segments fill the whole period, even if points lie outside of it', () => {
  expect(segmentsOf()).toEqual([['unknown', 0, 100]])
  expect(segmentsOf([1250, true], [1500, false])).toEqual([
    ['unknown', 0, 25],
    [true, 25, 25],
    [false, 50, 50],
  ])
  // `a` is over before the period and `e` begins after it, so both are dropped. `b` is cut to
  // start at 1000. `c` has no duration because `d` has the same timestamp, so the later point
  // wins.
  expect(segmentsOf([200, 'a'], [500, 'b'], [1500, 'c'], [1500, 'd'], [2500, 'e'])).toEqual([
    ['b', 0, 50],
    ['d', 50, 50],
  ])
})

test('a segment has a label with its value, and its duration', () => {
  const label = (value: unknown, of: Partial<DeviceValue>, noData = false) =>
    timelineSegmentLabel({ value, noData } as never, { valueKey: 'x', ...of } as DeviceValue)
  expect(label(21.6, { unit: '°C' })).toBe('22 °C')
  expect(label('#ff00aa', { valueKey: 'Color' })).toBe('#FF00AA')
  expect(label(1, {})).toBe('On')
  expect(label(null, {}, true)).toBe('No prior data')
  // Minutes are rounded to integers, so 90 s becomes `2m`. Hours and days keep one decimal: 8100 s
  // is 2.25 h, shown as `2.3h`.
  const seconds = [42, 90, 8100, 129_600]
  expect(seconds.map((time) => durationText(time * 1000))).toEqual(['42s', '2m', '2.3h', '1.5d'])
})
