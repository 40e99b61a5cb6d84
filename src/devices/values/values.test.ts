/*
 * Tests the path from the hub's lists to a chosen value: grouping and searching devices, deriving
 * the input kind, picking in the mounted picker, and editing in the single inputs. The requests
 * are answered from the fixtures below by a mocked `apiJson`, which is set up again before each
 * test. The picker's search is kept in `localStorage`, so that and the page are cleared after each
 * test.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { apiJson } from '@/core/transport'
import { deviceTree, matchesSearch } from './deviceTree'
import DeviceValuePicker from './DeviceValuePicker.vue'
import ValueInput from './ValueInput.vue'
import ValueInputColor from './ValueInputColor.vue'
import ValueInputEnum from './ValueInputEnum.vue'
import ValueInputNumber from './ValueInputNumber.vue'
import { traitOf, propertyText, type PickerDevice } from './valueSelection'

vi.mock('@/core/transport', () => ({ apiJson: vi.fn() }))

/**
 * The name equals the id, which keeps expectations short. Each device has a settable value without
 * a name, shown by its key `on`, and an enum with `modeSettable: false`.
 */
const device = (deviceId: string, roomId?: string): PickerDevice => ({
  deviceId,
  deviceName: deviceId,
  deviceType: 'light',
  roomId,
  properties: [
    { id: `${deviceId}.on`, valueKey: 'on', valueType: 'boolean', currentValue: true },
    {
      id: `${deviceId}.mode`,
      valueKey: 'mode',
      name: 'Mode',
      valueType: 'enum',
      modeSettable: false,
    },
  ],
})
/**
 * The order matters: Mirror comes before Lamp, although Downstairs has to be listed before
 * Upstairs. Bulb has no room, and Pump names a room that doesn't exist; both belong under "No
 * Room".
 */
const devices = [
  device('Bulb'),
  device('Mirror', 'bath'),
  device('Lamp', 'hall'),
  device('Pump', 'lost'),
  device('Bell', 'porch'),
  device('Spot', 'hall'),
]
const rooms = [
  { id: 'hall', roomName: 'Hall', areaId: 'down' },
  { id: 'porch', roomName: 'Porch', areaId: 'down' },
  { id: 'bath', roomName: 'Bath', areaId: 'up' },
]
const areas = [
  { id: 'up', areaName: 'Upstairs' },
  { id: 'down', areaName: 'Downstairs' },
]

beforeEach(() => {
  // The prefix matches the device path with and without `?includeReadOnly=true`. A path that no
  // condition matches gets the areas.
  vi.mocked(apiJson).mockImplementation(async (path) => {
    if (path.startsWith('/devices/for-scenes')) return devices
    if (path.endsWith('/options')) return { enum_options: [{ value: 1, label: 'Night' }] }
    return path === '/rooms' ? rooms : areas
  })
})
afterEach(() => {
  // This also removes the implementation, which is why `beforeEach` sets it each time.
  vi.mocked(apiJson).mockReset()
  localStorage.clear()
  document.body.innerHTML = ''
})

test('devices are listed by area and room, and those without come last', () => {
  const rows = deviceTree(devices, rooms, areas)
  expect(
    rows.map((row) => (row.kind === 'device' ? row.device.deviceName : `${row.kind} ${row.name}`)),
  ).toEqual([
    'area Downstairs',
    'room Hall',
    'Lamp',
    'Spot',
    'room Porch',
    'Bell',
    'area Upstairs',
    'room Bath',
    'Mirror',
    'room No Room',
    'Bulb',
    'Pump',
  ])
  // Keys must be unique across all kinds of rows.
  expect(new Set(rows.map(({ key }) => key)).size).toBe(rows.length)
  // The search ignores case and finds the device type `light`.
  expect(devices.filter((item) => matchesSearch(item, 'LIGHT'))).toHaveLength(devices.length)
  // The names of values aren't searched, although every device has a value called "Mode".
  expect(devices.filter((item) => matchesSearch(item, 'mode'))).toEqual([])
  // `deviceControl` takes precedence in `deviceKind`, so it can be found as well.
  expect(matchesSearch({ ...devices[0]!, deviceControl: 'cover' }, 'cover')).toBe(true)
})

// Each property is spread over a base with the key `mode`, so a row only states what differs. The
// last row has no type and falls back to `String`.
test.each([
  [{ valueType: 'Boolean' }, { trait_type: 'Boolean' }],
  [
    { valueType: 'number', unit: '%' },
    { trait_type: 'Number', unit: '%', min_value: null, max_value: null, step: null },
  ],
  [{ valueType: 'string', valueKey: 'led_color' }, { trait_type: 'Color' }],
  [{ valueType: 'string' }, { trait_type: 'String' }],
  [{}, { trait_type: 'String' }],
])('%j has the input kind %j', (property, trait) =>
  expect(traitOf({ id: 'v', valueKey: 'mode', ...property })).toEqual(trait),
)

test.each([
  [undefined, 'N/A'],
  [null, 'N/A'],
  [false, 'Off'],
  [0, '0'],
  [[1, 2], '[1,2]'],
])('%j is shown as %s', (value, text) => expect(propertyText(value)).toBe(text))

/**
 * Searches the whole body, so buttons rendered outside the picker's own element are found, too.
 * Despite the `!`, the result is undefined if no button matches, which the tests use to check for
 * absence.
 */
const page = (text: string) =>
  [...document.body.querySelectorAll<HTMLElement>('button, [role=dialog] button')].find((button) =>
    button.textContent?.trim().startsWith(text),
  )!

test('picking an enum value also returns its options', async () => {
  // The stored search "la" matches Lamp, but neither the name nor the type of Bell.
  localStorage.setItem('deviceValuePicker_searchQuery', 'la')
  const picker = mount(DeviceValuePicker, { attachTo: document.body })
  await picker.find('button').trigger('click')
  await flushPromises()
  expect(page('Bell')).toBeUndefined()
  page('Lamp').click()
  await flushPromises()
  page('Mode').click()
  await flushPromises()
  // Exactly one event is expected, sent after the options have arrived. `currentValue` is
  // undefined because the fixture's enum has none.
  expect(picker.emitted('update:modelValue')).toEqual([
    [
      {
        valueId: 'Lamp.mode',
        deviceName: 'Lamp',
        propertyName: 'Mode',
        currentValue: undefined,
        loggingType: null,
        trait: { trait_type: 'Enum', enum_options: [{ value: 1, label: 'Night' }] },
      },
    ],
  ])
  // Picking a value keeps the search, unlike "Cancel" in the next test.
  expect(localStorage.getItem('deviceValuePicker_searchQuery')).toBe('la')
  picker.unmount()
})

test('with `writableOnly` only settable values are offered, and "Cancel" clears the search', async () => {
  // No device matches "x", yet the values of the device given by `filterDeviceId` must still be
  // offered.
  localStorage.setItem('deviceValuePicker_searchQuery', 'x')
  const picker = mount(DeviceValuePicker, {
    attachTo: document.body,
    props: {
      writableOnly: true,
      filterDeviceId: 'Lamp',
      modelValue: { valueId: 'gone', deviceName: 'Old', propertyName: 'Power' },
    },
  })
  // No device has the value `gone`, so the text has to come from the names in the model.
  expect(picker.text()).toContain('Old - Power')
  await picker.find('button').trigger('click')
  await flushPromises()
  // With a fixed device there is no list of devices to go back to.
  expect(page('Back')).toBeUndefined()
  expect(page('Mode')).toBeUndefined()
  expect(page('on')).toBeDefined()
  page('Cancel').click()
  await flushPromises()
  expect(picker.emitted('update:modelValue')).toBeUndefined()
  expect(localStorage.getItem('deviceValuePicker_searchQuery')).toBeNull()
  picker.unmount()
})

test('the name of a value that is set later is shown, too', async () => {
  const picker = mount(DeviceValuePicker)
  // The model contains only an id, so both names have to be looked up in the loaded devices
  // without opening the picker.
  await picker.setProps({ modelValue: { valueId: 'Lamp.mode' } })
  await flushPromises()
  expect(picker.text()).toContain('Lamp - Mode')
})

test('an empty number field emits null, and a number outside the range is accepted', async () => {
  const input = mount(ValueInputNumber, { props: { modelValue: 5, min: null, max: 100 } })
  // A minimum of null is displayed as 0.
  expect(input.text()).toContain('0 - 100')
  const field = input.get<HTMLInputElement>('input[type=text]')
  for (const text of ['12.5', '250', '']) await field.setValue(text)
  // 250 is above the maximum of 100 but is emitted unchanged, and the empty text becomes null, not
  // 0.
  expect(input.emitted('update:modelValue')).toEqual([[12.5], [250], [null]])
})

test('the minimum can be chosen with the slider while there is no value yet', async () => {
  const input = mount(ValueInputNumber, { props: { modelValue: null } })
  const slider = input.get('input[type=range]')
  await slider.setValue('0')
  await slider.trigger('change')
  // A 0 must be emitted although the slider may already stand there, and only once.
  expect(input.emitted('update:modelValue')).toEqual([[0]])
})

test('a number that the hub sends as a string is shown in its field', () => {
  const trait = traitOf({ id: 'v', valueKey: 'target', valueType: 'number' })
  const input = mount(ValueInput, { props: { modelValue: '21.5', trait } })
  expect(input.get<HTMLInputElement>('input[type=text]').element.value).toBe('21.5')
})

test('the inputs for colours and options show the current value', () => {
  const color = mount(ValueInputColor)
  // Without a value, both colour inputs start with black.
  expect(color.findAll('input').map(({ element }) => element.value)).toEqual(['#000000', '#000000'])
  const options = [
    { value: 1, label: 'Heat' },
    { value: 2, label: 'Cool' },
  ]
  expect(mount(ValueInputEnum, { props: { modelValue: 2, options } }).text()).toContain('Cool')
})
