/*
 * Checks the widgets that set a temperature: the geometry of the climate dial, the text of the
 * tiles, and above all when a new target is sent. Time is faked, so a test moves the clock to just
 * before and then exactly to the end of a delay. `testContext.answer` decides how long a request
 * runs and whether it fails, and `reportValue` plays the part of the device. Sending and reporting
 * are separate steps, because the widgets treat them differently.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { blinkDuration, dialTicks, valueAt } from './climate/dial'
import {
  button,
  reportValue,
  sentCommands,
  mountWidget,
  testContext,
  dragOnBar,
} from './widgetTestHelpers'

vi.mock('@/core/transport', () => ({
  apiJson: vi.fn(),
  apiSend: vi.fn(),
  apiClient: { get: vi.fn() },
}))

const dial = { left: 0, top: 0, width: 480, height: 480 }
const range = { min: 7, max: 35, step: 0.5 }

test.each([
  ['its top', 240, 40, range, 21],
  ['the lower left end', 100, 380, range, 7],
  ['the lower right end', 380, 380, range, 35],
  ['just right of the foot', 242, 440, range, 35],
  ['just left of the foot', 238, 440, range, 7],
  ['somewhere between two steps', 150, 60, { min: 16, max: 30, step: 0.5 }, 21.5],
  ['somewhere, in steps of a tenth', 150, 60, { min: 0, max: 1, step: 0.1 }, 0.4],
])('the dial returns the value for %s', (_, clientX, clientY, scale, value) =>
  expect(valueAt({ clientX, clientY }, dial, scale)).toBe(value),
)

// A range of 28 degrees has a line at every second degree, one of 14 degrees at each degree, which
// makes 15 lines from 16 to 30.
test('the lines of the dial are at whole degrees', () => {
  const wideTicks = dialTicks(range)
  expect([wideTicks[0]!.value, wideTicks[1]!.value, wideTicks.at(-1)!.value]).toEqual([7, 9, 35])
  expect(wideTicks.filter(({ major }) => major).map(({ value }) => value)).toEqual([15, 25, 35])
  expect(dialTicks({ min: 16, max: 30, step: 0.5 })).toHaveLength(15)
})

// Going from 50 to 100 percent takes 0.7 s off the period. Above 100 percent it gets no shorter,
// and without heat there is no blinking at all.
test('the heating dot blinks faster the more the device heats', () => {
  expect([null, 0, 50, 100, 300].map(blinkDuration)).toEqual([
    null,
    null,
    '1.30s',
    '0.60s',
    '0.60s',
  ])
})

test('a thermostat is sent the last value of a drag, and shows the reported one', async () => {
  await mountWidget('thermostat', { target_temperature: 18 }, 'control')
  // The bar is vertical and its top is the maximum, so the drag ends at 24, the upper end of
  // `ROOM_RANGE`.
  await dragOnBar('Target temperature', 1, 0.5, 0)
  await vi.advanceTimersByTimeAsync(299)
  expect(sentCommands()).toEqual([])
  await vi.advanceTimersByTimeAsync(1)
  expect(sentCommands()).toEqual([['target_temperature', 24]])
  // The value has been sent but not reported, so the old target is still shown.
  expect(testContext.widget.text()).toContain('18°C')
  await reportValue('target_temperature', 24)
  expect(testContext.widget.text()).toContain('24°C')

  // Both presets are pressed within the 300 ms, so the second replaces the first and 20 is never
  // sent.
  await button('20°').trigger('click')
  await button('22°').trigger('click')
  await vi.advanceTimersByTimeAsync(300)
  expect(sentCommands().slice(1)).toEqual([['target_temperature', 22]])

  // The presets are disabled while a request is running.
  testContext.answer = () => new Promise(() => {})
  await button('17°').trigger('click')
  await vi.advanceTimersByTimeAsync(300)
  expect(button('19°').attributes('aria-disabled')).toBe('true')
  // `aria-disabled` doesn't stop the browser from firing a click, so the widget itself has to
  // ignore this one.
  await button('19°').trigger('click')
  await vi.advanceTimersByTimeAsync(300)
  expect(sentCommands().slice(2)).toEqual([['target_temperature', 17]])
})

test.each(['thermostat', 'climate'])('the tile of a %s has at most two decimals', async (kind) => {
  // The first value is what floating-point arithmetic can make of 21.6. It must not reach the
  // screen with all its digits.
  const values = { target_temperature: 21.599999999999998, current_temperature: 21.4567 }
  expect((await mountWidget(kind, values, 'button')).text()).toContain('21.6°C (21.46°C)')
})

test.each(['thermostat', 'climate'])(
  'a %s that reports only that it is heating shows its full output',
  async (kind) => {
    const values = { target_temperature: 21, heating: true }
    expect((await mountWidget(kind, values, 'control')).text()).toContain('100%')
  },
)

test('steps are sent at once, none is lost during a request, and a refused one is undone', async () => {
  await mountWidget('climate', { setpoint: 21 }, 'control')
  const answers: ((value: unknown) => void)[] = []
  // This is set after mounting, so the queue holds only the requests that the steps cause.
  testContext.answer = () => new Promise((resolve) => answers.push(resolve))
  // The first press is sent at once. The other two raise the target to 22.5 while that request
  // runs, and go out as a single command after its answer.
  for (let press = 0; press < 3; press++) await button('Warmer').trigger('click')
  expect(sentCommands()).toEqual([['setpoint', 21.5]])
  answers.shift()!(null)
  await flushPromises()
  expect(sentCommands()).toEqual([
    ['setpoint', 21.5],
    ['setpoint', 22.5],
  ])
  vi.spyOn(console, 'error').mockReturnValue()
  // Resolving with a rejected promise makes the request fail. The widget then returns to 21.5, the
  // last target that the hub accepted.
  answers.shift()!(Promise.reject(new Error('No route to the valve')))
  await flushPromises()
  expect(testContext.widget.text()).toContain('21.5°C')
})

test('each step continues from the last target, even if the device hasn’t reported it', async () => {
  // Both widgets belong to the same device. `testContext` holds only the second one, so the tile
  // has to be kept here and unmounted at the end.
  const tile = await mountWidget('climate', { target_temperature: 21 }, 'button')
  await mountWidget('climate', { target_temperature: 21 }, 'control')
  const stepUp = async () => {
    await button('Warmer').trigger('click')
    await flushPromises()
    return sentCommands().at(-1)![1]
  }
  expect([await stepUp(), await stepUp()]).toEqual([21.5, 22])
  // Even a minute without a report doesn't make the widget forget the target of 22.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await stepUp()).toBe(22.5)
  // This report is late: 21.5 was the first of the targets sent. It must not set the next step
  // back, which goes from 22.5 to 23.
  await reportValue('target_temperature', 21.5)
  expect(await stepUp()).toBe(23)
  expect(tile.text()).toContain('23°C')
  // If the device then reports its old target, the next step starts from the old target.
  await reportValue('target_temperature', 21)
  expect(await stepUp()).toBe(21.5)
  tile.unmount()
})

test('a step from a target outside the range leads to the end of the range', async () => {
  await mountWidget('thermostat', { target_temperature: 26 }, 'control')
  expect(button('Up').attributes('aria-disabled')).toBe('true')
  // One step down would be 25.5, still above the range, so it is clamped to 24.
  await button('Down').trigger('click')
  expect(sentCommands()).toEqual([['target_temperature', 24]])
})

test('a thermostat without a measured temperature doesn’t show its target as one', async () => {
  // The name contains "Temperature", so a search by name could take the target for a measured
  // value. A measured one would appear in brackets.
  const target = { value: 22, name: 'Target Temperature' }
  expect(
    (await mountWidget('thermostat', { target_temperature: target }, 'button')).text(),
  ).not.toContain('(')
})

test.each([
  ['effective_target', { effective_target: 20, target_temperature: 19 }],
  ['target_temperature', { target_temperature: 20 }],
])('dragging the climate dial sets %s', async (key, values) => {
  await mountWidget('climate', values, 'control')
  const ring = testContext.widget.find('path.cursor-pointer')
  const touch = (type: string, clientX: number, clientY: number) =>
    ring.trigger(type, { clientX, clientY, pointerId: 1, button: 0 })
  // The mocked box has its centre at (250, 150). The drag starts on the left of the ring and ends
  // straight above the centre, at the middle of the range, 21.
  await touch('pointerdown', 105, 200)
  await touch('pointermove', 250, 10)
  expect(testContext.widget.text()).toContain('21.0')
  await touch('pointerup', 250, 10)
  await vi.advanceTimersByTimeAsync(199)
  expect(sentCommands()).toEqual([])
  await vi.advanceTimersByTimeAsync(1)
  expect(sentCommands()).toEqual([[key, 21]])
  // The device hasn't reported 21 yet, but the step continues from it and uses the same key as the
  // drag.
  await button('Warmer').trigger('click')
  await flushPromises()
  expect(sentCommands()[1]).toEqual([key, 21.5])
})

// The first row shows the precedence: a unit of percent keeps the slider, even though the hub
// offers three options.
test.each([
  ['a unit of percent', { value: 30, unit: '%' }, { options: 3 }, false],
  ['options of its own', { value: 1, enum_options: [{ value: 1, label: 'Low' }] }, {}, true],
  ['options that the hub knows', { value: 1 }, { options: 3 }, true],
  ['a small maximum', { value: 1, max_value: 3 }, {}, true],
  ['nothing said', { value: 30 }, {}, false],
])('a fan speed with %s', async (_, fan_speed, hub: { options?: number }, inSteps) => {
  const enum_options = Array.from({ length: hub.options ?? 0 }, (_, value) => ({
    value,
    label: `L${value}`,
  }))
  // This has to be set before mounting, so that a request for the options made while mounting gets
  // them.
  testContext.answer = (path) => (path.endsWith('fan_speed/options') ? { enum_options } : {})
  await mountWidget('climate', { target_temperature: 20, fan_speed }, 'control')
  const dialAndSlider = testContext.widget.findAll('input[type=range]')
  // The dial is itself a range input. A speed with steps has a group of buttons in place of the
  // second input.
  expect(dialAndSlider).toHaveLength(inSteps ? 1 : 2)
  expect(testContext.widget.find('[role=group][aria-label="Fan Speed"]').exists()).toBe(inSteps)
})

test('neither "Heat" nor "Cool" is active until the device reports one', async () => {
  // The value `false` means "Cool", so `null` must not be treated as `false`.
  await mountWidget('climate', { heat_cool: null }, 'control')
  const pressedStates = () =>
    [button('Heat'), button('Cool')].map((item) => item.attributes('aria-pressed'))
  expect(pressedStates()).toEqual(['false', 'false'])
  await reportValue('heat_cool', false)
  expect(pressedStates()).toEqual(['false', 'true'])
})
