import { expect, test } from 'vitest'
import { normalizeDevice } from '@/devices/model/normalizers'
import { afterMove, placesAfterDrop } from './placing'

const device = (id: string, roomId: string | null, sortOrder: number) =>
  normalizeDevice({ id, name: id, roomId, sortOrder })

const lamp = device('lamp', 'hall', 1)
const home = [
  device('bell', 'hall', 0),
  lamp,
  device('lock', 'hall', 2),
  device('oven', 'kitchen', 0),
  device('fridge', 'kitchen', 1),
  device('vacuum', null, 5),
  device('desk', 'studio', 7),
]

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
    { lock: { sortOrder: 1 }, lamp: { roomId: null, sortOrder: 0 }, vacuum: { sortOrder: 1 } },
  ],
])('a lamp put %s changes only what it must', (_, roomId, position, expected) => {
  expect(Object.fromEntries(placesAfterDrop(home, lamp, roomId, position))).toEqual(expected)
})

test('devices that a search hides keep their numbers', () => {
  const listed = home.filter(({ id }) => id !== 'bell')
  const places = placesAfterDrop(listed, home[2]!, 'hall', 0)
  expect(Object.fromEntries(places)).toEqual({ lock: { sortOrder: 0 } })
})

test('an item goes forth and back in its list', () => {
  expect(afterMove(['a', 'b', 'c'], { from: 0, to: 2 })).toEqual(['b', 'c', 'a'])
  expect(afterMove(['a', 'b', 'c'], { from: 2, to: 0 })).toEqual(['c', 'a', 'b'])
})
