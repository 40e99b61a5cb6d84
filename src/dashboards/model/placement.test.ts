/*
 * Checks how pins on the building model are scaled, read from stored settings and mapped between
 * the screen and the model. The first two tests call pure functions with plain values. The last
 * one builds a small scene of stacked boxes, looks straight down on it, and follows one click from
 * the screen to a surface and back.
 */
import { BoxGeometry, Matrix4, PerspectiveCamera, Plane, Raycaster, Scene, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { pinScale, pinSizeOf, pointOf } from './placement'
import { ModelParts } from './scene/modelParts'
import { useBimPlacement } from './useBimPlacement'

test('a pin shrinks with the distance, down to a size that can still be seen', () => {
  // 5 / 10 gives half of 115. At 50 the quotient would be 0.1, so the lower limit of 0.15 applies:
  // 17.25.
  const sizes = [2, 10, 50].map((distance) => 115 * pinScale(distance))
  expect(sizes).toEqual([115, 57.5, 17.25])
})

test('the stored position of a pin may be incomplete', () => {
  // `x3d` alone decides whether a pin counts as placed. The other two coordinates become 0 if they
  // aren't numbers.
  const cases: [Record<string, unknown>, unknown][] = [
    [
      { x3d: 1, y3d: 2, z3d: 3 },
      { x: 1, y: 2, z: 3 },
    ],
    [
      { x3d: -1, y3d: 'high' },
      { x: -1, y: 0, z: 0 },
    ],
    [{ y3d: 2 }, null],
    [{ x3d: '1' }, null],
  ]
  for (const [widgetConfig, point] of cases) expect(pointOf({ widgetConfig })).toEqual(point)
  expect(pinSizeOf({ widgetConfig: { w: 60, h: 0 } })).toEqual({ width: 60, height: 115 })
})

test('a click finds the visible surface, and the point found leads back to the same place on the screen', () => {
  const view = document.createElement('div')
  // The view doesn't begin at the window's corner, so a mix-up of the two coordinate systems would
  // show: (300, 150) in the window is (200, 100) in the view, its centre.
  view.getBoundingClientRect = () => new DOMRect(100, 50, 400, 200)
  Object.defineProperties(view, { clientWidth: { value: 400 }, clientHeight: { value: 200 } })
  // These planes keep what lies below 6.5 and below 4.
  const storeys = [new Plane(new Vector3(0, -1, 0), 6.5), new Plane(new Vector3(0, -1, 0), 4)]
  const model = new ModelParts([storeys[0]!])
  for (const top of [3, 6, 8, 5]) {
    const box = new BoxGeometry(2, 1, 2)
    model.add({
      elementId: top,
      layer: top === 5 ? 'LAMP' : 'SLAB',
      shapeId: 1,
      shape: () => ({
        positions: new Float32Array(box.getAttribute('position').array),
        normals: new Float32Array(box.getAttribute('normal').array),
        indices: new Uint32Array(box.index!.array),
      }),
      color: { x: 1, y: 1, z: 1, w: 1 },
      matrix: new Matrix4().setPosition(0, top - 0.5, 0).toArray(),
    })
  }
  model.build()
  const scene = new Scene().add(model.group)
  const camera = new PerspectiveCamera(60, 2, 0.1, 100)
  camera.position.y = 20
  camera.lookAt(0, 0, 0)
  // Nothing is rendered here, so the world matrices must be updated by hand before a ray is cast.
  for (const object of [scene, camera]) object.updateMatrixWorld()
  const placing = useBimPlacement(() => ({ scene, camera, raycaster: new Raycaster() }))
  const middle = { clientX: 300, clientY: 150 }

  placing.startPlacing()
  // A click that hits nothing leaves the placing mode on, so the user can try again.
  expect(placing.resolveClick({ clientX: 101, clientY: 51 }, view)).toBeNull()
  expect(placing.placingMode.value).toBe(true)

  const elementUnder = () => placing.resolveClick(middle, view)?.ifcElementId
  // The box with its top at 8 is cut away, so the ray must pass it and hit the one at 6.
  expect(elementUnder()).toBe(6)
  model.setLayerVisible('LAMP', false)
  model.cut([storeys[1]!])
  const found = placing.resolveClick(middle, view)!
  // The expected point is 0.02 above the slab's top at 3.
  expect(found.y3d).toBeCloseTo(3.02)
  expect(found).toMatchObject({ normalX: 0, normalY: 1, normalZ: 0, ifcElementId: 3 })
  expect(placing.placingMode.value).toBe(false)
  expect(placing.project(found, view)).toEqual({ x: expect.closeTo(200), y: expect.closeTo(100) })
  // A point behind the camera gives null, but one beside the view still gets a position, here left
  // of the edge.
  expect(placing.project({ x3d: 0, y3d: 21, z3d: 0 }, view)).toBeNull()
  expect(placing.project({ x3d: -60, y3d: 3, z3d: 0 }, view)!.x).toBeLessThan(0)
})
