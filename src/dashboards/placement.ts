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

export interface DrawnPlace extends Partial<Place> {
  colSpan: number
  rowSpan: number
}

/**
 * Where widgets are drawn on a screen with this many columns. When all fit, they stand where they
 * were put. A dashboard made for a wider screen keeps its reading order instead and fills the
 * narrow one; while it is being edited, what would lie outside is moved to the edge.
 */
export function drawnPlaces<W extends Placed>(
  widgets: readonly W[],
  columns: number,
  editing: boolean,
): Map<W, DrawnPlace> {
  const places = widgets.map((widget) => ({ widget, ...placeOf(widget) }))
  const fits = places.every(({ col, colSpan }) => col + colSpan - 1 <= columns)
  if (fits || editing) {
    return new Map(
      places.map(({ widget, ...place }) => {
        const colSpan = Math.min(place.colSpan, columns)
        const col = Math.min(place.col, columns - colSpan + 1)
        return [widget, { ...place, col, colSpan }]
      }),
    )
  }
  // On a phone a single cell is too narrow to read or to hit: tiles take half of it, cards all.
  const drawn = (span: number) => (columns > 4 ? span : span > 1 ? columns : 2)
  places.sort((one, other) => one.row - other.row || one.col - other.col)
  return new Map(
    places.map(({ widget, colSpan, rowSpan }) => [
      widget,
      { colSpan: Math.min(drawn(colSpan), columns), rowSpan },
    ]),
  )
}

/** The first free block of two by two cells for a new widget, in reading order. */
export function findFreeDashboardSlot(
  dashboard: Pick<DashboardRecord, 'layoutConfig'> | undefined,
  widgets: readonly Placed[],
): { x: number; y: number } {
  const columns = Number(dashboard?.layoutConfig?.columns) || 12
  const rows = Number(dashboard?.layoutConfig?.rows) || 4
  const taken = widgets.map(placeOf)
  const isFree = (col: number, row: number) =>
    !taken.some(
      (place) =>
        place.col <= col + 1 &&
        place.col + place.colSpan > col &&
        place.row <= row + 1 &&
        place.row + place.rowSpan > row,
    )
  if (dashboard) {
    for (let row = 1; row < rows; row++) {
      for (let col = 1; col < columns; col++) if (isFree(col, row)) return { x: col, y: row }
    }
  }
  return { x: 1, y: 1 }
}
