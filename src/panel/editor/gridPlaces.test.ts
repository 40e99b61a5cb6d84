/*
 * Tests how widgets are placed in a grid of four by four cells: finding a free cell, pulling a
 * dropped widget back inside, and moving overlapping widgets apart. Places are written as short
 * texts that `widget` turns into objects, and moved widgets are turned back into such texts for
 * the comparison.
 */
import { expect, test } from 'vitest'
import { findFreeCell, fitInto, resolveWidgetOverlaps } from './gridPlaces'

const grid = { columns: 4, rows: 4 }
/** "21 2x1" begins in the second column of the first row, and is two columns wide. */
function widget(text: string) {
  // Each digit is a number of its own, so columns, rows and spans must stay below 10. "21 2x1"
  // gives 2, 1, 2, 1, and "21" alone gets spans of 1.
  const [col, row, colSpan = 1, rowSpan = 1] = text.match(/\d/g)!.map(Number) as number[]
  return { col: col!, row: row!, colSpan, rowSpan }
}
const widgets = (text: string) => (text ? text.split(', ').map(widget) : [])
const allCells = Array.from({ length: 16 }, (_, cell) => `${(cell % 4) + 1}${(cell >> 2) + 1}`)

test.each([
  ['in the first cell of an empty page', '', '2x1', '11'],
  ['beside the first widget', '11 2x1', '2x1', '31'],
  ['in the next row if the first one is full', '11 2x1, 31 2x1', '2x1', '12'],
  ['beside a widget that is in the way', '21', '2x2', '31'],
  ['below a full grid', allCells.join(', '), '1x1', '15'],
  ['below the grid if it is wider than that', '', '5x1', '15'],
])('a new widget is placed %s', (_where, existing, spans, cell) => {
  const { col, row } = widget(cell)
  expect(findFreeCell(widgets(existing), widget(`11 ${spans}`), grid)).toEqual({ col, row })
})

test('a widget that is dropped at the edge is moved back into the grid', () => {
  expect(fitInto(grid, { col: 4, row: 0 }, { colSpan: 2 })).toEqual({ col: 3, row: 1 })
  // Six columns would give a latest start of 4 - 6 + 1 = -1, which is raised to 1.
  expect(fitInto(grid, { col: 3, row: 2 }, { colSpan: 6, rowSpan: 4 })).toEqual({ col: 1, row: 1 })
})

test.each([
  ['widgets that don’t overlap stay where they are', '11 2x1, 31', '11, 31'],
  ['of two widgets in the same cell, the later one moves', '21, 21, 44', '21, 31, 44'],
  ['of two widgets in the same row, the one further right moves', '21, 11 2x1', '31, 11'],
  ['of two widgets in different rows, the lower one moves', '12, 11 1x2', '22, 11'],
  ['beyond the last column, a widget moves to the next row', '42, 42', '42, 13'],
  ['at the end of the last row, a widget moves to its beginning', '44, 44', '44, 14'],
  ['overlapping widgets below the grid move into it', '15, 15', '15, 24'],
  ['a widget that has moved pushes the next one on', '11, 11, 21, 31', '11, 21, 31, 41'],
  [
    'with more widgets than cells, the search ends',
    ['11', ...allCells].join(', '),
    [...allCells, '14'].join(', '),
  ],
])('%s', (_rule, dropped, expected) => {
  // The last case has 17 widgets for 16 cells, so an overlap remains whatever is moved. The search
  // ends only because its passes are limited, here to 17² = 289.
  const places = resolveWidgetOverlaps(widgets(dropped), grid)
  expect(places.map(({ col, row }) => `${col}${row}`).join(', ')).toBe(expected)
})
