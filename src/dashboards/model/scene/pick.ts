/*
 * Casts a ray from the camera through the pointer, skips what a section cut hides, and returns the
 * place, direction and element of the first surface left.
 */
import {
  BatchedMesh,
  type Intersection,
  Matrix3,
  Matrix4,
  type Object3D,
  Vector2,
  Vector3,
} from 'three'
import type { ModelMesh } from './modelParts'
import type { World } from './world'

export interface Hit {
  point: Vector3
  normal: Vector3
  /** The element's number in the IFC file (`expressID`). */
  elementId: number | null
}

/** Finds the nearest visible surface under a point of the window. */
export function pickSurface(
  { camera, raycaster }: Pick<World, 'camera' | 'raycaster'>,
  { clientX, clientY }: { clientX: number; clientY: number },
  container: HTMLElement,
  objects: readonly Object3D[],
): Hit | undefined {
  const { left, top, width, height } = container.getBoundingClientRect()
  const x = ((clientX - left) / width) * 2 - 1
  // Screen y grows downwards but the ray's y grows upwards, hence the minus: the container's top
  // left corner gives -1, 1.
  const y = -((clientY - top) / height) * 2 + 1
  raycaster.setFromCamera(new Vector2(x, y), camera)
  const hits = raycaster.intersectObjects<ModelMesh>([...objects])
  // Hits come sorted by distance. The raycaster ignores clipping planes, so points in the cut-away
  // part are skipped here.
  const hit = hits.find(
    ({ object, point }) => object instanceof BatchedMesh && !isCut(object, point),
  )
  return hit && surfaceOf(hit)
}

const isCut = ({ material }: ModelMesh, point: Vector3) =>
  material.clippingPlanes?.some((plane) => plane.distanceToPoint(point) < 0)

/**
 * `batchId` is the instance's number, which is also its index in `userData.elements`.
 */
function surfaceOf({ object, point, face, batchId = 0 }: Intersection<ModelMesh>): Hit {
  const normalMatrix = new Matrix3().getNormalMatrix(object.getMatrixAt(batchId, new Matrix4()))
  const normal = face?.normal.clone().applyMatrix3(normalMatrix).normalize() ?? new Vector3(0, 1, 0)
  const elements = object.userData.elements as (number | null)[]
  return { point, normal, elementId: elements[batchId] ?? null }
}
