/*
 * Checks the helpers that turn a weather report into short texts, then mounts the card with
 * `apiJson` mocked, so the tests choose each response. The clock is fake and starts on the last
 * evening of February, which lets labels cross into a new day and month and lets time move on by
 * hand. Tests of the card wait with `flushPromises` before they read its text, because a response
 * arrives asynchronously.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setHubLink } from '@/core/hubEvents'
import { apiJson } from '@/core/transport'
import { dayLabel, hourLabel, formatPercent, shortenText, formatWhole } from './weather'
import WeatherCard from './WeatherCard.vue'

vi.mock('@/core/transport', () => ({ apiJson: vi.fn() }))

/**
 * A date and time without a zone is read as local time, and the labels are formatted in local time
 * too, so the expected texts don't depend on the machine's time zone.
 */
const seconds = (date: string) => new Date(date).getTime() / 1000

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-02-28T22:30') })
  // Also drops the responses that an earlier test has set. Otherwise its calls would count in
  // `toHaveBeenCalledTimes(1)`.
  vi.mocked(apiJson).mockReset()
})
afterEach(() => vi.useRealTimers())

test('numbers are rounded, and there is no minus zero', () => {
  // `Math.round` rounds halves up, not away from zero, so -2.5 gives -2 but 2.5 gives 3.
  expect([-0.4, -2.5, 2.5, 21.5, undefined].map(formatWhole)).toEqual(['0', '-2', '3', '22', '–'])
  expect([0.004, 0.125].map(formatPercent)).toEqual(['0', '13'])
})

test('hours and days have short names, such as "Tomorrow"', () => {
  expect(hourLabel(seconds('2026-02-28T23:00'))).toBe('23:00')
  expect(hourLabel(seconds('2026-03-01T03:00'))).toBe('Sun 03:00')
  const days = ['2026-02-28T12:00', '2026-03-01T12:00', '2026-03-02T12:00']
  expect(days.map((day) => dayLabel(seconds(day)))).toEqual(['Today', 'Tomorrow', 'Monday'])
})

test('a long alert text is shortened', () => {
  expect(shortenText('x'.repeat(150))).toHaveLength(150)
  // The limit counts only the kept characters: 151 become 150 plus three dots, which is longer
  // than the input.
  expect(shortenText('x'.repeat(151))).toBe(`${'x'.repeat(150)}...`)
})

const report = (temperature: number) => ({
  current: { temperature, feelsLike: 1, humidity: 60, windSpeed: 2, description: 'mist', icon: '' },
  daily: [{ dt: seconds('2026-02-28T12:00'), icon: '', description: 'rain', pop: 0.4, tempMax: 9 }],
})
const card = (config: object) =>
  mount(WeatherCard, { props: { widget: {} as never, config: { ...config } } })

test('a card requests the report once, and again every 15 minutes', async () => {
  vi.mocked(apiJson).mockResolvedValue(report(7.5))
  const weather = card({})
  await flushPromises()
  expect(apiJson).toHaveBeenCalledTimes(1)
  expect(weather.text()).toContain('8°')
  expect(weather.text()).toContain('💧 40%')
  vi.mocked(apiJson).mockResolvedValue(report(3))
  // The async variant also lets promises settle between timers, so the second response can reach
  // the card before its text is read.
  await vi.advanceTimersByTimeAsync(15 * 60_000)
  expect(weather.text()).toContain('3°')
  weather.unmount()
  vi.mocked(apiJson).mockClear()
  // An hour spans four intervals, so a timer that outlived the card would show up as a call.
  await vi.advanceTimersByTimeAsync(60 * 60_000)
  expect(apiJson).not.toHaveBeenCalled()
})

test('after a failure, the report is requested again when the hub is back', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.mocked(apiJson).mockRejectedValueOnce(new Error('Out of reach'))
  const weather = card({ compactMode: true, showForecast: true })
  await flushPromises()
  expect(weather.text()).toContain('Out of reach')
  expect(weather.text()).not.toContain('Forecast')
  vi.mocked(apiJson).mockResolvedValue(report(12))
  // No time has passed on the fake clock, so the new report can only come from this event and not
  // from the 15-minute timer.
  setHubLink('socket', true)
  await flushPromises()
  expect(weather.text()).toContain('12°')
})

test('when a phone wakes up after a long time, the report is requested again', async () => {
  vi.mocked(apiJson).mockResolvedValue(report(21))
  const weather = card({})
  await flushPromises()
  vi.mocked(apiJson).mockClear()
  // After a short disconnect the report is still recent, so it isn't requested again.
  setHubLink('socket', true)
  expect(apiJson).not.toHaveBeenCalled()
  // The device wakes up after hours. Its timers didn't run meanwhile, so the reconnect has to
  // refresh the report.
  vi.setSystemTime(new Date('2026-03-01T06:30'))
  // Setting the system time fires no timers. The clock is now eight hours ahead, and the report of
  // 21 degrees is out of date.
  vi.mocked(apiJson).mockResolvedValue(report(-3))
  setHubLink('socket', true)
  await flushPromises()
  expect(weather.text()).toContain('-3°')
  weather.unmount()
})

test('a report with missing parts is shown without them', async () => {
  vi.mocked(apiJson).mockResolvedValue({
    current: { temperature: 4, icon: null },
    daily: [null, { dt: seconds('2026-02-28T12:00') }],
    alerts: [{ event: 'Storm', start: seconds('2026-03-01T10:00'), end: null }, null],
  })
  const weather = card({})
  await flushPromises()
  expect(weather.text()).toContain('Today')
  // The lookahead rejects a separator after the start time, which would mean that the missing end
  // was joined in as well.
  expect(weather.text()).toMatch(/Storm\s*Mar 1, 10:00(?! -)/)
})
