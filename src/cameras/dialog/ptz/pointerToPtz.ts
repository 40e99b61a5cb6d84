import type { PtzMove } from '../../types'

interface Size {
  width: number
  height: number
}

/**
 * If the pointer moves by a sixth of the picture's width or height between two commands, the camera
 * turns at full speed.
 */
const DRAG_SPEED = 6

// After a drag straight up or down, `-x` is -0. Adding 0 turns it into 0.
const clampToOne = (part: number) => Math.max(-1, Math.min(part, 1)) + 0

/**
 * Returns how to turn the camera after a drag, so that the picture follows the pointer: a drag to
 * the right turns the camera to the left, and a drag down turns it up. A positive `y` means down on
 * the screen but up for the camera, so only `x` changes its sign.
 */
export const moveForDrag = (x: number, y: number, area: Size): PtzMove => ({
  x: clampToOne((-x * DRAG_SPEED) / area.width),
  y: clampToOne((y * DRAG_SPEED) / area.height),
  zoom: 0,
})

/**
 * Converts a point on the screen to a position in the picture: 0 is the middle, 1 the right or
 * upper edge, and -1 the left or lower edge. Black bars beside the picture don't belong to it.
 * Until the picture has loaded, its size is unknown, so the whole area is used.
 */
export function pointInPicture(
  { clientX, clientY }: MouseEvent,
  area: DOMRect,
  picture: Size,
): { x: number; y: number } {
  const scale = Math.min(area.width / picture.width, area.height / picture.height)
  const isSized = picture.width > 0 && picture.height > 0
  const width = isSized ? picture.width * scale : area.width
  const height = isSized ? picture.height * scale : area.height
  return {
    x: clampToOne(((clientX - area.left - area.width / 2) / width) * 2),
    y: clampToOne(((area.top + area.height / 2 - clientY) / height) * 2),
  }
}
