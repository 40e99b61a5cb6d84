/*
 * Checks the automation badges from the pure time format up to the mounted component. The
 * countdowns run in an effect scope with fake timers, so each test moves the clock itself and can
 * count the timers that are left. Bindings come from a mocked `apiJson`, while live states arrive
 * as hub events, and a badge's title combines both. The last test drives the store directly and
 * holds back the answers to see how many requests run at once.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { dispatchHubEvent } from '@/core/hubEvents'
import { apiJson } from '@/core/transport'
import AutomationBadges from './AutomationBadges.vue'
import { formatCountdown, useIsoCountdown, useSecondsCountdown } from './countdown'
import { useDeviceAutomationsStore } from './useDeviceAutomationsStore'

vi.mock('@/core/transport', () => ({ apiJson: vi.fn() }))

beforeEach(() => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
})
afterEach(() => {
  vi.mocked(apiJson).mockReset()
  vi.useRealTimers()
})

// `59_001` shows the rounding up: it counts as 60 seconds and therefore carries into the minutes.
test.each([
  [0, '0:00'],
  [-5, '0:00'],
  [Number.NaN, '0:00'],
  [500, '0:01'],
  [59_001, '1:00'],
  [61_000, '1:01'],
  [3_600_000, '1:00:00'],
  [3_909_000, '1:05:09'],
  [36_000_000, '10:00:00'],
])('%d ms are shown as %s', (ms, text) => expect(formatCountdown(ms)).toBe(text))

// In the first case the shown time falls from 10 to 8 while 10 is still reported. At the third
// tick the difference is 2 seconds, more than the allowed 1.5, so 10 is shown again. In the last
// case the two trailing spaces separate two empty texts.
test.each([
  [
    'a report that doesn’t change is shown again after two seconds',
    [10, 10, 10, 10],
    '0:10 0:09 0:08 0:10',
  ],
  ['a report every second', [10, 9, 8], '0:10 0:09 0:08'],
  ['a timer that was restarted', [9, 8, 60], '0:09 0:08 1:00'],
  ['a timer that ends, and one that is missing', [1, 0, null], '0:01  '],
])('a countdown continues between reports: %s', (_, reports, texts) => {
  const scope = effectScope()
  let place = 0
  const text = scope.run(() => useSecondsCountdown(() => reports[place]))!
  const shownTexts = [text.value]
  // The next report is in place before the clock moves, because the countdown reads its source
  // only at a tick.
  while (++place < reports.length) {
    vi.advanceTimersByTime(1000)
    shownTexts.push(text.value)
  }
  expect(shownTexts.join(' ')).toBe(texts)
  scope.stop()
  // Stopping the scope must clear the interval, or each unmounted badge would leave a timer
  // running.
  expect(vi.getTimerCount()).toBe(0)
})

test('the countdown to a past time is 0:00, and without a time it is empty', () => {
  const scope = effectScope()
  const texts = scope.run(() =>
    ['2020-01-01T00:00:00Z', ''].map((time) => useIsoCountdown(() => time)),
  )!
  expect(texts.map(({ value }) => value)).toEqual(['0:00', ''])
  scope.stop()
})

test('badges show what each automation of a device is doing', async () => {
  // This automation is bound twice, the second time with the role `trigger`, but gets one badge.
  const off = {
    automation_id: 'a',
    automation_name: 'Fan off',
    automation_type: 'switch_off_timer',
  }
  vi.mocked(apiJson).mockResolvedValue([
    off,
    { ...off, binding_role: 'trigger' },
    { automation_id: 'b', automation_name: 'Alarm', automation_type: 'binary_sensor_alarm' },
    {
      automation_id: 'c',
      automation_name: 'Wind',
      automation_type: 'shade_wind_protection',
      enabled: false,
    },
  ])
  const badges = mount(AutomationBadges, { props: { deviceId: 'fan' } })
  await flushPromises()
  const titles = () => badges.findAll('[title]').map((badge) => badge.attributes('title'))
  expect(titles()).toEqual(['Fan off (enabled)', 'Alarm (enabled)', 'Wind (disabled)'])

  const report = (valueKey: string, value: unknown) =>
    dispatchHubEvent('value_changed', { deviceId: 'fan', valueKey, value })
  // The end is 91 seconds away and one second passes, which leaves 1:30. The text `'1'` doesn't
  // activate the alarm, whereas the number 1 does further down. A disabled automation stays
  // disabled whatever its value says.
  report('switch_off_timer__timer_active', true)
  report('switch_off_timer__scheduled_off_at', new Date(Date.now() + 91_000).toISOString())
  report('binary_sensor_alarm__alarm', '1')
  report('shade_wind_protection__protection_active', true)
  await vi.advanceTimersByTimeAsync(1000)
  expect(titles()).toEqual(['Fan off (active) — 1:30', 'Alarm (enabled)', 'Wind (disabled)'])
  report('binary_sensor_alarm__alarm', 1)
  report('switch_off_timer__timer_active', false)
  await vi.advanceTimersByTimeAsync(250)
  expect(titles()).toEqual(['Fan off (enabled)', 'Alarm (active)', 'Wind (disabled)'])
  badges.unmount()
  expect(vi.getTimerCount()).toBe(0)
})

test('the automations of each device are loaded once, a few at a time, and not after a sign-out', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const answers: ((list: unknown) => void)[] = []
  vi.mocked(apiJson).mockImplementation(() => new Promise((resolve) => answers.push(resolve)))
  const store = useDeviceAutomationsStore()
  // Four of the ten loads start and six wait. The second call for `d0` joins the load that is
  // already running.
  for (let n = 0; n < 10; n++) void store.fetchDeviceAutomations(`d${n}`)
  void store.fetchDeviceAutomations('d0')
  expect(apiJson).toHaveBeenCalledTimes(4)
  answers[0]!([{ automation_id: 'a' }])
  // An answer that isn't a list is stored as an empty one, so the later fetch of `d1` sends
  // nothing.
  answers[1]!({ error: 'odd' })
  await flushPromises()
  expect(apiJson).toHaveBeenCalledTimes(6)
  expect([store.getDeviceAutomations('d0').length, store.getDeviceAutomations('d1')]).toEqual([
    1,
    [],
  ])
  void store.fetchDeviceAutomations('d1')
  // Clearing makes the running and waiting loads outdated: late answers aren't stored, and the
  // four waiting loads end without a request.
  store.clear()
  answers.forEach((answer) => answer([{ automation_id: 'a' }]))
  await flushPromises()
  expect(apiJson).toHaveBeenCalledTimes(6)
  expect(store.getDeviceAutomations('d5')).toEqual([])
})
