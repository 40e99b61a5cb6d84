/*
 * Checks the column split with plain numbers that serve as both item and height.
 */
import { expect, test } from 'vitest'
import { distributeToColumns } from './columns'

// For 9, 2, 3, 4 the limit starts at 9, and 2 + 3 + 4 just fits.
test.each([
  [[], 3, []],
  [[4, 4, 4], 1, [[4, 4, 4]]],
  [[9, 2, 3, 4], 2, [[9], [2, 3, 4]]],
  [
    [3, 3, 3, 3],
    3,
    [
      [3, 3],
      [3, 3],
    ],
  ],
  [[1, 1, 8, 1, 1], 3, [[1, 1], [8], [1, 1]]],
  [[2, 2], 4, [[2], [2]]],
  [[5], 0, [[5]]],
])('groups with %j rows are distributed to %i columns', (rows, count, columns) => {
  expect(distributeToColumns(rows, count, (height) => height)).toEqual(columns)
})
