/**
 * Converts RGBA pixels into the input of a model: first all red values, then all green, then all
 * blue, each from -0.5 to 0.5.
 */
export function toModelInput(pixels: Uint8ClampedArray): Float32Array {
  const count = pixels.length / 4
  const planes = new Float32Array(3 * count)
  for (let pixel = 0; pixel < count; pixel++) {
    for (let plane = 0; plane < 3; plane++) {
      planes[plane * count + pixel] = pixels[4 * pixel + plane]! / 255 - 0.5
    }
  }
  return planes
}

/**
 * Converts the output of a model into pixels. The higher the value of a pixel, the surer the model
 * is that the pixel belongs to the foreground, and the more opaque it becomes. The lowest value
 * becomes transparent and the highest opaque, because the range of values differs from model to
 * model.
 */
export function toMaskPixels(values: Float32Array, count: number): Uint8ClampedArray<ArrayBuffer> {
  let min = Infinity
  let max = -Infinity
  for (let pixel = 0; pixel < count; pixel++) {
    min = Math.min(min, values[pixel]!)
    max = Math.max(max, values[pixel]!)
  }
  const pixels = new Uint8ClampedArray(4 * count)
  for (let pixel = 0; pixel < count; pixel++) {
    pixels[4 * pixel + 3] = (255 * (values[pixel]! - min)) / (max - min || 1)
  }
  return pixels
}
