import { expect, test } from 'vitest'
import { findFreeCell, fitInto, resolveWidgetOverlaps } from './gridPlaces'

const grid = { columns: 4, rows: 4 }
/** "21 2x1" begins in the second column of the first row, and is two columns wide. */
function widget(text: string) {
  const [col, row, colSpan = 1, rowSpan = 1] = text.match(/\d/g)!.map(Number) as number[]
  return { col: col!, row: row!, colSpan, rowSpan }
}
const widgets = (text: string) => (text ? text.split(', ').map(widget) : [])
const full = Array.from({ length: 16 }, (_, cell) => `${(cell % 4) + 1}${(cell >> 2) + 1}`)

test.each([
  ['on an empty page', '', '2x1', '11'],
  ['beside the first', '11 2x1', '2x1', '31'],
  ['in the next row', '11 2x1, 31 2x1', '2x1', '12'],
  ['past a single one', '21', '2x2', '31'],
  ['below a full grid', full.join(', '), '1x1', '15'],
  ['below a grid that is too narrow', '', '5x1', '15'],
])('a new widget is placed %s', (_where, there, spans, cell) => {
  const { col, row } = widget(cell)
  expect(findFreeCell(widgets(there), widget(`11 ${spans}`), grid)).toEqual({ col, row })
})

test('a wide widget over the last column ends in it', () => {
  expect(fitInto(grid, { col: 4, row: 0 }, { colSpan: 2 })).toEqual({ col: 3, row: 1 })
  expect(fitInto(grid, { col: 3, row: 2 }, { colSpan: 6, rowSpan: 4 })).toEqual({ col: 1, row: 1 })
})

test.each([
  ['neighbours stay', '11 2x1, 31', '11, 31'],
  ['of two in a cell the later one moves', '21, 21, 44', '21, 31, 44'],
  ['of two in a row the one further right', '21, 11 2x1', '31, 11'],
  ['the lower one moves, whoever was dragged', '12, 11 1x2', '22, 11'],
  ['past the right edge it goes on below', '42, 42', '42, 13'],
  ['in the last row it goes round', '44, 44', '44, 14'],
  ['what lay below the grid comes up', '15, 15', '15, 24'],
  ['one pushes the next', '11, 11, 21, 31', '11, 21, 31, 41'],
  ['a full grid comes to an end', ['11', ...full].join(', '), [...full, '14'].join(', ')],
])('%s', (_rule, dropped, apart) => {
  const places = resolveWidgetOverlaps(widgets(dropped), grid)
  expect(places.map(({ col, row }) => `${col}${row}`).join(', ')).toBe(apart)
})
