import { isNumber } from '@/core/parseRecords'
import type { DashboardWidgetRecord } from '@/devices/model/types'

/** A point on a surface of the model, in metres, as it is stored in a widget's settings. */
export interface BimPlacement {
  x3d: number
  y3d: number
  z3d: number
  normalX: number
  normalY: number
  normalZ: number
  ifcElementId: number | null
}

export interface Point3d {
  x: number
  y: number
  z: number
}

type PlacedWidget = Pick<DashboardWidgetRecord, 'widgetConfig'>

const PIN_SIZE = 115
const FULL_SIZE_DISTANCE = 5
const MIN_SCALE = 0.15

/** Returns a widget's point on the model, or null if it isn't placed yet. */
export function pointOf({ widgetConfig }: PlacedWidget): Point3d | null {
  const { x3d, y3d, z3d } = widgetConfig ?? {}
  if (!isNumber(x3d)) return null
  return { x: x3d, y: isNumber(y3d) ? y3d : 0, z: isNumber(z3d) ? z3d : 0 }
}

/** Returns the full size of a pin in pixels, as it is seen from nearby. */
export function pinSizeOf({ widgetConfig }: PlacedWidget) {
  const size = (value: unknown) => (isNumber(value) && value > 0 ? value : PIN_SIZE)
  return { width: size(widgetConfig?.w), height: size(widgetConfig?.h) }
}

/**
 * Returns the scale at which a pin is drawn at this distance from the camera: 1 is its full size.
 */
export const pinScale = (distance: number) =>
  Math.min(1, Math.max(MIN_SCALE, FULL_SIZE_DISTANCE / Math.max(distance, 0.1)))
