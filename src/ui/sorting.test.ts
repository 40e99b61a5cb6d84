/*
 * Runs `sortRows` over small tables in both directions, with mixed types, missing values and equal
 * rows.
 */
import { expect, it } from 'vitest'
import { sortRows } from './sorting'

it.each([
  [
    'texts by the numbers in them',
    ['Lamp 10', 'lamp 2', 'Élan', 'desk'],
    ['desk', 'Élan', 'lamp 2', 'Lamp 10'],
  ],
  ['numbers', [10, -2.5, 9, 0], [-2.5, 0, 9, 10]],
  [
    'dates',
    [new Date(2026, 1, 1), new Date(2025, 11, 24)],
    [new Date(2025, 11, 24), new Date(2026, 1, 1)],
  ],
  ['numbers before texts', ['off', 3, 'auto', 1], [1, 3, 'auto', 'off']],
])('sorts %s in both directions', (_, values, expected) => {
  const rows = values.map((value) => ({ value }))
  const sorted = (descending: boolean) =>
    sortRows(rows, { key: 'value', descending }).map((row) => row.value)
  expect(sorted(false)).toEqual(expected)
  // A plain reversal is only right because no case contains equal values, which would keep their
  // order.
  expect(sorted(true)).toEqual(expected.toReversed())
})

it('keeps rows without a value last, and equal rows in their order', () => {
  const rows = [
    { id: 1, room: null },
    { id: 2, room: 'Hall' },
    { id: 3 },
    { id: 4, room: 'Attic' },
    { id: 5, room: NaN },
    { id: 6, room: 'Hall' },
  ]
  const ids = (descending: boolean) =>
    sortRows(rows, { key: 'room', descending }).map(({ id }) => id)
  // Null, a missing key and NaN all count as no value, so rows 1, 3 and 5 come last in their
  // original order in both directions.
  expect(ids(false)).toEqual([4, 2, 6, 1, 3, 5])
  expect(ids(true)).toEqual([2, 6, 4, 1, 3, 5])
})
