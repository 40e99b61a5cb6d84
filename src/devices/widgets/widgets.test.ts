/*
 * Mounts each kind of widget, presses or drags its controls and compares the commands that reach
 * the mocked hub. Many tests also check what is not sent: values that were replaced during a drag,
 * or commands that are ignored during a request. `sentCommands` collects commands for the whole
 * test, even across two mounted widgets, so later checks skip the earlier ones with `slice`. The
 * tables cover devices that report the same thing under different keys, names and types.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import {
  button,
  reportValue,
  sentCommands,
  mountWidget,
  testContext,
  dragOnBar,
} from './widgetTestHelpers'

/*
 * Tests the widgets as a user operates them: what is sent to the hub, and when the widget changes.
 */

vi.mock('@/core/transport', () => ({
  apiJson: vi.fn(),
  apiSend: vi.fn(),
  apiClient: { get: vi.fn() },
}))

test('a tile changes when the hub reports, not when it is pressed', async () => {
  const tile = await mountWidget('switch', { on_off: false }, 'button')
  await tile.find('button').trigger('click')
  await flushPromises()
  expect(sentCommands()).toEqual([['on_off', true]])
  // The hub has accepted the command but not reported the change, so the tile still shows the old
  // state.
  expect(tile.text()).toContain('Off')
  await reportValue('on_off', true)
  expect(tile.text()).toContain('On')
  // This button is part of the tile but only opens the controls, so the number of commands stays
  // at one.
  await button('Device controls').trigger('click')
  expect(sentCommands()).toHaveLength(1)
  expect(tile.emitted('open-control-modal')).toHaveLength(1)
})

test('clicking the tile of a dimmable light opens its controls, and that of a simple one switches it', async () => {
  await mountWidget('light', { on_off: true, brightness: 40 }, 'button')
  await testContext.widget.find('button').trigger('click')
  expect(testContext.widget.emitted('open-control-modal')).toHaveLength(1)
  expect(sentCommands()).toEqual([])
  await reportValue('on_off', false)
  // The brightness is kept while the light is off.
  expect(testContext.widget.text()).toContain('Off (40%)')
  testContext.widget.unmount()
  await mountWidget('light', { on_off: true }, 'button')
  await testContext.widget.find('button').trigger('click')
  expect(sentCommands()).toEqual([['on_off', false]])
})

test('a lamp is set to the colour and colour temperature under the pointer', async () => {
  await mountWidget('light', { on_off: true, color: '#ff0000', color_temp: 3000 }, 'control')
  // A third of the hue circle is 120 degrees, which is pure green.
  await dragOnBar('Hue', 1 / 3)
  expect(sentCommands()).toEqual([['color', '#00ff00']])
  // The scale runs from 2000 to 6500, so its middle is 4250. The wait after each drag lets its
  // value go out before the next drag could replace it.
  for (const place of [0, 0.5, 1]) {
    await dragOnBar('Color Temperature', place)
    await vi.advanceTimersByTimeAsync(300)
  }
  expect(sentCommands().slice(1)).toEqual([
    ['color_temp', 2000],
    ['color_temp', 4250],
    ['color_temp', 6500],
  ])
})

const measured = { value: 40, unit: 'W' }
// The key `power` can be a switch or a meter. A unit, a number, a numeric string or the type
// `number` marks a meter, so another key is used. A boolean, or 1 with the type `boolean`, marks a
// switch. With `modeSettable: false` the state is still read from `power`, which gives "On", but
// the command goes to `state`. The last row keeps the capital letter, because the command needs
// the key as the device spells it.
test.each([
  ['switch', { power: measured, on_off: true }, 'On', ['on_off', false]],
  ['switch', { power: 0, state: 0 }, 'Off', ['state', true]],
  ['switch', { power: true, on_off: false }, 'On', ['power', false]],
  ['switch', { power: '40.5', on_off: true }, 'On', ['on_off', false]],
  ['switch', { power: { valueType: 'number' }, switch: true }, 'On', ['switch', false]],
  ['switch', { power: { value: 1, valueType: 'boolean' }, state: 0 }, 'On', ['power', false]],
  ['switch', { power: { value: true, modeSettable: false }, state: 0 }, 'On', ['state', false]],
  ['light', { power: measured, on_off: 1 }, 'On', ['on_off', false]],
  ['light', { onoff: true }, 'On', ['onoff', false]],
  ['fan', { power: measured, switch: true }, 'On', ['switch', false]],
  ['strike_lock', { power: { value: 85, unit: '%' }, state: true }, 'Open', ['state', true]],
  ['strike_lock', { Power: measured, State: true }, 'Open', ['State', true]],
])(
  'a %s with %o shows and sets its switch, not its power meter',
  async (type, values, status, command) => {
    const tile = await mountWidget(type, values, 'button')
    expect(tile.text()).toContain(status)
    await tile.find('button').trigger('click')
    expect(sentCommands()).toEqual([command])
  },
)

test('brightness is sent when it has stopped changing', async () => {
  await mountWidget('light', { on_off: true, brightness: 10 }, 'control')
  await dragOnBar('Brightness', 0.9, 0.5, 0.25)
  // The preset is pressed while the 25 from the drag is still waiting. It replaces that value and
  // the wait starts again, so only 50 is sent.
  await button('50').trigger('click')
  await vi.advanceTimersByTimeAsync(299)
  expect(sentCommands()).toEqual([])
  await vi.advanceTimersByTimeAsync(1)
  expect(sentCommands()).toEqual([['brightness', 50]])
})

test('dimming is always stopped, even if the start fails or the dialog closes', async () => {
  // `decr_incr` is 0 both for dimming down and for stopping. Only `data` tells the two apart: it
  // is 1 while dimming and 0 to stop.
  const up = { decr_incr: 1, data: 1 }
  const stop = { decr_incr: 0, data: 0 }
  await mountWidget('light', { on_off: true, brightness: 10, dim_step: null }, 'control')
  let started = () => {}
  // Each request puts its own resolver in `started`, so the calls below answer first the start and
  // then the stop.
  testContext.answer = () => new Promise<void>((resolve) => (started = resolve))
  const dim = button('Dim Up (hold to dim)')
  await dim.trigger('pointerdown', { button: 0 })
  // The button is released before the start has been answered. The stop has to wait for that
  // answer, or it could overtake the start and the light would go on dimming.
  await dim.trigger('pointerup')
  expect(sentCommands()).toEqual([['dim_step', up]])
  started()
  await flushPromises()
  expect(sentCommands()).toEqual([
    ['dim_step', up],
    ['dim_step', stop],
  ])
  started()
  await flushPromises()

  testContext.answer = () => Promise.reject(new Error('Timeout'))
  vi.spyOn(console, 'error').mockReturnValue()
  await dim.trigger('pointerdown', { button: 0 })
  // The start fails and the widget is gone, yet the stop must still be sent: a failed answer
  // doesn't prove that the light isn't dimming.
  testContext.widget.unmount()
  await flushPromises()
  expect(sentCommands().slice(2)).toEqual([
    ['dim_step', up],
    ['dim_step', stop],
  ])
})

test('dimming stops when the mouse leaves the button', async () => {
  await mountWidget('light', { on_off: true, brightness: 10, dim_step: null }, 'control')
  const dim = button('Dim Down (hold to dim)')
  // The shared box of the helpers is replaced by one of 56 by 56 pixels, so that the distances
  // below can be measured from its edge.
  dim.element.getBoundingClientRect = () => ({ left: 0, right: 56, top: 0, bottom: 56 }) as DOMRect
  await dim.trigger('pointerdown', { pointerType: 'mouse' })
  // The pressed button is drawn smaller, so the mouse can be just beside it without having moved.
  await dim.trigger('pointermove', { pointerType: 'mouse', clientX: 59, clientY: 40 })
  await flushPromises()
  expect(sentCommands()).toHaveLength(1)
  // The mouse is now 24 pixels beyond the right edge. At 59 it was only 3 pixels outside, which is
  // tolerated.
  await dim.trigger('pointermove', { pointerType: 'mouse', clientX: 80, clientY: 40 })
  await flushPromises()
  expect(sentCommands()).toEqual([
    ['dim_step', { decr_incr: 0, data: 1 }],
    ['dim_step', { decr_incr: 0, data: 0 }],
  ])
})

test('a cover can be opened, and "Stop" is sent like a button that is pressed and released', async () => {
  await mountWidget(
    'cover',
    { position: 100, move_up: null, move_down: null, stop: null },
    'control',
  )
  // The cover already reports position 100, but the button still sends its command.
  await button('Open').trigger('click')
  await flushPromises()
  expect(sentCommands()).toEqual([['move_up', false]])

  testContext.answer = () => new Promise((resolve) => setTimeout(resolve, 500))
  await button('Stop').trigger('click')
  // The request takes 500 ms and the release follows 100 ms after its answer, so at 599 ms only
  // the press has been sent.
  await vi.advanceTimersByTimeAsync(599)
  expect(sentCommands().slice(1)).toEqual([['stop', true]])
  await vi.advanceTimersByTimeAsync(1)
  expect(sentCommands().slice(1)).toEqual([
    ['stop', true],
    ['stop', false],
  ])
})

test('a cover can be stopped while another request is running', async () => {
  await mountWidget('cover', { move_down: null, stop: null }, 'control')
  testContext.answer = () => new Promise(() => {})
  // "Close" starts a request that never ends. "Open" is ignored because of it, but "Stop" must get
  // through. Its release isn't sent, because the press is never answered.
  for (const name of ['Close', 'Open', 'Stop']) await button(name).trigger('click')
  expect(sentCommands()).toEqual([
    ['move_down', true],
    ['stop', true],
  ])
})

test('a waiting position or brightness is dropped after "Stop" or "Switch off"', async () => {
  await mountWidget('cover', { position: 100, stop: null }, 'control')
  testContext.answer = () => new Promise((resolve) => setTimeout(resolve, 500))
  // The first place is sent at once. The second waits for the running request and would move the
  // cover again after the stop if it weren't dropped.
  await dragOnBar('Position', 0.4, 0.2)
  await button('Stop').trigger('click')
  await vi.advanceTimersByTimeAsync(2000)
  expect(sentCommands()).toEqual([
    ['position', 40],
    ['stop', true],
    ['stop', false],
  ])
  // The stop drops only what was waiting. A new drag is sent as usual.
  await dragOnBar('Position', 0.3)
  expect(sentCommands().at(-1)).toEqual(['position', 30])
  testContext.widget.unmount()

  await mountWidget('light', { on_off: true, brightness: 10 }, 'control')
  await dragOnBar('Brightness', 0.25)
  await button('Switch off').trigger('click')
  await vi.advanceTimersByTimeAsync(2000)
  // The first four commands belong to the cover. The brightness of 25 was still within its delay
  // when the light was switched off, so it never appears.
  expect(sentCommands().slice(4)).toEqual([['on_off', false]])
})

// Positions beyond 0 to 100 are drawn like the nearest end. At 100 the shade covers the window, at
// 0 it is moved up by its full height. The shade comes before its handle in the document.
test.each([
  [130, 'translateY(0%)', 'translateY(94%)'],
  [-20, 'translateY(-100%)', 'translateY(0%)'],
])('a shade with the position %i is drawn within its window', async (position, shade, handle) => {
  await mountWidget('cover', { position }, 'control')
  const parts = testContext.widget.findAll<HTMLElement>('[style*="translateY"]')
  expect(parts.map(({ element }) => element.style.transform)).toEqual([shade, handle])
})

// "Battery Level" must not be taken for the position of a cover, even when no other value is
// there. The setpoint's name contains "Heating", which is also a key for the output of a
// thermostat, but it must count only as the target.
test.each([
  ['cover', { a: { value: 80, name: 'Battery Level' } }, '—'],
  [
    'cover',
    { a: { value: 80, name: 'Battery Level' }, b: { value: 30, name: 'Target position' } },
    '30%',
  ],
  ['thermostat', { a: { value: 21, name: 'Occupied Heating Setpoint' } }, 'Target (Current)'],
])('a %s with %o finds its values by their names', async (type, values, text) => {
  const mode = type === 'cover' ? 'button' : 'control'
  const widget = await mountWidget(type, values, mode)
  expect(widget.text()).toContain(text)
  expect(widget.text()).not.toContain('Heating')
})

test('a cover is sent the last position of a drag', async () => {
  await mountWidget('cover', { position: 100 }, 'control')
  testContext.answer = () => new Promise((resolve) => setTimeout(resolve, 50))
  // The position 10 is sent on pressing. While that request runs, 20, 40 and 60 replace one
  // another, and only 60 is left when the answer comes after 50 ms.
  await dragOnBar('Position', 0.1, 0.2, 0.4, 0.6)
  await vi.advanceTimersByTimeAsync(200)
  expect(sentCommands()).toEqual([
    ['position', 10],
    ['position', 60],
  ])
})

// Step 2 is the last of the three options, so the icon turns at the period of 0.5 s. A step beyond
// the last doesn't turn any faster.
test.each([
  ['built-in steps', undefined, 2, 'Speed 2', 1.33],
  ['the steps of the hub', ['Off', 'Low', 'High'], 2, 'High', 0.5],
  ['a step beyond the last', ['Off', 'Low'], 5, 'Off', 0.5],
])(
  'the icon of a fan with %s rotates at the right speed',
  async (_, labels, speed, status, period) => {
    // The path contains the id that `mountWidget` gives the value. The hub's option values are
    // strings here, but the commands below have to be numbers.
    testContext.answer = (path) =>
      path === '/devices/values/it.fan_speed/options'
        ? { enum_options: labels?.map((label, value) => ({ value: String(value), label })) }
        : []
    const tile = await mountWidget('fan', { fan_speed: speed }, 'button')
    expect(tile.text()).toContain(status)
    const { animationDuration } = tile.find<HTMLElement>('.animate-spin').element.style
    expect(parseFloat(animationDuration)).toBe(period)
    await tile.find('button').trigger('click')
    await reportValue('fan_speed', 0)
    expect(tile.find('.animate-spin').exists()).toBe(false)
    // Switching on again sends step 1, not the speed of 2 that the fan had before.
    await tile.find('button').trigger('click')
    expect(sentCommands()).toEqual([
      ['fan_speed', 0],
      ['fan_speed', 1],
    ])
  },
)

/**
 * A value whose key says nothing about its purpose. The widget can recognise it only by
 * `property_key`.
 */
const bolt = (value: unknown) => ({ value, property_key: 'unlock' })
// The direction depends on the value that is used. For an unlock value `true` means unlocked, but
// for `state` and `power` it means locked, so unlocking sends `true` to the one and `false` to the
// other. `power` takes precedence over `state`. A setting named "Auto unlock" must be passed over,
// although it comes first.
test.each([
  ['its unlock value', { state: true, bolt: bolt(false) }, 'Locked', ['bolt', true]],
  ['an open unlock value', { state: true, bolt: bolt(true) }, 'Unlocked', ['bolt', false]],
  ['its state', { state: 'on' }, 'Locked', ['state', false]],
  ['an unlocked state', { power: false, state: true }, 'Unlocked', ['power', true]],
  ['a value with the key `unlock`', { unlock: false }, 'Locked', ['unlock', true]],
  ['an open value with the key `unlock`', { unlock: true }, 'Unlocked', ['unlock', false]],
  [
    'a value with the name "Unlocked"',
    { auto: { value: false, name: 'Auto unlock' }, bolt: { value: true, name: 'Unlocked' } },
    'Unlocked',
    ['bolt', false],
  ],
])(
  'a lock that is read from %s is controlled through the same value',
  async (_, values, shown, command) => {
    await mountWidget('lock', values, 'control')
    expect(testContext.widget.find('p').text()).toBe(shown)
    // The search is case-sensitive, so "Lock" doesn't find a button with the text "Unlock".
    await button(shown === 'Locked' ? 'Unlock' : 'Lock').trigger('click')
    expect(sentCommands()).toEqual([command])
  },
)

test.each([
  ['lock', 'Lock'],
  ['strike_lock', 'Unlock'],
])(
  'a %s that reports only `locked` leaves its setting "Auto unlock" alone',
  async (type, label) => {
    vi.spyOn(console, 'log').mockReturnValue()
    // The only value with "unlock" in its name is a setting. Taking it for the lock would show a
    // wrong state and change the setting on a click, so the widget must send nothing.
    await mountWidget(type, { locked: true, auto: { value: true, name: 'Auto unlock' } }, 'control')
    const state = testContext.widget.find('p').text()
    await reportValue('auto', false)
    expect(testContext.widget.find('p').text()).toBe(state)
    await button(label).trigger('click')
    expect(sentCommands()).toEqual([])
  },
)

test.each(['state', 'alarm_state', 'arm_state'])(
  'an alarm panel that reports its state as `%s` can be disarmed',
  async (key) => {
    await mountWidget('alarm', { [key]: 'armed_away' }, 'control')
    expect(testContext.widget.find('p').text()).toBe('Armed Away')
    await button('Disarm').trigger('click')
    // The command goes to the key under which the state was reported, so the three variants need
    // no table of their own.
    expect(sentCommands()).toEqual([[key, 'disarmed']])
  },
)

test('clicking the tile of a lock doesn’t unlock it, but that of a door strike opens it', async () => {
  await mountWidget('lock', { state: true }, 'button')
  await testContext.widget.find('button').trigger('click')
  expect(sentCommands()).toEqual([])
  expect(testContext.widget.emitted('open-control-modal')).toHaveLength(1)
  testContext.widget.unmount()
  // The latch already reads `true`, and the click still sends `true`: a door strike is opened each
  // time, not toggled.
  await mountWidget('strike_lock', { latch: bolt(true) }, 'button')
  await testContext.widget.find('button').trigger('click')
  expect(sentCommands()).toEqual([['latch', true]])
})

// `GenericWidget` shows these devices. Numbers get two decimals, an array is written as JSON, and
// a value nested in an object is unwrapped. Without any values, the class itself is shown.
test.each([
  [{ a: { value: 21.5, unit: '°C' } }, '21.50 °C'],
  [{ a: 0.1 }, '0.10'],
  [{ a: null }, '--'],
  [{ a: { value: [1, 2, 3] } }, '[1,2,3]'],
  [{ a: { value: { value: 5 } } }, '5'],
  [{}, 'unheard_of'],
])('a device of an unknown class with %o shows %s', async (values, text) => {
  expect((await mountWidget('unheard_of', values, 'button')).text()).toContain(text)
})
