import { Vector3, type PerspectiveCamera, type Vector3Like } from 'three'

/** A camera, and the point that it looks at and orbits. */
export interface OrbitCamera {
  camera: PerspectiveCamera
  controls: { target: Vector3; minDistance: number; update(): boolean }
}

const UP = new Vector3(0, 1, 0)
/**
 * If the horizontal part of the view direction, squared, is less than this, the camera looks
 * straight up or down, and there is no "forward".
 */
const MIN_HORIZONTAL = 0.0001

const keyDirections: Record<string, (forward: Vector3, right: Vector3) => Vector3> = {
  w: (forward) => forward,
  s: (forward) => forward.clone().negate(),
  d: (_, right) => right,
  a: (_, right) => right.clone().negate(),
  e: () => UP,
  q: () => UP.clone().negate(),
}
Object.assign(keyDirections, {
  arrowup: keyDirections.w,
  arrowdown: keyDirections.s,
  arrowright: keyDirections.d,
  arrowleft: keyDirections.a,
})

export const isMovementKey = (key: string) => Object.hasOwn(keyDirections, key)

function forwardOf(camera: PerspectiveCamera) {
  const forward = camera.getWorldDirection(new Vector3()).setY(0)
  const isLevel = forward.lengthSq() > MIN_HORIZONTAL
  return { forward: isLevel ? forward.normalize() : forward, isLevel }
}

function shift({ camera, controls }: OrbitCamera, offset: Vector3) {
  camera.position.add(offset)
  controls.target.add(offset)
  controls.update()
}

/**
 * Moves the camera by the pressed keys. The further the camera is from the point that it looks at,
 * the faster it moves: by 1.5 times this distance per second.
 */
export function moveByKeys(eye: OrbitCamera, pressed: ReadonlySet<string>, seconds: number) {
  const { camera, controls } = eye
  const distance = camera.position.distanceTo(controls.target)
  const { forward } = forwardOf(camera)
  const right = forward.clone().cross(UP).normalize()
  const way = new Vector3()
  for (const key of pressed) way.add(keyDirections[key]!(forward, right))
  if (way.lengthSq() > 0) {
    shift(eye, way.normalize().multiplyScalar(Math.max(1.5 * distance, 0.5) * seconds))
  }
}

/**
 * True if the camera is so near that the wheel can't zoom in any further. The wheel then moves the
 * camera forward instead.
 */
export const isAtTarget = ({ camera, controls }: OrbitCamera) =>
  camera.position.distanceTo(controls.target) <= controls.minDistance + 0.05

export function moveForward(eye: OrbitCamera, deltaY: number) {
  const { forward, isLevel } = forwardOf(eye.camera)
  if (isLevel) shift(eye, forward.multiplyScalar((-deltaY / 100) * 0.3))
}

export function stepBack({ camera, controls }: OrbitCamera) {
  const way = camera.position.clone().sub(controls.target).normalize()
  camera.position.copy(controls.target).addScaledVector(way, 6 * controls.minDistance)
  controls.update()
}

/**
 * Starts to move the camera to another position. Call the returned function for each frame, until
 * it returns false.
 */
export function startFlight(
  { camera, controls }: OrbitCamera,
  position: Vector3Like,
  target: Vector3Like,
  duration: number,
) {
  const from = { position: camera.position.clone(), target: controls.target.clone() }
  const to = { position: new Vector3().copy(position), target: new Vector3().copy(target) }
  const begun = performance.now()
  return () => {
    const progress = duration > 0 ? Math.min((performance.now() - begun) / duration, 1) : 1
    const eased = progress < 0.5 ? 2 * progress ** 2 : -1 + (4 - 2 * progress) * progress
    camera.position.lerpVectors(from.position, to.position, eased)
    controls.target.lerpVectors(from.target, to.target, eased)
    controls.update()
    return progress < 1
  }
}
