import type { DashboardWidgetRecord } from '@/devices/model/types'
import { pinFactor, pinSizeOf, pointOf } from '../placement'
import type { BimScene } from '../scene/useBimScene'
import { useBimPlacement } from '../useBimPlacement'

export interface PinSpot {
  x: number
  y: number
  distance: number
  factor: number
  /** The pin's size on the screen, in pixels. */
  width: number
  height: number
  /** The surface that the pin lies on has been cut away. */
  isCut: boolean
}

/**
 * Returns a function that calculates where a widget's pin is on the screen now, or null if it can't
 * be seen.
 */
export function usePinSpots(scene: BimScene, view: () => HTMLElement | null) {
  const { project } = useBimPlacement(() => scene.state.value)

  return (widget: DashboardWidgetRecord): PinSpot | null => {
    const point = pointOf(widget)
    const box = view()
    const spot = point && box && project({ x3d: point.x, y3d: point.y, z3d: point.z }, box)
    if (!spot) return null
    const distance = scene.state.value!.camera.position.distanceTo(point)
    const factor = pinFactor(distance)
    const { width, height } = pinSizeOf(widget)
    return {
      ...spot,
      distance,
      factor,
      width: width * factor,
      height: height * factor,
      isCut: scene.clipEnabled.value && point.y > scene.clipHeightY.value,
    }
  }
}
