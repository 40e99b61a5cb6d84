/*
 * Feeds small hub records to the normalizers and then sorts normalized records, with no store or
 * server involved. The first tests fix the rules for choosing between several names of a field and
 * for filling in defaults. The sorting tests build their input with the same normalizers, so the
 * default order of 0 that these set also affects the expected order.
 */
import { expect, test } from 'vitest'
import {
  normalizeDashboard,
  normalizeDashboardWidget,
  normalizeDevice,
  normalizeDeviceValue,
  normalizeIntegration,
  normalizeRoom,
} from './normalizers'
import { compareDeviceTypes, sortDevices } from './sorting'

test.each([
  [
    'short keys and defaults',
    { device_id: 'd', name: 'Lamp' },
    {
      id: 'd',
      deviceName: 'Lamp',
      enabled: true,
      sortOrder: 0,
      shortName: null,
      thumbnailUrl: null,
      deviceValues: undefined,
    },
  ],
  [
    'false and 0 are kept',
    { enabled: false, sortOrder: 0, sort_order: 5 },
    { enabled: false, sortOrder: 0 },
  ],
  [
    'null counts as missing',
    { enabled: null, roomId: '', room_id: 'r' },
    { enabled: true, roomId: 'r' },
  ],
  [
    'an empty list of values is used',
    { values: [], deviceValues: [{ id: 'v' }] },
    { deviceValues: [] },
  ],
  ['values that aren’t a list', { values: 'none' }, { deviceValues: undefined }],
])('a device: %s', (_, sent, expected) => {
  // Only the listed fields are compared. Reading `deviceValues` here runs its getter, which
  // returns undefined for the text `none` and an empty list for `[]`, since an empty list is
  // truthy and wins over the second name.
  expect(normalizeDevice(sent)).toMatchObject(expected)
})

test('records keep unknown fields, but devices don’t', () => {
  expect(normalizeDevice({ id: 'd', colour: 'red' })).not.toHaveProperty('colour')
  expect(normalizeRoom({ room_id: 'r', name: 'Hall', icon: 'door' })).toMatchObject({
    id: 'r',
    roomName: 'Hall',
    icon: 'door',
    room_id: 'r',
  })
  expect(normalizeDeviceValue({ key: 'k', value: 0, unit: '%' })).toMatchObject({
    valueKey: 'k',
    currentValue: 0,
    unit: '%',
  })
  expect(normalizeDeviceValue({ currentValue: null, value: 5 }).currentValue).toBe(5)
  const options = (sent: unknown) => normalizeDeviceValue({ enum_options: sent }).enum_options
  // The null entry is dropped because it isn't a record, and a text in place of the list gives no
  // options.
  expect([options([null, { value: 1 }]), options('1, 2')]).toEqual([[{ value: 1 }], []])
  expect(normalizeDashboardWidget({ col_span: 3 })).toMatchObject({
    colSpan: 3,
    rowSpan: 1,
    positionX: 0,
  })
  expect(normalizeDashboardWidget({ widget_config: null }).widgetConfig).toBeUndefined()
  expect(normalizeDashboard({ layout_config: null }).layoutConfig).toBeUndefined()
})

test('a missing time becomes an invalid date', () => {
  const integration = normalizeIntegration({ id: 'i', created_at: null })
  // `new Date(null)` would be the start of 1970, so a null time has to be replaced by NaN first.
  expect(integration.createdAt.getTime()).toBeNaN()
  expect(integration.lastConnectedAt).toBeUndefined()
  expect(
    normalizeIntegration({ last_connected_at: '2026-12-01T10:00:00Z' }).lastConnectedAt?.getTime(),
  ).toBe(Date.UTC(2026, 11, 1, 10))
})

test('devices are sorted by area, room and their own order, then by name', () => {
  const areas = [
    { id: 'up', sortOrder: 2 },
    { id: 'down', sortOrder: 1 },
  ]
  // With the default order of 0 for rooms, the hall's devices get the orders 1, 0, 0, the mirror
  // 2, 0, 0, and the shed has no area, so it follows both.
  const rooms = [{ id: 'bath', areaId: 'up' }, { id: 'hall', areaId: 'down' }, { id: 'shed' }]
  const devices = [
    { id: 'nowhere' },
    { id: 'in the shed', roomId: 'shed', sortOrder: 0 },
    { id: 'mirror', roomId: 'bath' },
    { id: 'b', name: 'Öl', roomId: 'hall' },
    { id: 'a', name: 'lamp', roomId: 'hall' },
    { id: 'c', name: 'Pump', roomId: 'hall' },
  ].map(normalizeDevice)
  const sorted = sortDevices(
    devices,
    rooms.map(normalizeRoom),
    areas.map((area) => ({ ...normalizeRoom(area), areaName: '' })),
  )
  expect(sorted.map(({ id }) => id)).toEqual(['a', 'b', 'c', 'mirror', 'in the shed', 'nowhere'])
  // The caller's list must keep its order, because only a mapped copy is sorted.
  expect(devices[0]!.id).toBe('nowhere')
})

test('known device types come first, and devices without a type last', () => {
  const types = ['no-type', 'zebra', 'alarm', 'switch', 'apple', 'Light']
  expect(types.sort(compareDeviceTypes)).toEqual([
    'Light',
    'switch',
    'alarm',
    'apple',
    'zebra',
    'no-type',
  ])
})
