import { Vector3 } from 'three'
import { ref } from 'vue'
import type { BimPlacement } from './placement'
import { pickSurface } from './scene/pick'
import type { World } from './scene/world'

/** Distance in metres between a pin and the surface on which it is placed. */
const OFF_SURFACE = 0.02

type SceneWithCamera = Pick<World, 'scene' | 'camera' | 'raycaster'>

/**
 * Finds the point of the model under a click, and the position on the screen of a point of the
 * model.
 */
export function useBimPlacement(world: () => SceneWithCamera | null) {
  const placingMode = ref(false)

  function resolveClick(
    event: Pick<MouseEvent, 'clientX' | 'clientY'>,
    container: HTMLElement,
  ): BimPlacement | null {
    const eye = world()
    const hit = eye && pickSurface(eye, event, container, [eye.scene])
    if (!hit) return null
    const { point, normal, elementId: ifcElementId } = hit
    const { x: x3d, y: y3d, z: z3d } = point.clone().addScaledVector(normal, OFF_SURFACE)
    placingMode.value = false
    const [normalX, normalY, normalZ] = normal.toArray()
    return { x3d, y3d, z3d, normalX, normalY, normalZ, ifcElementId }
  }

  /**
   * Returns a point's position on the screen, in pixels from the container's top left corner.
   * Returns null if the point is behind the camera.
   */
  function project(
    { x3d, y3d, z3d }: Pick<BimPlacement, 'x3d' | 'y3d' | 'z3d'>,
    { clientWidth, clientHeight }: HTMLElement,
  ): { x: number; y: number } | null {
    const eye = world()
    if (!eye) return null
    const { x, y, z } = new Vector3(x3d, y3d, z3d).project(eye.camera)
    if (z > 1) return null
    return { x: ((x + 1) / 2) * clientWidth, y: ((1 - y) / 2) * clientHeight }
  }

  return {
    placingMode,
    startPlacing: () => void (placingMode.value = true),
    cancelPlacing: () => void (placingMode.value = false),
    resolveClick,
    project,
  }
}
