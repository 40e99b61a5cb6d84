import type { WidgetConfig } from '../types'
import type { Canvas } from './canvas'
import { isPercentPlacement, toPixels } from './legacyPlans'

export interface Box {
  x: number
  y: number
  w: number
  h: number
}

/** Width and height of a widget that has no stored size. */
export const DEFAULT_SIZE = 115
const MIN_SIZE = 30
const RASTER = 10

export const snap = (value: number) => Math.round(value / RASTER) * RASTER

const numberOr = (value: unknown, fallback: number) => {
  const number = Number(value ?? fallback)
  return Number.isFinite(number) ? number : fallback
}

/** Returns a widget's position and size on the plan, in pixels of the canvas. */
export function boxOf(config: WidgetConfig | undefined, canvas: Canvas): Box {
  const { x, y, w, h } = isPercentPlacement(config) ? toPixels(config!, canvas) : (config ?? {})
  return {
    x: numberOr(x, Math.round(canvas.width / 2)),
    y: numberOr(y, Math.round(canvas.height / 2)),
    w: numberOr(w, DEFAULT_SIZE),
    h: numberOr(h, DEFAULT_SIZE),
  }
}

/**
 * Returns the boxes moved by `dx` and `dy`, rounded to the plan's raster. If one of them would
 * leave the canvas it returns null, because a group moves together or not at all.
 */
export function moveBoxes(
  boxes: ReadonlyMap<string, Box>,
  dx: number,
  dy: number,
  canvas: Canvas,
): Map<string, Box> | null {
  const movedBoxes = new Map<string, Box>()
  for (const [id, { x, y, w, h }] of boxes) {
    const [left, top] = [x + dx, y + dy]
    if (left < 0 || top < 0 || left + w > canvas.width || top + h > canvas.height) return null
    movedBoxes.set(id, { x: snap(left), y: snap(top), w, h })
  }
  return movedBoxes
}

/** Returns where the top left corner of a box is placed when it is dragged to this point. */
export const cornerAt = (x: number, y: number, canvas: Canvas) => ({
  x: snap(Math.min(Math.max(x, 0), canvas.width)),
  y: snap(Math.min(Math.max(y, 0), canvas.height)),
})

export const directions = ['nw', 'n', 'ne', 'e', 'se', 's', 'sw', 'w'] as const
export type Direction = (typeof directions)[number]

/**
 * Returns the size of a box after one of its handles was dragged. The top left corner stays in
 * place, whichever handle the user drags.
 */
export function resizeBox(
  { w, h }: Pick<Box, 'w' | 'h'>,
  direction: Direction,
  dx: number,
  dy: number,
  canvas: Canvas,
): Pick<Box, 'w' | 'h'> {
  const right = direction.includes('e') ? dx : direction.includes('w') ? -dx : 0
  const down = direction.includes('s') ? dy : direction.includes('n') ? -dy : 0
  const clampSize = (size: number, growth: number, most: number) =>
    snap(Math.min(most, Math.max(MIN_SIZE, size + growth)))
  return { w: clampSize(w, right, canvas.width), h: clampSize(h, down, canvas.height) }
}
