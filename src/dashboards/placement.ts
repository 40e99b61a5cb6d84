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
  Number(widgetConfig?.order ?? positionY ?? 0)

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

/** A tile narrower than the first can't be read or hit; tiles that have to move get the second. */
const TILE = { least: 96, good: 130 }

/**
 * Where widgets are drawn on a grid of this width. They stand where they were put, as long as all of
 * them fit and can be read; else they keep their reading order and fill fewer, wider columns.
 */
export function drawnPlaces<W extends Placed>(
  widgets: readonly W[],
  { columns, width, gap }: { columns: number; width: number; gap: number },
): { columns: number; places: Map<W, DrawnPlace> } {
  const list = widgets.map((widget) => ({ widget, place: placeOf(widget) }))
  const pitch = (width + gap) / columns
  const fits = list.every(
    ({ place: { col, colSpan } }) =>
      col + colSpan - 1 <= columns && colSpan * pitch - gap >= TILE.least,
  )
  if (fits) return { columns, places: new Map(list.map(({ widget, place }) => [widget, place])) }

  const fewer = Math.min(columns, Math.floor((width + gap) / (TILE.good + gap)) || 1)
  const scale = (pitch * fewer) / (width + gap)
  const spanOf = (span: number) =>
    span === 1 ? 1 : Math.min(fewer, Math.max(2, Math.round(span * scale)))
  list.sort(({ place: one }, { place: other }) => one.row - other.row || one.col - other.col)
  return {
    columns: fewer,
    places: new Map(
      list.map(({ widget, place: { colSpan, rowSpan } }) => [
        widget,
        { colSpan: spanOf(colSpan), rowSpan },
      ]),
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
