/*
 * Checks the pure calculations of sizes, zooms and offsets against fixed results, including edges
 * such as a side that would round to zero.
 */
import { expect, test } from 'vitest'
import {
  cropFrame,
  centeredView,
  layerScale,
  fitWithin,
  rotatedSize,
  wholePixels,
  zoomedIn,
  zoomedOut,
} from './geometry'

const size = (width: number, height: number) => ({ width, height })
const box = (left: number, top: number, width: number, height: number) => ({
  left,
  top,
  width,
  height,
})

// In the fifth case, the factor 512 / 5000 would round the height to 0, so it is raised to 1.
test.each([
  [size(4000, 3000), size(512, 512), size(512, 384)],
  [size(1000, 500), size(512, 512), size(512, 256)],
  [size(300, 200), size(512, 512), size(300, 200)],
  [size(400, 900), size(512, 300), size(133, 300)],
  [size(5000, 2), size(512, 512), size(512, 1)],
  [size(4000, 3000), undefined, size(4000, 3000)],
])('%o is scaled down to fit into %o: %o', (picture, limit, result) => {
  expect(fitWithin(picture, limit)).toEqual(result)
})

// At 45°, each side needs about 141.4 pixels and is rounded up, so that no corner is cut off.
test.each([
  [size(4000, 3000), 90, size(3000, 4000)],
  [size(400, 300), 180, size(400, 300)],
  [size(400, 300), -270, size(300, 400)],
  [size(100, 100), 45, size(142, 142)],
  [size(100, 100), 0.5, size(101, 101)],
])('%o rotated by %d° needs %o', (picture, degrees, result) => {
  expect(rotatedSize(picture, degrees)).toEqual(result)
})

// With the ratio 1, 80% of the width, 3200 pixels, also becomes the height. That exceeds 3000, so
// `top` is negative.
test.each([
  [size(4000, 3000), 1, box(400, -100, 3200, 3200)],
  [size(1000, 500), 0, box(100, 50, 800, 400)],
  [size(1500, 900), 16 / 9, box(150, 112.5, 1200, 675)],
])('the first crop frame for %o with the ratio %d is %o', (picture, ratio, frame) => {
  expect(cropFrame(picture, ratio)).toEqual(frame)
})

test('a crop frame is cut to whole pixels, but a rounding error costs no pixel', () => {
  expect(wholePixels(box(10.4, -0.6, 449.99999999999994, 0.2))).toEqual(box(10, -1, 450, 1))
})

test('a picture is centred and fills nine tenths of the available space, even if it is rotated', () => {
  expect(centeredView(size(1000, 500), size(2000, 500))).toEqual({
    zoom: 0.45,
    left: 50,
    top: 137.5,
  })
  // After the turn, the picture needs 500 × 1000, so the height limits the zoom: 500 / 1000 × 0.9.
  // The offsets still use the unrotated size: (1000 - 450) / 2 = 275.
  expect(centeredView(size(1000, 500), size(1000, 500), 90)).toEqual({
    zoom: 0.45,
    left: 275,
    top: 137.5,
  })
})

test('zooming stops at both limits, and zooming out never enlarges the picture', () => {
  expect(zoomedIn(1)).toBe(1.25)
  expect(zoomedIn(9)).toBe(10)
  expect(zoomedOut(0.055)).toBe(0.05)
  expect(zoomedOut(0.03)).toBe(0.03)
})

test('a layer covers half of the picture at most', () => {
  // The height is the tighter limit here: 800 / 2 = 400.
  expect(layerScale(size(3000, 3000), size(1000, 800))).toBeCloseTo(400 / 3000)
  expect(layerScale(size(100, 100), size(1000, 800))).toBe(1)
})
