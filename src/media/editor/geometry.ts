import { withoutRoundingError } from '@/ui/numbers'

export interface Size {
  width: number
  height: number
}

/** `left` and `top` are the place of the upper left corner. */
export interface Box extends Size {
  left: number
  top: number
}

/** A fitted picture fills this share of the available space. */
const FILL_SHARE = 0.9
const ZOOM_STEP = 1.25
const MAX_ZOOM = 10
const MIN_ZOOM = 0.05

/**
 * Returns the zoom and offset that centre a picture in the available space, even if it is rotated.
 */
export function centeredView(available: Size, picture: Size, degrees = 0) {
  const neededSize = rotatedSize(picture, degrees)
  const zoom =
    Math.min(available.width / neededSize.width, available.height / neededSize.height) * FILL_SHARE
  return {
    zoom,
    left: (available.width - picture.width * zoom) / 2,
    top: (available.height - picture.height * zoom) / 2,
  }
}

export const zoomedIn = (zoom: number) => Math.min(zoom * ZOOM_STEP, MAX_ZOOM)
/**
 * Zooms out, but not below `MIN_ZOOM`. A huge picture may be fitted with a zoom that is already
 * below `MIN_ZOOM`. This zoom then stays, because going up to `MIN_ZOOM` would enlarge the picture.
 */
export const zoomedOut = (zoom: number) => Math.max(zoom / ZOOM_STEP, Math.min(zoom, MIN_ZOOM))

/** Scales a size down to fit into `limit`. A smaller size stays as it is. */
export function fitWithin({ width, height }: Size, limit?: Size): Size {
  const factor = limit ? Math.min(1, limit.width / width, limit.height / height) : 1
  return {
    width: Math.max(1, Math.round(width * factor)),
    height: Math.max(1, Math.round(height * factor)),
  }
}

/**
 * Returns the position and size of a new crop frame. If `ratio` is 0, the frame has the proportions
 * of the picture.
 */
export function cropFrame(picture: Size, ratio: number): Box {
  const width = picture.width * 0.8
  const height = ratio > 0 ? width / ratio : picture.height * 0.8
  return {
    width,
    height,
    left: (picture.width - width) / 2,
    top: (picture.height - height) / 2,
  }
}

/** Rounds the crop frame to whole pixels. Otherwise the cropped picture would be blurred. */
export function wholePixels({ left, top, width, height }: Box): Box {
  return {
    left: Math.round(left),
    top: Math.round(top),
    width: Math.max(1, Math.floor(withoutRoundingError(width))),
    height: Math.max(1, Math.floor(withoutRoundingError(height))),
  }
}

/** Returns the size of the rectangle that a rotated picture needs. */
export function rotatedSize({ width, height }: Size, degrees: number): Size {
  const angle = radians(degrees)
  const cos = Math.abs(Math.cos(angle))
  const sin = Math.abs(Math.sin(angle))
  return {
    width: Math.ceil(withoutRoundingError(width * cos + height * sin)),
    height: Math.ceil(withoutRoundingError(width * sin + height * cos)),
  }
}

export const radians = (degrees: number) => (degrees * Math.PI) / 180

/**
 * Returns the scale of a new layer, so that it covers at most half the width and height of the
 * picture.
 */
export function layerScale(layer: Size, picture: Size): number {
  return Math.min(1, picture.width / 2 / layer.width, picture.height / 2 / layer.height)
}
