import { getWidgetSizeConstraints } from '../widgetTypes'

interface Spans {
  colSpan: number
  rowSpan: number
}

/** How far the handle has to go for one more column, and for one more row. */
const STEP = { x: 100, y: 80 }

/** The spans after the handle has gone this far, within the limits of the widget's type. */
export function resizedSpans(type: string, from: Spans, way: { x: number; y: number }): Spans {
  const limits = getWidgetSizeConstraints(type)
  const within = (span: number, axis: 0 | 1) =>
    limits ? Math.min(Math.max(span, limits.min[axis]), limits.max[axis]) : span
  return {
    colSpan: within(from.colSpan + Math.round(way.x / STEP.x), 0),
    rowSpan: within(from.rowSpan + Math.round(way.y / STEP.y), 1),
  }
}
