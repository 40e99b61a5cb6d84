import { isNumber } from '@/core/hubList'
import type { DashboardWidgetRecord } from '@/devices/model/types'

/** A point on a surface of the model, as it is stored with a widget. In metres of the model. */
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

type Placed = Pick<DashboardWidgetRecord, 'widgetConfig'>

const PIN_SIZE = 115
const FULL_SIZE_DISTANCE = 5
const LEAST_FACTOR = 0.15

/** None for a widget that has no place in the model yet. */
export function pointOf({ widgetConfig }: Placed): Point3d | null {
  const { x3d, y3d, z3d } = widgetConfig ?? {}
  if (!isNumber(x3d)) return null
  return { x: x3d, y: isNumber(y3d) ? y3d : 0, z: isNumber(z3d) ? z3d : 0 }
}

/** A pin's size in pixels, seen from nearby. */
export function pinSizeOf({ widgetConfig }: Placed) {
  const size = (value: unknown) => (isNumber(value) && value > 0 ? value : PIN_SIZE)
  return { width: size(widgetConfig?.w), height: size(widgetConfig?.h) }
}

/** How much smaller a pin is drawn from this far away. */
export const pinFactor = (distance: number) =>
  Math.min(1, Math.max(LEAST_FACTOR, FULL_SIZE_DISTANCE / Math.max(distance, 0.1)))
