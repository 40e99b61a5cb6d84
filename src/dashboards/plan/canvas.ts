import type { DashboardRecord } from '@/devices/model/types'

export type LayoutConfig = DashboardRecord['layoutConfig']

export interface Canvas {
  width: number
  height: number
}

export interface AspectRatioPreset {
  id: string
  name: string
  ratioX: number
  ratioY: number
  aspectRatio: number
  category: 'widescreen' | 'standard' | 'square' | 'portrait'
}

const preset = (
  id: string,
  name: string,
  ratioX: number,
  ratioY: number,
  category: AspectRatioPreset['category'],
): AspectRatioPreset => ({ id, name, ratioX, ratioY, aspectRatio: ratioX / ratioY, category })

/**
 * The aspect ratios that are offered for a plan, besides a custom one. The first one is the
 * default.
 */
export const aspectRatioPresets: readonly AspectRatioPreset[] = [
  preset('widescreen-16-9', 'Widescreen (16:9)', 16, 9, 'widescreen'),
  preset('standard-4-3', 'Standard (4:3)', 4, 3, 'standard'),
  preset('photo-3-2', 'Photo (3:2)', 3, 2, 'standard'),
  preset('square-1-1', 'Square (1:1)', 1, 1, 'square'),
  preset('portrait-9-16', 'Portrait (9:16)', 9, 16, 'portrait'),
]

export const findAspectRatioPreset = (id: unknown) =>
  aspectRatioPresets.find((item) => item.id === id)

const LONG_SIDE = 1920

/** Returns the size of the canvas. The long side always has 1920 pixels, whatever the screen. */
export const canvasSizeForAspectRatio = (ratio: number): Canvas =>
  ratio >= 1
    ? { width: LONG_SIDE, height: Math.round(LONG_SIDE / ratio) }
    : { width: Math.round(LONG_SIDE * ratio), height: LONG_SIDE }

const MAX_RATIO = 32

/** Returns a picture's aspect ratio in small whole numbers, such as 16 and 9. */
export function ratioOfPicture({ width, height }: Canvas) {
  let best = { customRatioX: 1, customRatioY: 1 }
  let smallestError = Infinity
  for (let customRatioY = 1; customRatioY <= MAX_RATIO; customRatioY++) {
    const exact = (customRatioY * width) / height
    const customRatioX = Math.min(Math.max(1, Math.round(exact)), MAX_RATIO)
    const error = Math.abs(Math.log(customRatioX / exact))
    // If two ratios are equally close, keep the first one: it has the smaller numbers.
    if (error < smallestError - 1e-9)
      [best, smallestError] = [{ customRatioX, customRatioY }, error]
  }
  return best
}

export function resolveFloorPlanCanvas(config: LayoutConfig): Canvas & { aspectRatio: number } {
  const custom = Number(config?.customRatioX) / Number(config?.customRatioY)
  const aspectRatio =
    findAspectRatioPreset(config?.aspectRatioPresetId)?.aspectRatio ??
    (custom > 0 && custom < Infinity ? custom : aspectRatioPresets[0]!.aspectRatio)
  return { aspectRatio, ...canvasSizeForAspectRatio(aspectRatio) }
}

/** True if the plan still has the default aspect ratio. */
export const hasDefaultAspectRatio = (config: LayoutConfig) =>
  resolveFloorPlanCanvas(config).aspectRatio === aspectRatioPresets[0]!.aspectRatio
