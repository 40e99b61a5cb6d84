/*
 * Checks what a drop changes, first as the bare changes, then as the resulting order while a
 * search hides some devices. The fixtures are built once and shared, which works because the
 * placing functions leave their input unchanged.
 */
import { expect, test } from 'vitest'
import { sortedByOrder, indexRecords } from '@/devices/list/grouping'
import { normalizeDevice, normalizeRoom } from '@/devices/model/normalizers'
import { moveItem, placesAfterDrop, withPlaces } from './placing'

const device = (id: string, roomId: string | null, sortOrder: number) =>
  normalizeDevice({ id, name: id, roomId, sortOrder })

const { rooms } = indexRecords(
  ['hall', 'kitchen'].map((id) => normalizeRoom({ id, name: id })),
  [],
)
const lamp = device('lamp', 'hall', 1)
/**
 * No room has the id `deleted`, so the desk counts as a device without a room, like the vacuum.
 */
const home = [
  device('bell', 'hall', 0),
  lamp,
  device('lock', 'hall', 2),
  device('oven', 'kitchen', 0),
  device('fridge', 'kitchen', 1),
  device('vacuum', null, 5),
  device('desk', 'deleted', 7),
]

// In the kitchen, the lamp gets index 1, which is its sort order already, so only its room
// changes, and the fridge moves from 1 to 2. The lock closes the gap in the hall.
test.each([
  ['where it was', 'hall', 1, {}],
  ['first in its room', 'hall', 0, { lamp: { sortOrder: 0 }, bell: { sortOrder: 1 } }],
  [
    'into another room',
    'kitchen',
    1,
    { lock: { sortOrder: 1 }, lamp: { roomId: 'kitchen' }, fridge: { sortOrder: 2 } },
  ],
  [
    'into no room',
    null,
    0,
    {
      lock: { sortOrder: 1 },
      lamp: { roomId: null, sortOrder: 0 },
      vacuum: { sortOrder: 1 },
      desk: { sortOrder: 2 },
    },
  ],
])('a lamp that is dropped %s changes no more than necessary', (_, roomId, position, expected) => {
  expect(Object.fromEntries(placesAfterDrop(home, lamp, roomId, position, rooms))).toEqual(expected)
})

// Positions count visible devices only. Position 1 in the kitchen means before the fridge, so the
// lock lands behind the hidden hood. Within the hall, lock and lamp swap slots 0 and 2 around the
// bell.
test.each([
  ['within its room', 'hall', 0, 'lock bell lamp', 'oven hood fridge'],
  ['into another room', 'kitchen', 1, 'lamp bell', 'oven hood lock fridge'],
  ['to the end of another room', 'kitchen', 2, 'lamp bell', 'oven hood fridge lock'],
])(
  'a lock that is dropped %s leaves the devices that a search hides in their order',
  (_, roomId, position, hall, kitchen) => {
    // In a home that was never sorted, each `sortOrder` is 0.
    const inRoom = (room: string, ids: string[]) => ids.map((id) => device(id, room, 0))
    const all = [
      ...inRoom('hall', ['lamp', 'bell', 'lock']),
      ...inRoom('kitchen', ['oven', 'hood', 'fridge']),
    ]
    const visibleDevices = all.filter(({ id }) => !['bell', 'hood'].includes(id))
    const movedDevices = withPlaces(
      all,
      placesAfterDrop(all, all[2]!, roomId, position, rooms, visibleDevices),
    )
    const orderIn = (room: string) =>
      sortedByOrder(movedDevices.filter((item) => item.roomId === room))
        .map(({ id }) => id)
        .join(' ')
    expect([orderIn('hall'), orderIn('kitchen')]).toEqual([hall, kitchen])
  },
)

test('an item can be moved forward and back in its list', () => {
  // `to` is counted after the item is taken out: without `a`, index 2 is the end of the list.
  expect(moveItem(['a', 'b', 'c'], { from: 0, to: 2 })).toEqual(['b', 'c', 'a'])
  expect(moveItem(['a', 'b', 'c'], { from: 2, to: 0 })).toEqual(['c', 'a', 'b'])
})
