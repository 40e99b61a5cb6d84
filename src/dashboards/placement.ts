import type { DashboardRecord, DashboardWidgetRecord } from '@/devices/model/types'

export interface Place {
  col: number
  row: number
  colSpan: number
  rowSpan: number
}

type PlacedWidget = Pick<
  DashboardWidgetRecord,
  'widgetConfig' | 'positionX' | 'positionY' | 'colSpan' | 'rowSpan'
>

/**
 * Returns the cells that a widget takes on a grid. The place in the widget's settings takes
 * precedence over the one in its record. Every number is at least 1.
 */
export function placeOf({ widgetConfig = {}, ...record }: PlacedWidget): Place {
  const readNumber = (key: keyof Place, stored: number) =>
    Math.max(1, Math.floor(Number(widgetConfig?.[key] ?? stored ?? 1)) || 1)
  return {
    col: readNumber('col', record.positionX),
    row: readNumber('row', record.positionY),
    colSpan: readNumber('colSpan', record.colSpan),
    rowSpan: readNumber('rowSpan', record.rowSpan),
  }
}

/** Returns a widget's sort order in a column layout. */
export const orderOf = ({ widgetConfig, positionY }: PlacedWidget) =>
  Number(widgetConfig?.order ?? positionY ?? 0) || 0

/**
 * Upper limit for columns and for rows. With more of them, cells would be too small to see or hit.
 */
const MAX_CELLS = 50

/**
 * Returns the columns and rows of a grid. They are limited because edit mode draws every cell, and
 * a typing error could ask for thousands.
 */
export function gridSizeOf(config: DashboardRecord['layoutConfig'], defaultRows = 4) {
  const clampCells = (value: unknown, fallback: number) =>
    Math.min(Math.max(1, Math.floor(Number(value)) || fallback), MAX_CELLS)
  return { columns: clampCells(config?.columns, 12), rows: clampCells(config?.rows, defaultRows) }
}

export type DrawnPlace = Partial<Place> &
  Pick<Place, 'colSpan' | 'rowSpan'> & {
    /** How many widgets that begin in the same cell lie below this one. */
    below?: number
  }

/**
 * Returns where widgets are drawn in edit mode: always in their stored cells, even if several
 * widgets overlap.
 */
export function placesInEditMode<W extends PlacedWidget>(
  widgets: readonly W[],
): Map<W, DrawnPlace> {
  const widgetsPerCell = new Map<string, number>()
  return new Map(
    widgets.map((widget) => {
      const place = placeOf(widget)
      const cell = `${place.col}/${place.row}`
      const below = widgetsPerCell.get(cell) ?? 0
      widgetsPerCell.set(cell, below + 1)
      return [widget, { ...place, below }]
    }),
  )
}

/**
 * Returns the stored places, fitted into the dashboard's columns. A widget that reaches past the
 * last column becomes narrower. A widget that begins past the last column moves below all others.
 */
function placesWithin<W extends PlacedWidget>(
  widgets: readonly W[],
  columns: number,
): Map<W, Place> {
  const places = new Map(widgets.map((widget) => [widget, placeOf(widget)]))
  const inside = [...places.values()].filter(({ col }) => col <= columns)
  const outside = [...places.values()].filter(({ col }) => col > columns)

  for (const place of inside) place.colSpan = Math.min(place.colSpan, columns + 1 - place.col)
  let nextRow = Math.max(1, ...inside.map(({ row, rowSpan }) => row + rowSpan))
  let next = { col: 1, row: nextRow }
  for (const place of outside.sort(inReadingOrder)) {
    place.colSpan = Math.min(place.colSpan, columns)
    if (next.col + place.colSpan - 1 > columns) next = { col: 1, row: nextRow }
    Object.assign(place, next)
    next.col += place.colSpan
    nextRow = Math.max(nextRow, place.row + place.rowSpan)
  }
  return places
}

const inReadingOrder = (one: Place, other: Place) => one.row - other.row || one.col - other.col

/**
 * The widths of tiles, in pixels. If a tile would be narrower than `minWidth`, it would be too
 * small to read or hit, so all widgets are put into fewer columns, each about `goodWidth` wide. On
 * a wide window, the user's arrangement matters more: there, widgets only move if a tile would be
 * narrower than `minWidthOnWide`.
 */
const TILE = { minWidth: 96, goodWidth: 130, minWidthOnWide: 24 }

/**
 * Returns where widgets are drawn on a grid of this width. They keep their stored places if all of
 * them fit and are wide enough to read. Otherwise they are put into fewer, wider columns, in
 * reading order.
 */
export function responsivePlaces<W extends PlacedWidget>(
  widgets: readonly W[],
  grid: {
    /** The dashboard's columns. */
    columns: number
    /** How many of these columns the window has room for. */
    visibleColumns: number
    isWide: boolean
    width: number
    gap: number
  },
): { columns: number; places: Map<W, DrawnPlace> } {
  const { visibleColumns, width, gap } = grid
  const places = placesWithin(widgets, grid.columns)
  const pitch = (width + gap) / visibleColumns
  const minWidth = grid.isWide ? TILE.minWidthOnWide : TILE.minWidth
  const fits = [...places.values()].every(
    ({ col, colSpan }) => col + colSpan - 1 <= visibleColumns && colSpan * pitch - gap >= minWidth,
  )
  if (fits) return { columns: visibleColumns, places }

  const fewerColumns = Math.min(
    visibleColumns,
    Math.floor((width + gap) / (TILE.goodWidth + gap)) || 1,
  )
  const scale = (pitch * fewerColumns) / (width + gap)
  const spanOf = (span: number) =>
    span === 1 ? 1 : Math.min(fewerColumns, Math.max(2, Math.round(span * scale)))
  return {
    columns: fewerColumns,
    places: new Map(
      [...places]
        .sort(([, one], [, other]) => inReadingOrder(one, other))
        .map(([widget, { colSpan, rowSpan }]) => [widget, { colSpan: spanOf(colSpan), rowSpan }]),
    ),
  }
}

/**
 * Finds the first free block of two by two cells for a new widget, in reading order. Below the last
 * widget there is always room, so a new widget never covers another.
 */
export function findFreeDashboardSlot(
  dashboard: Pick<DashboardRecord, 'layoutConfig'> | undefined,
  widgets: readonly PlacedWidget[],
): { x: number; y: number } {
  const { columns } = gridSizeOf(dashboard?.layoutConfig)
  const takenPlaces = widgets.map(placeOf)
  const isFree = (col: number, row: number) =>
    !takenPlaces.some(
      (place) =>
        place.col <= col + 1 &&
        place.col + place.colSpan > col &&
        place.row <= row + 1 &&
        place.row + place.rowSpan > row,
    )
  for (let row = 1; ; row++) {
    for (let col = 1; col < Math.max(columns, 2); col++)
      if (isFree(col, row)) return { x: col, y: row }
  }
}
