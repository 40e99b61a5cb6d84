import type { PanelGrid } from '../pages/panelGrid'
import type { PanelWidget } from '../types'

type GridSize = Pick<PanelGrid, 'columns' | 'rows'>
type Spans = Pick<PanelWidget, 'colSpan' | 'rowSpan'>
type PlacedWidget = Spans & Cell

export interface Cell {
  col: number
  row: number
}

function overlap(one: PlacedWidget, other: PlacedWidget): boolean {
  const rangesOverlap = (from: number, span = 1, start: number, length = 1) =>
    from < start + length && start < from + span
  return (
    rangesOverlap(one.col, one.colSpan, other.col, other.colSpan) &&
    rangesOverlap(one.row, one.rowSpan, other.row, other.rowSpan)
  )
}

/**
 * Returns the first free place, searching row by row from the left. If there is none, it returns a
 * cell below the grid, so that the widget can be added anyway.
 */
export function findFreeCell(widgets: readonly PlacedWidget[], spans: Spans, grid: GridSize): Cell {
  const { colSpan = 1, rowSpan = 1 } = spans
  for (let row = 1; row + rowSpan - 1 <= grid.rows; row++) {
    for (let col = 1; col + colSpan - 1 <= grid.columns; col++) {
      const place = { col, row, colSpan, rowSpan }
      if (!widgets.some((widget) => overlap(widget, place))) return { col, row }
    }
  }
  return { col: 1, row: grid.rows + 1 }
}

/**
 * Returns the cell nearest to `cell` where a widget of this size can begin without reaching beyond
 * the grid.
 */
export function fitInto({ columns, rows }: GridSize, cell: Cell, spans: Spans): Cell {
  const clampStart = (start: number, span = 1, length: number) =>
    Math.max(1, Math.min(start, length - span + 1))
  return {
    col: clampStart(cell.col, spans.colSpan, columns),
    row: clampStart(cell.row, spans.rowSpan, rows),
  }
}

/**
 * Moves overlapping widgets apart. Of two widgets that overlap, the lower one moves. If they begin
 * in the same row, the one further right moves, and if they begin in the same cell, the later one
 * in the list.
 * If the grid has no room for all widgets, they would push each other round for ever, so the number
 * of passes is limited. Once all widgets are back at earlier places, the passes only repeat
 * themselves. Whole repetitions are then skipped, which doesn't change the result.
 */
export function resolveWidgetOverlaps<W extends PlacedWidget>(
  widgets: readonly W[],
  grid: GridSize,
): W[] {
  const places = widgets.map((widget) => ({ ...widget }))
  let passes = places.length ** 2
  let [knownPlaces, passesSince, nextUpdate] = ['', 0, 1]
  while (passes > 0 && pushApart(places, grid)) {
    passes--
    passesSince++
    const currentPlaces = places.map(({ col, row }) => `${col}/${row}`).join()
    if (currentPlaces === knownPlaces) passes %= passesSince
    if (passesSince === nextUpdate)
      [knownPlaces, passesSince, nextUpdate] = [currentPlaces, 0, 2 * nextUpdate]
  }
  return places
}

/** Moves one widget of each overlapping pair by a cell. Returns true if any has moved. */
function pushApart(places: PlacedWidget[], grid: GridSize): boolean {
  let isMoved = false
  places.forEach((one, index) => {
    for (const other of places.slice(index + 1)) {
      if (!overlap(one, other)) continue
      const isLater = (other.row - one.row || other.col - one.col) >= 0
      moveToNextCell(isLater ? other : one, grid)
      isMoved = true
    }
  })
  return isMoved
}

function moveToNextCell(place: PlacedWidget, { columns, rows }: GridSize) {
  place.col++
  if (place.col + (place.colSpan ?? 1) - 1 > columns) {
    place.col = 1
    place.row++
  }
  place.row = Math.min(place.row, rows)
}
