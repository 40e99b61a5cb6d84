/*
 * Tests what the widgets share: the choice of a kind, pictures, lamp colours, dialog accents and
 * the gestures of a grid cell. Plain functions are checked against lists of cases, while the
 * picture and gesture tests mount components. Every test runs on fake timers, so timeouts fire
 * only when a test advances the clock.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { setHubLink } from '@/core/hubEvents'
import { loadRuntimeConfig, setActiveHub } from '@/core/runtimeConfig'
import { normalizeDevice } from '@/devices/model/normalizers'
import DeviceGridCell from './DeviceGridCell.vue'
import DevicePin from './DevicePin.vue'
import DeviceThumbnail from './DeviceThumbnail.vue'
import { stateAccent, type ReadValue } from './dialog/stateAccent'
import { colorOfHue, hueOfColor, lampColor } from './light/lampColor'
import { pickStatusThumbnail, statusThumbnailBandLabel } from './statusThumbnails'
import { widgetKind } from './widget'

// The control takes precedence over the type, even if it is just `other`, but an empty one is
// skipped. Case doesn't matter. `shade` alone stays a kind of its own, unlike `shade_blind`.
test.each([
  [{ deviceControl: 'Light_Dimmer', deviceType: 'switch' }, 'light'],
  [{ deviceType: 'shade_blind' }, 'cover'],
  [{ deviceType: 'shade' }, 'shade'],
  [{ deviceControl: 'other', deviceType: 'light' }, 'other'],
  [{ deviceControl: '', controlType: 'FAN', deviceType: 'light' }, 'fan'],
  [{}, 'generic'],
])('%o has the widget for %s', (device, kind) => expect(widgetKind(device)).toBe(kind))

test('the status picture depends on the device’s level', () => {
  const device = { thumbnailUrl: 'plain', statusThumbnailUrls: ['low', 'middle', 'high'] }
  // Three pictures split the levels above 0 into thirds: 33 is still in the first, 34 in the
  // second and 67 in the third. Levels above 100 stay in the last, while 0, negative levels and
  // NaN get the plain picture.
  const shownPictures = [0, -5, NaN, 1, 33, 34, 67, 100, 150].map((n) =>
    pickStatusThumbnail(device, n),
  )
  expect(shownPictures).toEqual([
    'plain',
    'plain',
    'plain',
    'low',
    'low',
    'middle',
    'high',
    'high',
    'high',
  ])
  // A level of 10 selects the first entry, which is empty, so the plain picture is used instead.
  expect(pickStatusThumbnail({ ...device, statusThumbnailUrls: ['', 'b'] }, 10)).toBe('plain')
  expect(pickStatusThumbnail({ thumbnailUrl: '', statusThumbnailUrls: null }, 50)).toBeNull()
  expect([0, 1, 2].map((band) => statusThumbnailBandLabel(band, 3))).toEqual(['33%', '67%', '100%'])
})

test('pictures are loaded from the active hub, even if the page comes from elsewhere', async () => {
  const localConfig = { apiUrl: '/api', wsUrl: 'ws://localhost:16161' }
  vi.stubGlobal('fetch', async () => Response.json({ mode: 'local', local: localConfig }))
  await loadRuntimeConfig()
  // The active hub differs from the host in the configuration, so the expected address can only
  // come from this call.
  setActiveHub('192.168.1.20', 16161)
  const url = '/api/pictures/fan'
  const thumbnail = mount(DeviceThumbnail, { props: { url } })
  const pin = mount(DevicePin, { props: { label: 'Fan', icon: 'mode_fan', picture: url } })
  for (const image of [thumbnail, pin.get('img')]) {
    expect(image.attributes('src')).toBe('http://192.168.1.20:16161/api/pictures/fan')
  }

  // If the picture can't be loaded, the icon is shown until the connection to the hub returns.
  await pin.get('img').trigger('error')
  expect(pin.find('img').exists()).toBe(false)
  expect(pin.get('[data-icon]').attributes('data-icon')).toBe('mode_fan')
  setHubLink('socket', true)
  await nextTick()
  expect(pin.find('img').exists()).toBe(true)
})

test.each([
  ['#ABCDEF', '#ABCDEF'],
  ['255, 170, 0', '#ffaa00'],
  [[12.4, 0, 255], '#0c00ff'],
  ['a,b,c', undefined],
  ['255,128', undefined],
  [null, undefined],
  [{ r: 1 }, undefined],
])('a lamp that reports %o is shown in %s', (value, color) => expect(lampColor(value)).toBe(color))

test('converting a hue to a colour and back returns the same hue', () => {
  const colors = [0, 60, 120, 180, 240, 300, 360].map(colorOfHue)
  expect(colors).toEqual([
    '#ff0000',
    '#ffff00',
    '#00ff00',
    '#00ffff',
    '#0000ff',
    '#ff00ff',
    '#ff0000',
  ])
  // Rounding the channels to whole numbers shifts the hue a little: 17 gives a green of 72 and
  // comes back as about 16.9. A precision of 0 accepts differences below 0.5.
  for (const hue of [17, 99, 201, 333]) {
    expect(hueOfColor(colorOfHue(hue))).toBeCloseTo(hue, 0)
  }
  expect(hueOfColor('#808080')).toBe(0)
})

/**
 * Each case has a device type, the values it reports and the expected colour. `constructor` is a
 * name that plain objects inherit, and it must not be taken for a kind in the table.
 */
const accentCases: [string, Record<string, unknown>, string | undefined][] = [
  ['light', { on_off: true, color: '255,128,0' }, '#ff8000'],
  ['light', { on_off: true }, 'rgb(250, 204, 21)'],
  ['light', { on_off: false, color: '#00ff00' }, undefined],
  ['cover', { position: 0 }, undefined],
  ['cover', { position: 1 }, 'rgb(96, 165, 250)'],
  ['alarm', { state: 'armed_home' }, 'rgb(239, 68, 68)'],
  ['alarm', { state: 'disarmed' }, undefined],
  ['binary_sensor', { state: true }, 'rgb(168, 85, 247)'],
  ['binary_sensor', { state: true, alarm: 'true' }, 'rgb(220, 38, 38)'],
  ['thermostat', {}, 'rgb(172, 91, 135)'],
  ['thermostat', { setpoint: 30 }, 'rgb(239, 68, 68)'],
  ['climate', { target_temperature: 20 }, 'rgb(244, 148, 17)'],
  ['constructor', { state: 'on' }, undefined],
]
test.each(accentCases)(
  'the dialog of a %s with %o has the colour %s',
  (deviceType, values, accent) => {
    // Returns the value of the first requested key that the case contains, so the order in which
    // an accent asks for its keys matters.
    const look: ReadValue = (...keys) => values[keys.find((key) => key in values) ?? '']
    expect(stateAccent(normalizeDevice({ deviceType }), look)).toBe(accent)
  },
)

test('the dialog of a lock has the colour of its unlock value, not of its state', () => {
  const lock = (unlocked: boolean) =>
    normalizeDevice({
      deviceType: 'lock',
      values: [{ valueKey: 'bolt', property_key: 'unlock', value: unlocked }],
    })
  // Judged by the state, `off` would give no colour and `on` would give green, so both results
  // show that the unlock value decides.
  expect(stateAccent(lock(false), () => 'off')).toBe('rgb(34, 197, 94)')
  expect(stateAccent(lock(true), () => 'on')).toBeUndefined()
})

// These hooks also apply to the tests above, because Vitest registers them before it runs any
// test.
beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

// Numbers in a gesture are milliseconds to wait, strings are events to trigger. The third gesture
// lasts 500 ms in total, but leaving the cell ends the press.
test.each([
  ['released after 200 ms', ['pointerdown', 200, 'pointerup'], ['toggle']],
  ['held for 500 ms', ['pointerdown', 500, 'pointerup'], ['long-press']],
  ['left after 200 ms', ['pointerdown', 200, 'pointerleave', 300, 'pointerup'], []],
  ['scrolled away from', ['pointerdown', 100, 'pointercancel', 500], []],
])('a cell that is %s', async (_, gesture, heard) => {
  const cell = mount(DeviceGridCell, { props: { icon: 'lock', name: 'Gate' } })
  for (const step of gesture) {
    if (typeof step === 'number') vi.advanceTimersByTime(step)
    else await cell.trigger(step, { button: 0 })
  }
  expect(Object.keys(cell.emitted()).filter((name) => /toggle|long/.test(name))).toEqual(heard)
  cell.unmount()
})

test('a button that appears under a finger during a long press isn’t clicked when the finger lifts', () => {
  const cell = mount(DeviceGridCell, { props: { icon: 'lock', name: 'Gate' } })
  const opened = document.body.appendChild(document.createElement('button'))
  const onClick = vi.fn()
  opened.addEventListener('click', onClick)
  cell.element.dispatchEvent(new PointerEvent('pointerdown', { button: 0 }))
  vi.advanceTimersByTime(450)
  // The finger lifts over the new button, not over the cell, so the event has to bubble to be
  // noticed outside the button. The click that follows is swallowed, but one 100 ms later must
  // work.
  opened.dispatchEvent(new PointerEvent('pointerup', { bubbles: true }))
  opened.click()
  expect(onClick).not.toHaveBeenCalled()
  vi.advanceTimersByTime(100)
  opened.click()
  expect(onClick).toHaveBeenCalledOnce()
  opened.remove()
  cell.unmount()
})
