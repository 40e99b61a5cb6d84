/** A picture's red, green and blue one after the other, from -0.5 to 0.5, as such models read it. */
export function planesOf(pixels: Uint8ClampedArray): Float32Array {
  const count = pixels.length / 4
  const planes = new Float32Array(3 * count)
  for (let pixel = 0; pixel < count; pixel++) {
    for (let plane = 0; plane < 3; plane++) {
      planes[plane * count + pixel] = pixels[4 * pixel + plane]! / 255 - 0.5
    }
  }
  return planes
}

/** Pixels as opaque as a model is sure of them. Each model has a scale of its own. */
export function maskOf(values: Float32Array, count: number): Uint8ClampedArray<ArrayBuffer> {
  let least = Infinity
  let most = -Infinity
  for (let pixel = 0; pixel < count; pixel++) {
    least = Math.min(least, values[pixel]!)
    most = Math.max(most, values[pixel]!)
  }
  const pixels = new Uint8ClampedArray(4 * count)
  for (let pixel = 0; pixel < count; pixel++) {
    pixels[4 * pixel + 3] = (255 * (values[pixel]! - least)) / (most - least || 1)
  }
  return pixels
}
