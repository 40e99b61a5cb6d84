/*
 * Checks the functions that turn power and prices into texts, lines, bars and colours. They depend
 * only on their arguments, so most cases are rows of a table with the input and the expected
 * result.
 */
import { expect, it } from 'vitest'
import { amountText, powerText } from '../amounts'
import { readableColor, sourceColor } from '../sourceColor'
import { flowsOf, nodesOf } from './flow'
import { appliesAt, priceBars } from './priceBars'

// The unit is chosen before rounding: 999.6 is below 1000, so it stays in watts although it rounds
// to 1000.
it.each([
  [999.6, 1, '1000 W'],
  [1000, 1, '1.0 kW'],
  [-1250, 2, '-1.25 kW'],
  [null, 2, '– W'],
])('formats %s W with %i decimals as %s', (watts, decimals, text) => {
  expect(powerText(watts, decimals)).toBe(text)
})

// At noon the solar power covers everything: 5200 = 1400 for the home + 1500 exported + 2300 into
// the battery.
it.each([
  ['no data', null, [], ['– W', '0 W', '0 W', ''], ['Solar', 'Grid', 'Home', 'Battery']],
  [
    'a sunny noon',
    { solarPowerW: 5200, gridPowerW: -1500, batteryPowerW: 2300, homePowerW: 1400 },
    ['solar-home 5.2 kW', 'home-grid 1.5 kW', 'home-bat 2.3 kW'],
    ['5.2 kW', '1.5 kW', '1.4 kW', '2.3 kW'],
    ['Solar', 'Export', 'Home', 'Charging'],
  ],
  [
    'an evening',
    { solarPowerW: 0, gridPowerW: 1, batteryPowerW: -300, homePowerW: 301 },
    ['grid-home 1 W', 'bat-home 300 W'],
    ['– W', '1 W', '301 W', '300 W'],
    ['Solar', 'Grid', 'Home', 'Discharging'],
  ],
])('draws the power flow for %s', (_, flow, lines, powers, labels) => {
  expect(flowsOf(flow).map(({ key, power }) => `${key} ${power}`)).toEqual(lines)
  expect(nodesOf(flow).map(({ power }) => power)).toEqual(powers)
  expect(nodesOf(flow).map(({ label }) => label)).toEqual(labels)
})

/**
 * The hours are in local time, like those in the test below, so the results don't depend on the
 * time zone.
 */
const prices = (...all: number[]) =>
  all.map((pricePerKwh, hour) => ({
    timestamp: new Date(2026, 5, 1, hour).toISOString(),
    pricePerKwh,
    currency: '€',
  }))

// For 0 and 0.005 the range is at least 0.01, so the share is 0.5 and the height 20 + 0.5 * 80 =
// 60. Without that minimum, a tiny difference would fill the chart.
it.each([
  ['a usual day', [0.1, 0.2, 0.3], [20, 60, 100], ['bg-good', 'bg-glow-bright', 'bg-bad']],
  ['one price for all hours', [0.2, 0.2], [20, 20], ['bg-good', 'bg-good']],
  ['prices next to nothing', [0, 0.005], [20, 60], ['bg-good', 'bg-glow-bright']],
  ['an hour without a price', [0.1, NaN, 0.3], [20, 100], ['bg-good', 'bg-bad']],
])('draws price bars for %s', (_, all, heights, tones) => {
  const bars = priceBars(prices(...all))
  expect(bars.map(({ height }) => Math.round(height))).toEqual(heights)
  expect(bars.map(({ tone }) => tone)).toEqual(tones)
})

// An hour includes its start but not its end, so at 3:00 the last price, from 2:00, no longer
// applies.
it('finds the price for the current hour', () => {
  const day = prices(1, 2, 3)
  const at = (hour: number, minute: number) => new Date(2026, 5, 1, hour, minute).getTime()
  expect(day.findIndex((price) => appliesAt(price, at(1, 59)))).toBe(1)
  expect(day.findIndex((price) => appliesAt(price, at(3, 0)))).toBe(-1)
})

it('lets only valid colours into a style', () => {
  expect(sourceColor('#F59E0B')).toBe('#F59E0B')
  expect(readableColor('red; background: url(//x)')).not.toContain('url')
  expect(amountText('12', 1)).toBe('–')
})
