import type { DashboardRecord, DashboardWidgetRecord } from '@/devices/model/types'

export interface Place {
  col: number
  row: number
  colSpan: number
  rowSpan: number
}

type Placed = Pick<
  DashboardWidgetRecord,
  'widgetConfig' | 'positionX' | 'positionY' | 'colSpan' | 'rowSpan'
>

/** A widget's cells: its settings count before its record, and every number is at least 1. */
export function placeOf({ widgetConfig = {}, ...record }: Placed): Place {
  const read = (key: keyof Place, stored: number) =>
    Math.max(1, Math.floor(Number(widgetConfig?.[key] ?? stored ?? 1)) || 1)
  return {
    col: read('col', record.positionX),
    row: read('row', record.positionY),
    colSpan: read('colSpan', record.colSpan),
    rowSpan: read('rowSpan', record.rowSpan),
  }
}

/** A widget's place in a column dashboard. */
export const orderOf = ({ widgetConfig, positionY }: Placed) =>
  Number(widgetConfig?.order ?? positionY ?? 0) || 0

/** More cells a side than anybody can see or hit. */
const MOST_CELLS = 50

/** A dashboard's cells. Each is drawn while it is edited, so a mistyped number must not go far. */
export function cellsOf(config: DashboardRecord['layoutConfig'], defaultRows = 4) {
  const side = (value: unknown, missing: number) =>
    Math.min(Math.max(1, Math.floor(Number(value)) || missing), MOST_CELLS)
  return { columns: side(config?.columns, 12), rows: side(config?.rows, defaultRows) }
}

export type DrawnPlace = Partial<Place> &
  Pick<Place, 'colSpan' | 'rowSpan'> & {
    /** How many others begin in the same cell, under this one. */
    below?: number
  }

/** The stored cells, as they are edited. */
export function editedPlaces<W extends Placed>(widgets: readonly W[]): Map<W, DrawnPlace> {
  const piles = new Map<string, number>()
  return new Map(
    widgets.map((widget) => {
      const place = placeOf(widget)
      const cell = `${place.col}/${place.row}`
      const below = piles.get(cell) ?? 0
      piles.set(cell, below + 1)
      return [widget, { ...place, below }]
    }),
  )
}

/**
 * The stored cells, as far as the dashboard has them. A tile that reaches past the last column ends
 * there; one that begins past it comes below the others.
 */
function placesWithin<W extends Placed>(widgets: readonly W[], columns: number): Map<W, Place> {
  const places = new Map(widgets.map((widget) => [widget, placeOf(widget)]))
  const inside = [...places.values()].filter(({ col }) => col <= columns)
  const outside = [...places.values()].filter(({ col }) => col > columns)

  for (const place of inside) place.colSpan = Math.min(place.colSpan, columns + 1 - place.col)
  let below = Math.max(1, ...inside.map(({ row, rowSpan }) => row + rowSpan))
  let next = { col: 1, row: below }
  for (const place of outside.sort(inReadingOrder)) {
    place.colSpan = Math.min(place.colSpan, columns)
    if (next.col + place.colSpan - 1 > columns) next = { col: 1, row: below }
    Object.assign(place, next)
    next.col += place.colSpan
    below = Math.max(below, place.row + place.rowSpan)
  }
  return places
}

const inReadingOrder = (one: Place, other: Place) => one.row - other.row || one.col - other.col

/**
 * A tile narrower than the first can't be read or hit; tiles that have to move get the second. On a
 * wide window the arrangement counts for more: there tiles only move where a finger would find none.
 */
const TILE = { least: 96, good: 130, leastOnWide: 24 }

/**
 * Where widgets are drawn on a grid of this width. They stand where they were put, as long as all of
 * them fit and can be read; else they keep their reading order and fill fewer, wider columns.
 */
export function drawnPlaces<W extends Placed>(
  widgets: readonly W[],
  grid: {
    /** Those of the dashboard. */
    columns: number
    /** How many of them the window has room for. */
    shown: number
    wide: boolean
    width: number
    gap: number
  },
): { columns: number; places: Map<W, DrawnPlace> } {
  const { shown, width, gap } = grid
  const places = placesWithin(widgets, grid.columns)
  const pitch = (width + gap) / shown
  const least = grid.wide ? TILE.leastOnWide : TILE.least
  const fits = [...places.values()].every(
    ({ col, colSpan }) => col + colSpan - 1 <= shown && colSpan * pitch - gap >= least,
  )
  if (fits) return { columns: shown, places }

  const fewer = Math.min(shown, Math.floor((width + gap) / (TILE.good + gap)) || 1)
  const scale = (pitch * fewer) / (width + gap)
  const spanOf = (span: number) =>
    span === 1 ? 1 : Math.min(fewer, Math.max(2, Math.round(span * scale)))
  return {
    columns: fewer,
    places: new Map(
      [...places]
        .sort(([, one], [, other]) => inReadingOrder(one, other))
        .map(([widget, { colSpan, rowSpan }]) => [widget, { colSpan: spanOf(colSpan), rowSpan }]),
    ),
  }
}

/**
 * The first free block of two by two cells for a new widget, in reading order. Below the last widget
 * there always is one: a new widget never covers another.
 */
export function findFreeDashboardSlot(
  dashboard: Pick<DashboardRecord, 'layoutConfig'> | undefined,
  widgets: readonly Placed[],
): { x: number; y: number } {
  const { columns } = cellsOf(dashboard?.layoutConfig)
  const taken = widgets.map(placeOf)
  const isFree = (col: number, row: number) =>
    !taken.some(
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
