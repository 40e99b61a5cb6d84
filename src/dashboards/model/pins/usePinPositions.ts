import type { DashboardWidgetRecord } from '@/devices/model/types'
import { pinScale, pinSizeOf, pointOf } from '../placement'
import type { BimScene } from '../scene/useBimScene'
import { useBimPlacement } from '../useBimPlacement'

export interface PinPosition {
  x: number
  y: number
  distance: number
  scale: number
  /** The pin's size on the screen, in pixels. */
  width: number
  height: number
  /** True if the section cut hides the surface on which the pin lies. */
  isCut: boolean
}

/**
 * Returns a function that calculates where a widget's pin is on the screen now. The result is null
 * if the widget isn't placed yet, or is behind the camera.
 */
export function usePinPositions(scene: BimScene, view: () => HTMLElement | null) {
  const { project } = useBimPlacement(() => scene.state.value)

  return (widget: DashboardWidgetRecord): PinPosition | null => {
    const point = pointOf(widget)
    const box = view()
    const spot = point && box && project({ x3d: point.x, y3d: point.y, z3d: point.z }, box)
    if (!spot) return null
    const distance = scene.state.value!.camera.position.distanceTo(point)
    const scale = pinScale(distance)
    const { width, height } = pinSizeOf(widget)
    return {
      ...spot,
      distance,
      scale,
      width: width * scale,
      height: height * scale,
      isCut: scene.clipEnabled.value && point.y > scene.clipHeightY.value,
    }
  }
}
