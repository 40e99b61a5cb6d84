import type { DashboardWidgetRecord } from '@/devices/model/types'
import { getWidgetSizeConstraints } from '../widgetTypes'
import { boxOf, DEFAULT_SIZE, type Box } from './boxes'
import { resolveFloorPlanCanvas, type LayoutConfig } from './canvas'

const GAP = 10

const areTooClose = (one: Box, other: Box) =>
  one.x < other.x + other.w + GAP &&
  other.x < one.x + one.w + GAP &&
  one.y < other.y + other.h + GAP &&
  other.y < one.y + one.h + GAP

/**
 * Returns the first free place for a new widget on a plan. The search begins in the middle of the
 * plan for device pins, and at the top left for all other widgets. If no place is free, the new
 * widget covers others, but is shifted a little, so that no widget is hidden completely.
 */
export function freePlanPlace(
  type: string,
  widgets: readonly DashboardWidgetRecord[],
  config: LayoutConfig,
): { x: number; y: number } {
  const canvas = resolveFloorPlanCanvas(config)
  const [w, h] = getWidgetSizeConstraints(type, 'floorplan')?.default ?? [
    DEFAULT_SIZE,
    DEFAULT_SIZE,
  ]
  const takenBoxes = widgets.map(({ widgetConfig }) => boxOf(widgetConfig, canvas))
  const isPin = type.startsWith('device-') && type !== 'device-list'
  const start = isPin
    ? { x: Math.round(canvas.width / 2), y: Math.round(canvas.height / 2) }
    : { x: 100, y: 100 }
  for (let { y } = start; y + h <= canvas.height; y += h + GAP) {
    for (let { x } = start; x + w <= canvas.width; x += w + GAP) {
      if (!takenBoxes.some((box) => areTooClose(box, { x, y, w, h }))) return { x, y }
    }
  }
  const offset = (widgets.length % 20) * GAP
  return { x: start.x + offset, y: start.y + offset }
}
