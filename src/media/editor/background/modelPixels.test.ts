/*
 * Checks both pixel conversions of a model on inputs small enough to verify by hand.
 */
import { expect, test } from 'vitest'
import { toMaskPixels, toModelInput } from './modelPixels'

test('pixels are converted for a model, and its output is scaled to full opacity', () => {
  const pixels = new Uint8ClampedArray([255, 0, 51, 255, 0, 255, 204, 255])
  const rounded = [...toModelInput(pixels)].map((value) => Math.round(value * 10) / 10)
  expect(rounded).toEqual([0.5, -0.5, -0.5, 0.5, -0.3, 0.3])

  const opacity = (values: number[]) =>
    [...toMaskPixels(new Float32Array(values), values.length)].filter((_, at) => at % 4 === 3)
  expect(opacity([-2, 0, 2])).toEqual([0, 128, 255])
  // Without a range, the divisor falls back to 1, so equal values all become transparent.
  expect(opacity([1, 1])).toEqual([0, 0])
})
