import { radians, rotatedSize, type Box, type Size } from './geometry'
import type { ImageFormat, ImageSource } from './useImageEditor'

export type Bitmap = HTMLImageElement | HTMLCanvasElement
/** A step of editing, such as crop or rotate: returns the changed picture. */
export type PictureChange = (bitmap: Bitmap) => Bitmap
/**
 * A change that an open tool shows but hasn't applied yet. `part` is the area that the changed
 * picture will cover, in coordinates of the present picture.
 */
export interface PendingChange {
  change: PictureChange
  part: Box
}

export function sizeOf(bitmap: Bitmap): Size {
  return bitmap instanceof HTMLImageElement
    ? { width: bitmap.naturalWidth, height: bitmap.naturalHeight }
    : { width: bitmap.width, height: bitmap.height }
}

export async function readBitmap(source: ImageSource): Promise<Bitmap> {
  const address = typeof source === 'string' ? source : URL.createObjectURL(source)
  const image = new Image()
  // Without `crossOrigin`, the editor could show a picture from another server, but not save it:
  // the browser doesn't export a canvas that contains such a picture.
  image.crossOrigin = 'anonymous'
  image.src = address
  try {
    await image.decode()
  } finally {
    if (address !== source) URL.revokeObjectURL(address)
  }
  if (!image.naturalWidth || !image.naturalHeight) throw new Error('The picture has no size')
  return image
}

/**
 * Every device can draw a canvas of this many pixels. On a larger one, some devices draw nothing at
 * all, without an error.
 */
const SAFE_PIXELS = 4096 * 4096

/**
 * Creates a canvas and lets `paint` draw on it. Throws if the device can't draw a canvas this
 * large.
 */
export function drawOnCanvas(
  { width, height }: Size,
  paint: (context: CanvasRenderingContext2D) => void,
): HTMLCanvasElement {
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  const context = canvas.getContext('2d')
  if (!context || (width * height > SAFE_PIXELS && !canDraw(context))) {
    freeBitmap(canvas)
    throw new Error('The picture is too large')
  }
  context.imageSmoothingQuality = 'high'
  paint(context)
  return canvas
}

function canDraw(context: CanvasRenderingContext2D) {
  context.fillRect(0, 0, 1, 1)
  const isDrawn = context.getImageData(0, 0, 1, 1).data[3] === 255
  context.clearRect(0, 0, 1, 1)
  return isDrawn
}

/** Frees the memory of a canvas at once. The browser's garbage collection may come much later. */
export function freeBitmap(bitmap: Bitmap | undefined) {
  if (bitmap instanceof HTMLCanvasElement) bitmap.width = bitmap.height = 0
}

export const cropBitmap = (bitmap: Bitmap, { left, top, ...size }: Box) =>
  drawOnCanvas(size, (context) => {
    context.imageSmoothingEnabled = false
    context.drawImage(bitmap, -left, -top)
  })

export const resizeBitmap = (bitmap: Bitmap, size: Size) =>
  drawOnCanvas(size, (context) => context.drawImage(bitmap, 0, 0, size.width, size.height))

export function rotateBitmap(bitmap: Bitmap, degrees: number) {
  const { width, height } = sizeOf(bitmap)
  const newSize = rotatedSize({ width, height }, degrees)
  return drawOnCanvas(newSize, (context) => {
    // A rotation by 90° only moves pixels, and smoothing would blur them. Other angles need
    // smoothing.
    context.imageSmoothingEnabled = degrees % 90 !== 0
    context.translate(newSize.width / 2, newSize.height / 2)
    context.rotate(radians(degrees))
    context.drawImage(bitmap, -width / 2, -height / 2)
  })
}

export function mirrorBitmap(bitmap: Bitmap, direction: 'horizontal' | 'vertical') {
  const { width, height } = sizeOf(bitmap)
  return drawOnCanvas({ width, height }, (context) => {
    context.imageSmoothingEnabled = false
    if (direction === 'horizontal') context.setTransform(-1, 0, 0, 1, width, 0)
    else context.setTransform(1, 0, 0, -1, 0, height)
    context.drawImage(bitmap, 0, 0)
  })
}

export const encodeCanvas = (canvas: HTMLCanvasElement, format: ImageFormat, quality?: number) =>
  new Promise<Blob>((resolve, reject) => {
    const onEncoded = (blob: Blob | null) =>
      blob ? resolve(blob) : reject(new Error('The picture could not be encoded'))
    canvas.toBlob(onEncoded, `image/${format}`, quality || 0.9)
  })
