import { getWidgetSizeConstraints } from '../widgetTypes'

interface Spans {
  colSpan: number
  rowSpan: number
}

/** How many pixels the handle has to be dragged for one more column or row. */
const PIXELS_PER_CELL = { x: 100, y: 80 }

/**
 * Returns a widget's columns and rows after its handle was dragged by `offset`, within the limits
 * of its type.
 */
export function resizedSpans(type: string, from: Spans, offset: { x: number; y: number }): Spans {
  const limits = getWidgetSizeConstraints(type)
  const limitSpan = (span: number, axis: 0 | 1) =>
    limits ? Math.min(Math.max(span, limits.min[axis]), limits.max[axis]) : span
  return {
    colSpan: limitSpan(from.colSpan + Math.round(offset.x / PIXELS_PER_CELL.x), 0),
    rowSpan: limitSpan(from.rowSpan + Math.round(offset.y / PIXELS_PER_CELL.y), 1),
  }
}
