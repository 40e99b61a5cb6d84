/*
 * Tests daylight, camera moves, the render loop, layer names and the store of scenes without a
 * real renderer. Cameras come from `eyeAt`, frames are run by hand from a queue, and a scene's
 * world is a plain object with a mocked `dispose`. The store outlives a single test, so the
 * session is ended after each one to empty it.
 */
import { PerspectiveCamera, Vector3 } from 'three'
import { afterEach, expect, test, vi } from 'vitest'
import { endSession } from '@/core/session'
import { daylightAt } from './daylight'
import { createRenderLoop } from './renderLoop'
import { layerOf } from './ifcReader'
import { isAtTarget, moveByKeys, stepBack, moveForward } from './cameraMoves'
import { getBimSceneState } from './sceneState'
import type { World } from './world'

afterEach(() => endSession())

test('the light depends on the time of day', () => {
  // Gives the sun's elevation in degrees, its colour, its intensity and the sky's colour. A
  // negative elevation means that the sun is below the horizon.
  const lightAt = (hour: number) => {
    const { sunPosition, sun, sunIntensity, sky } = daylightAt(hour)
    const elevation = (Math.asin(sunPosition.y / sunPosition.length()) * 180) / Math.PI
    return [
      Math.round(elevation),
      `#${sun.getHexString()}`,
      +sunIntensity.toFixed(2),
      sky.getHexString(),
    ]
  }
  expect(lightAt(5.5)).toEqual([2, '#ff4400', 0.3, 'ff7733'])
  expect(lightAt(12)).toEqual([70, '#fff5e0', 1.4, '6699cc'])
  expect(lightAt(16)).toEqual([35, '#fff5e0', 1.4, '6699cc'])
  // The evening light fades gradually: a quarter of an hour after 16, 1.4 has become 1.29.
  expect(lightAt(16.25)[2]).toBe(1.29)
  expect(lightAt(19)).toEqual([-20, '#112244', 0.05, '060610'])
  const sunDirection = (hour: number) => daylightAt(hour).sunPosition.normalize()
  expect([sunDirection(6).z > 0.9, sunDirection(12).x > 0.3, sunDirection(18).z < -0.9]).toEqual([
    true,
    true,
    true,
  ])
})

/**
 * `update` only turns the camera to the target. It doesn't enforce `minDistance`.
 */
function eyeAt(position: [number, number, number], target: [number, number, number]) {
  const camera = new PerspectiveCamera()
  camera.position.set(...position)
  const controls = {
    target: new Vector3(...target),
    minDistance: 0.5,
    update: () => (camera.lookAt(controls.target), true),
  }
  controls.update()
  return { camera, controls }
}

test('the wheel moves the camera forward once it is at its target, the keys move it from any distance', () => {
  const eye = eyeAt([0, 1.6, 0], [0, 1.6, -0.5])
  expect(isAtTarget(eye)).toBe(true)
  moveForward(eye, -100)
  expect(eye.camera.position.toArray()).toEqual([0, 1.6, -0.3])
  expect(eye.controls.target.toArray()).toEqual([0, 1.6, -0.8])

  // Looking straight down leaves no direction along the ground, so the camera stays put.
  const above = eyeAt([0, 1.6, 0], [0, 1.1, 0])
  moveForward(above, -100)
  expect(above.camera.position.toArray()).toEqual([0, 1.6, 0])

  const far = eyeAt([0, 0, 4], [0, 0, 0])
  expect(isAtTarget(far)).toBe(false)
  // The distance is 4, so 0.1 seconds cover 1.5 * 4 * 0.1 = 0.6, shared between two directions at
  // right angles.
  moveByKeys(far, new Set(['w', 'e']), 0.1)
  // In one second, the camera moves by 1.5 times its distance from the point that it looks at. Here
  // it moves forwards and up at the same time.
  const step = 0.6 / Math.SQRT2
  expect(far.camera.position.distanceTo(new Vector3(0, step, 4 - step))).toBeLessThan(1e-6)

  stepBack(eye)
  expect(eye.camera.position.distanceTo(eye.controls.target)).toBeCloseTo(3)
})

test('nothing is drawn while nothing moves', () => {
  const frameCallbacks: FrameRequestCallback[] = []
  // `push` returns the new length, which is never 0, so the loop takes it for a pending request
  // and the second `wake` adds no frame.
  vi.stubGlobal('requestAnimationFrame', (run: FrameRequestCallback) => frameCallbacks.push(run))
  const steps: number[] = []
  // Asks for another frame after the first two, but not after the third.
  const frames = createRenderLoop((seconds) => steps.push(seconds) < 3)
  const drawAt = (now: number) => frameCallbacks.splice(0).forEach((run) => run(now))
  frames.wake()
  frames.wake()
  // The pause of 3.984 seconds before 5000 is limited to 0.1. At 5016 the queue is empty.
  for (const now of [1000, 1016, 5000, 5016]) drawAt(now)
  expect(steps).toEqual([0, 0.016, 0.1])
  frames.wake()
  drawAt(9000)
  expect(steps.at(-1)).toBe(0)
  vi.unstubAllGlobals()
})

test('a layer without a known type is named by its code', () => {
  expect(layerOf('IfcWallStandardCase', 1)).toBe('WALLSTANDARDCASE')
  expect(layerOf('<web-ifc-type-unknown>', 12345)).toBe('Type_12345')
})

test('only the last four buildings keep their WebGL context, and signing out releases them all', () => {
  const open = (id: string) => {
    const scene = getBimSceneState(id)
    const dispose = vi.fn()
    scene.state.value ??= { ...eyeAt([1, 2, 3], [0, 0, 0]), dispose } as unknown as World
    return { scene, dispose }
  }
  const first = open('first')
  // The camera's position is saved on release only if a model was loaded.
  first.scene.modelLoaded.value = true
  first.scene.timeOfDay.value = 18
  const second = open('second')
  // Opening `first` again moves it behind `fourth`, so `fifth` pushes out `second`, which is now
  // the oldest.
  for (const id of ['third', 'fourth', 'first', 'fifth']) open(id)
  expect(first.dispose).not.toHaveBeenCalled()
  expect(second.dispose).toHaveBeenCalledOnce()

  // These release `third`, `fourth` and `first` in turn.
  for (const id of ['second', 'third', 'fourth']) open(id)
  expect(first.dispose).toHaveBeenCalledOnce()
  const again = getBimSceneState('first')
  expect([again.timeOfDay.value, again.modelLoaded.value]).toEqual([18, false])
  expect(again.lastView?.position.toArray()).toEqual([1, 2, 3])

  endSession()
  expect(getBimSceneState('first').timeOfDay.value).toBe(12)
})
