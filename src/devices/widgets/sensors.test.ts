/*
 * Checks how the readings of sensors, detectors and alarm panels become text, a level, a colour or
 * a pressed state. Some tests call the functions directly, the others mount a widget for a made-up
 * device. `mountWidget` keeps the latest widget in `testContext`, where `button` looks for its
 * elements, so a test that mounts twice has to unmount the first widget itself.
 */
import { expect, test, vi } from 'vitest'
import { detectorKind } from './binarySensor/detectorKinds'
import { button, reportValue, sentCommands, mountWidget, testContext } from './widgetTestHelpers'
import { levelOf, spacedName, unitOf } from './sensor/readings'

// Vitest moves this call above the imports, so the widgets also get the mocks. The `beforeEach` of
// the helpers gives `apiJson` and `apiSend` their answers.
vi.mock('@/core/transport', () => ({
  apiJson: vi.fn(),
  apiSend: vi.fn(),
  apiClient: { get: vi.fn() },
}))

// From 7.5 to 22.5 degrees the level rises by 30 points, so one degree is worth two. The second
// row has no unit and must still get a level.
test.each([
  ['Temperature', 7.5, '°C', 35, 'good'],
  ['Temperature', 22.5, undefined, 65, 'bad'],
  ['CO2', 2500, 'ppm', 100, 'bad'],
  ['Humidity', 20, '%', 20, 'warn'],
  ['Air Pressure', 900, 'hPa', 0, 'accent'],
])('a %s of %d %s has the right level and colour', (name, reading, unit, percent, tone) =>
  expect(levelOf(name, reading, unit)).toEqual({ percent, color: `var(--c-${tone})` }),
)
test('readings that aren’t numbers, or have another unit, have no level', () => {
  expect(levelOf('Temperature', '21.5')).toBeUndefined()
  expect(levelOf('Temperature', 70, '°F')).toBeUndefined()
  expect(levelOf('Energy', 5)).toBeUndefined()
  expect(unitOf('Temperature', '°F')).toBe('°F')
  expect(unitOf('outdoorTemperature')).toBe('°C')
  expect(['currentTemperature', 'CO2', 'Room Air'].map(spacedName)).toEqual([
    'Current Temperature',
    'CO2',
    'Room Air',
  ])
})

test.each([
  [{ a: null, b: { value: 21.55, unit: '°C' }, c: 40, d: 3 }, '21.6°C • 40'],
  [{ a: null }, '—'],
])('a sensor tile with %o shows %s', async (values, status) => {
  const tile = await mountWidget('sensor', values, 'button')
  expect(tile.text()).toContain(status)
})

// The first name contains both "Door" and "Motion", and "Motion" has to win.
test.each([
  ['Front Door Motion', 'Motion Sensor'],
  ['Mia’s Window', 'Contact Sensor'],
  ['Washing Machine Leak', 'Moisture Sensor'],
  ['', 'Binary Sensor'],
])('a detector named %j is a %s', (name, type) => expect(detectorKind(name).type).toBe(type))

test.each([
  [{ state: false }, 'Inactive'],
  [{ state: 'on' }, 'Active'],
  [{ state: null }, '—'],
  [{ state: 'unavailable' }, '—'],
  [{ battery: 0 }, '—'],
])('a detector with %o shows %s', async (values, text) => {
  expect((await mountWidget('binary_sensor', values, 'button')).text()).toContain(text)
  testContext.widget.unmount()
  expect((await mountWidget('binary_sensor', values, 'control')).text()).toContain(text)
})

test.each(['binary_sensor_alarm__', ''])(
  'an alarm whose keys have the prefix %j is armed and cleared with the same keys',
  async (prefix) => {
    // `occupancy` stays 1 throughout, so "Active" can show again once the alarm is cleared.
    const values = { occupancy: 1, [`${prefix}armed`]: false, [`${prefix}alarm`]: true }
    await mountWidget('binary_sensor', values, 'control')
    expect(testContext.widget.text()).toContain('ALARM')
    await testContext.widget.find('[role=switch]').trigger('click')
    await button('Clear').trigger('click')
    expect(sentCommands()).toEqual([
      [`${prefix}armed`, true],
      [`${prefix}alarm`, false],
    ])
    await reportValue(`${prefix}alarm`, false)
    expect(testContext.widget.text()).toContain('Active')
    expect(testContext.widget.text()).not.toContain('Alarm Triggered')
  },
)

// A state that isn't known is shown as it is and doesn't count as armed. Neither does `triggered`.
test.each([
  [{ state: null }, 'Disarmed', false],
  [{ state: 'armed_custom_bypass' }, 'Armed Custom', true],
  [{ state: 'maintenance' }, 'maintenance', false],
  [{ alarm_state: 'armed_home' }, 'Armed Home', true],
  [{ State: 'armed_away' }, 'Armed Away', true],
  [{ state: 'triggered' }, 'Triggered!', false],
])('an alarm panel with %o is %s', async (values, label, armed) => {
  expect((await mountWidget('alarm', values, 'button')).text()).toContain(label)
  testContext.widget.unmount()
  const cell = await mountWidget('alarm', values, 'grid')
  expect(cell.find('button').attributes('aria-pressed')).toBe(String(armed))
})
