import type { DashboardWidgetRecord } from '@/devices/model/types'
import type { WidgetConfig } from '../types'
import type { Canvas, LayoutConfig } from './canvas'

/*
 * Hubs have plans in three formats:
 * - The oldest plans have a size in pixels: the size of a common device (`layoutSizePresetId`), or
 *   a custom size (`customLayoutWidth`). Widgets are placed in the same pixels.
 * - In later plans, widgets are placed in percent of the plan.
 * - Today, a plan has an aspect ratio, and widgets are placed in pixels of the canvas
 *   (`canvas.ts`).
 */

type StoredWidget = Pick<DashboardWidgetRecord, 'id' | 'widgetConfig'>
export type WidgetPatch = { widgetConfig: WidgetConfig }

const isSet = (value: unknown) => value !== undefined && value !== null

const legacyLayoutSizePresets: Record<string, Canvas & { successor: string }> = {
  'desktop-1080p': { width: 1920, height: 1080, successor: 'widescreen-16-9' },
  'desktop-768p': { width: 1366, height: 768, successor: 'widescreen-16-9' },
  'tablet-landscape': { width: 1024, height: 768, successor: 'standard-4-3' },
  'tablet-portrait': { width: 768, height: 1024, successor: 'portrait-9-16' },
  'mobile-iphone': { width: 375, height: 667, successor: 'widescreen-16-9' },
}

const legacyPreset = (id: unknown) =>
  Object.hasOwn(legacyLayoutSizePresets, String(id))
    ? legacyLayoutSizePresets[String(id)]
    : undefined

/** Returns the size in pixels that an old plan has if it doesn't use one of the presets. */
function customSize(config: LayoutConfig): Canvas | undefined {
  const width = Number(config?.customLayoutWidth)
  const height = Number(config?.customLayoutHeight)
  return width > 0 && height > 0 ? { width, height } : undefined
}

export function isLegacyLayoutConfig(config: LayoutConfig): boolean {
  if (!config) return false
  return (
    (Boolean(config.layoutSizePresetId) && !config.aspectRatioPresetId) ||
    (customSize(config) !== undefined && !config.customRatioX)
  )
}

export function migrateLayoutConfig(config: NonNullable<LayoutConfig>): Record<string, unknown> {
  if (!isLegacyLayoutConfig(config)) return config
  const { layoutSizePresetId, customLayoutWidth: _, customLayoutHeight: __, ...next } = config
  const successor = legacyPreset(layoutSizePresetId)?.successor
  if (successor) next.aspectRatioPresetId = successor
  const size = customSize(config)
  if (size) {
    const divisor = greatestCommonDivisor(size.width, size.height)
    next.customRatioX = size.width / divisor
    next.customRatioY = size.height / divisor
  }
  return next
}

const greatestCommonDivisor = (one: number, other: number): number =>
  other === 0 ? one : greatestCommonDivisor(other, one % other)

/**
 * Returns the size in pixels that a plan has in the oldest format. Its widgets are placed in these
 * pixels.
 */
export function getLegacyLayoutDimensions(config: LayoutConfig): Canvas {
  const { width, height } = legacyPreset(config?.layoutSizePresetId) ??
    customSize(config) ?? { width: 1920, height: 1080 }
  return { width, height }
}

export const isPixelPlacement = (config: WidgetConfig | undefined) =>
  isSet(config?.x) && !isSet(config?.xPct)

export const isPercentPlacement = (config: WidgetConfig | undefined) =>
  isSet(config?.xPct) && !isSet(config?.x)

/**
 * Adds a widget's position and size in percent to its settings. `x` and `y` stay as they are, and
 * the widget is still drawn at these pixels.
 */
export function migrateWidgetToPercent({ widgetConfig }: StoredWidget, size: Canvas): WidgetPatch {
  const percent = (value: unknown, of: number, fallback: number) =>
    isSet(value) ? (Number(value) / of) * 100 : fallback
  return {
    widgetConfig: {
      ...widgetConfig,
      xPct: percent(widgetConfig?.x, size.width, 50),
      yPct: percent(widgetConfig?.y, size.height, 50),
      widthPct: percent(widgetConfig?.width, size.width, 10),
      heightPct: percent(widgetConfig?.height, size.height, 10),
    },
  }
}

export function toPixels(config: WidgetConfig, { width, height }: Canvas) {
  const pixels = (percent: unknown, of: number) => Math.round((Number(percent) / 100) * of)
  return {
    x: pixels(config.xPct, width),
    y: pixels(config.yPct ?? 50, height),
    w: pixels(config.widthPct ?? 10, width),
    h: pixels(config.heightPct ?? 10, height),
  }
}

export function migrateWidgetToPixels(
  { widgetConfig = {} }: StoredWidget,
  canvas: Canvas,
): WidgetPatch {
  const { xPct: _, yPct: __, widthPct: ___, heightPct: ____, ...otherSettings } = widgetConfig
  return { widgetConfig: { ...otherSettings, ...toPixels(widgetConfig, canvas) } }
}
