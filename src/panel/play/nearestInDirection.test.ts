import { expect, test } from 'vitest'
import { type ArrowKey, nearestInDirection } from './nearestInDirection'

/**
 * A menu on the left, a wide button above two small ones, and a picture with a badge on it. The
 * numbers are left, top, width and height.
 */
const places = {
  menu: [0, 0, 10, 10],
  menuBelow: [0, 20, 10, 10],
  wide: [30, 0, 60, 10],
  left: [30, 20, 20, 10],
  right: [70, 20, 20, 10],
  picture: [30, 40, 60, 40],
  badge: [80, 42, 8, 8],
}
type Name = keyof typeof places

const names = Object.keys(places) as Name[]
const box = (name: Name) => {
  const [left, top, width, height] = places[name] as [number, number, number, number]
  return { left, top, right: left + width, bottom: top + height }
}

test.each<[Name, ArrowKey, Name | undefined]>([
  ['menu', 'ArrowRight', 'wide'],
  ['menuBelow', 'ArrowRight', 'left'],
  ['left', 'ArrowRight', 'right'],
  ['right', 'ArrowLeft', 'left'],
  ['left', 'ArrowLeft', 'menuBelow'],
  ['left', 'ArrowUp', 'wide'],
  ['right', 'ArrowUp', 'wide'],
  ['right', 'ArrowDown', 'picture'],
  ['picture', 'ArrowUp', 'badge'],
  ['badge', 'ArrowUp', 'right'],
  ['badge', 'ArrowDown', 'picture'],
  ['picture', 'ArrowRight', undefined],
  ['menu', 'ArrowUp', undefined],
  ['right', 'ArrowRight', undefined],
])('from "%s", the key %s moves the focus to "%s"', (from, key, expected) => {
  const others = names.filter((name) => name !== from)
  expect(others[nearestInDirection(key, box(from), others.map(box))]).toBe(expected)
})
