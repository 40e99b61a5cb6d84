import { type Intersection, Mesh, type Object3D, Vector2 } from 'three'
import type { ModelMesh } from './modelParts'
import type { World } from './world'

/** The nearest surface that can be seen under a point of the window. */
export function pick(
  { camera, raycaster }: Pick<World, 'camera' | 'raycaster'>,
  { clientX, clientY }: { clientX: number; clientY: number },
  container: HTMLElement,
  objects: readonly Object3D[],
): Intersection<ModelMesh> | undefined {
  const { left, top, width, height } = container.getBoundingClientRect()
  const x = ((clientX - left) / width) * 2 - 1
  const y = -((clientY - top) / height) * 2 + 1
  raycaster.setFromCamera(new Vector2(x, y), camera)
  return raycaster
    .intersectObjects<ModelMesh>([...objects])
    .find(({ object, point }) => isShown(object, point))
}

function isShown(object: ModelMesh, point: Intersection['point']) {
  if (!(object instanceof Mesh) || !object.visible) return false
  const planes = object.material.clippingPlanes ?? []
  return planes.every((plane) => plane.distanceToPoint(point) >= 0)
}
