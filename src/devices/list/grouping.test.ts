/*
 * Checks search, grouping and the choice of a switchable value on records that have passed through
 * the normalizers. Most tests share `recordsById` and `devices`, so another room or device there
 * changes the expected groups and search counts further down.
 */
import { describe, expect, test } from 'vitest'
import { normalizeArea, normalizeDevice, normalizeRoom } from '@/devices/model/normalizers'
import {
  groupByRooms,
  groupByTypes,
  indexRecords,
  searchDevices,
  typeIcon,
  typeTitle,
} from './grouping'
import { toggleValueOf } from './quickToggle'

const device = (id: string, roomId?: string, deviceControl?: string, sortOrder = 0) =>
  normalizeDevice({ id, name: id, roomId, deviceControl, sortOrder })

/**
 * Attic points to an area without a record, and Shed has no area at all. The empty integration
 * list still creates a map, so each device's integration reads "Unknown" in a search. Without the
 * list, integrations would not be searched.
 */
const recordsById = indexRecords(
  [
    { id: 'kitchen', name: 'Kitchen', areaId: 'ground', sortOrder: 2 },
    { id: 'hall', name: 'Hall', areaId: 'ground', sortOrder: 1 },
    { id: 'shed', name: 'Shed' },
    { id: 'attic', name: 'Attic', areaId: 'gone' },
  ].map(normalizeRoom),
  [{ id: 'ground', name: 'Ground Floor', sortOrder: 1 }].map(normalizeArea),
  [],
)

const devices = [
  device('Lamp', 'kitchen', 'light', 2),
  device('Socket', 'kitchen', 'switch', 1),
  device('Bell', 'hall', 'strike_lock'),
  device('Vacuum', undefined, 'other'),
  device('Ladder light', 'attic', 'light'),
  device('Rake', 'shed'),
  device('Lost', 'nowhere', 'light'),
]

// An area without a record compares as equal to the others, so `gone` stays where its first room
// put it: Attic sorts before Hall and Kitchen.
test('rooms are grouped by area, and devices without a room or with a deleted one come last', () => {
  const groups = groupByRooms(devices, recordsById).map(({ id, area, rooms, unassigned }) => [
    id,
    area?.areaName,
    rooms.map(({ room, devices: list }) => [room.roomName, ...list.map((item) => item.id)]),
    unassigned.map((item) => item.id),
  ])
  expect(groups).toEqual([
    ['gone', undefined, [['Attic', 'Ladder light']], []],
    [
      'ground',
      'Ground Floor',
      [
        ['Hall', 'Bell'],
        ['Kitchen', 'Socket', 'Lamp'],
      ],
      [],
    ],
    ['no-area', undefined, [['Shed', 'Rake']], ['Vacuum', 'Lost']],
  ])
})

test('with `empty`, rooms and areas without devices are listed, too', () => {
  const cellar = normalizeArea({ id: 'cellar', name: 'Cellar', sortOrder: 0 })
  const home = indexRecords(
    [...recordsById.rooms.values()],
    [...recordsById.areas.values(), cellar],
  )
  // Here the recorded areas get their groups before any room is looked at, so `gone` follows them
  // instead of coming first.
  const groups = groupByRooms([], home, { empty: true })
  expect(groups.map(({ id, rooms }) => [id, rooms.map(({ room }) => room.id)])).toEqual([
    ['cellar', []],
    ['ground', ['hall', 'kitchen']],
    ['gone', ['attic']],
    ['no-area', ['shed']],
  ])
})

test('types are sorted, and devices without a type are in the last group', () => {
  const groups = groupByTypes(devices, recordsById)
  expect(groups.map(({ type }) => type)).toEqual(['light', 'switch', 'strike_lock', 'no-type'])
  // Lost has a room id that isn't in the index, so it has no area either and comes after the
  // lights whose rooms exist.
  expect(groups[0]!.devices.map(({ id }) => id)).toEqual(['Lamp', 'Ladder light', 'Lost'])
  expect(['binary_sensor', 'strike_lock'].map((type) => [typeTitle(type), typeIcon(type)])).toEqual(
    [
      ['Binary Sensor', 'sensors'],
      ['Strike Lock', 'devices'],
    ],
  )
})

// Blank text returns the whole list. "no room" finds Vacuum, which has no room, and Lost, whose
// missing room is searched as "Unknown Room, No Room".
test.each([
  ['  ', 7],
  ['no room', 2],
  ['unknown room', 1],
  ['KITCHEN', 2],
  ['switch', 1],
  ['unknown', 7],
  ['piano', 0],
])('a search for "%s" finds %i devices', (text, count) => {
  expect(searchDevices(devices, text, recordsById)).toHaveLength(count)
})

describe('the value that a list switches', () => {
  const withValues = (...values: object[]) => toggleValueOf(normalizeDevice({ id: 'a', values }))

  test('is the first on/off value that is linked to a datapoint', () => {
    // The unlinked value comes first but is passed over because its `references` are empty. A link
    // alone isn't enough either, as `power_factor` shows.
    const loose = { id: '1', valueKey: 'state', references: [] }
    const linked = { id: '2', valueKey: 'Light_On_Off', references: [{}] }
    expect(withValues(loose, linked)?.id).toBe('2')
    expect(
      withValues(loose, { id: '3', valueKey: 'power_factor', references: [{}] }),
    ).toBeUndefined()
  })
})

test('a device is found by the short name that its tile shows', () => {
  // Only the short name contains "blind" here. The id does too, but the search doesn't look at
  // ids.
  const blinds = normalizeDevice({ id: 'blinds', name: 'Living Room Shade', shortName: 'Blinds' })
  expect(searchDevices([...devices, blinds], 'blind', recordsById)).toEqual([blinds])
})

test('a device whose type or name isn’t a string doesn’t break the list', () => {
  // The search calls `toLowerCase` on these fields and guards only against null and undefined, so
  // it relies on the normalizer to deliver strings.
  const deviceWithNumbers = normalizeDevice({
    id: 'odd',
    name: 12,
    deviceType: { a: 1 },
    deviceControl: 5,
  })
  const found = searchDevices([deviceWithNumbers, ...devices], '12', recordsById)
  expect(found.map(({ id }) => id)).toEqual(['odd'])
  expect(groupByTypes([deviceWithNumbers, ...devices], recordsById).length).toBeGreaterThan(1)
})
