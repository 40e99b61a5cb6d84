import { radians, turned, type Box, type Size } from './geometry'
import type { ImageFormat, ImageSource } from './useImageEditor'

export type Bitmap = HTMLImageElement | HTMLCanvasElement
/** What a tool makes of the picture. */
export type Change = (bitmap: Bitmap) => Bitmap
/** What a tool shows before it is applied, and which part of the scene the picture fills then. */
export interface Pending {
  change: Change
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
  // Without it a picture of another server could be shown, but never saved.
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

/** Every device takes as many pixels. Of more, some draw nothing at all, and tell nobody. */
const ALWAYS_POSSIBLE = 4096 * 4096

/** A new bitmap with what `paint` puts on it. */
export function painted(
  { width, height }: Size,
  paint: (context: CanvasRenderingContext2D) => void,
): HTMLCanvasElement {
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  const context = canvas.getContext('2d')
  if (!context || (width * height > ALWAYS_POSSIBLE && !canDraw(context))) {
    release(canvas)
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

/** Gives the memory back now: a browser may not notice for long how much hangs on a bitmap. */
export function release(bitmap: Bitmap | undefined) {
  if (bitmap instanceof HTMLCanvasElement) bitmap.width = bitmap.height = 0
}

export const cropped = (bitmap: Bitmap, { left, top, ...size }: Box) =>
  painted(size, (context) => {
    context.imageSmoothingEnabled = false
    context.drawImage(bitmap, -left, -top)
  })

export const resized = (bitmap: Bitmap, size: Size) =>
  painted(size, (context) => context.drawImage(bitmap, 0, 0, size.width, size.height))

export function rotated(bitmap: Bitmap, degrees: number) {
  const { width, height } = sizeOf(bitmap)
  const room = turned({ width, height }, degrees)
  return painted(room, (context) => {
    // Pixels that fall on pixels stay as they are.
    context.imageSmoothingEnabled = degrees % 90 !== 0
    context.translate(room.width / 2, room.height / 2)
    context.rotate(radians(degrees))
    context.drawImage(bitmap, -width / 2, -height / 2)
  })
}

export function mirrored(bitmap: Bitmap, direction: 'horizontal' | 'vertical') {
  const { width, height } = sizeOf(bitmap)
  return painted({ width, height }, (context) => {
    context.imageSmoothingEnabled = false
    if (direction === 'horizontal') context.setTransform(-1, 0, 0, 1, width, 0)
    else context.setTransform(1, 0, 0, -1, 0, height)
    context.drawImage(bitmap, 0, 0)
  })
}

export const encoded = (canvas: HTMLCanvasElement, format: ImageFormat, quality?: number) =>
  new Promise<Blob>((resolve, reject) => {
    const take = (blob: Blob | null) =>
      blob ? resolve(blob) : reject(new Error('The picture could not be encoded'))
    canvas.toBlob(take, `image/${format}`, quality || 0.9)
  })
