import type { DashboardRecord } from '@/devices/model/types'
import { aspectRatioPresets } from '../plan/canvas'

/** The layouts that this client draws, in the order in which they are offered. */
export const layoutTypes = [
  { value: 'column', label: 'Column' },
  { value: 'floorplan', label: 'Floor Plan' },
  { value: 'bim', label: 'BIM / IFC Model' },
  { value: 'grid', label: 'Grid' },
]

const clampCount = (value: number | null, fallback: number, max: number) =>
  Math.min(Math.max(1, Math.round(value || fallback)), max)

export interface LayoutForm {
  layoutType: string
  gridColumns: number | null
  gridRows: number | null
  columns: number | null
  /**
   * The aspect ratio of a floor plan: a preset's id, `CUSTOM_RATIO`, or empty if none is chosen
   * yet.
   */
  aspectRatio: string
  customRatioX: number | null
  customRatioY: number | null
}

export const CUSTOM_RATIO = 'custom'

export const emptyLayout = (layoutType: string): LayoutForm => ({
  layoutType,
  gridColumns: 12,
  gridRows: 4,
  columns: 2,
  aspectRatio: '',
  customRatioX: 16,
  customRatioY: 9,
})

/** Returns the form's values for a stored dashboard. */
export function layoutFormOf({ layoutType, layoutConfig = {} }: DashboardRecord): LayoutForm {
  const { columns, rows, aspectRatioPresetId, customRatioX, customRatioY } = layoutConfig
  const ratio = customRatioX && customRatioY ? CUSTOM_RATIO : aspectRatioPresets[0]!.id
  return {
    layoutType: layoutType || 'grid',
    gridColumns: Number(columns) || 12,
    gridRows: Number(rows) || 4,
    columns: Number(columns) || 2,
    aspectRatio: String(aspectRatioPresetId || ratio),
    customRatioX: Number(customRatioX) || 16,
    customRatioY: Number(customRatioY) || 9,
  }
}

/** Returns the `layoutConfig` to store for the form's values. */
export function layoutConfigOf(form: LayoutForm, maxColumns: number): Record<string, unknown> {
  if (form.layoutType === 'grid') {
    return { columns: clampCount(form.gridColumns, 12, 12), rows: clampCount(form.gridRows, 4, 12) }
  }
  if (form.layoutType === 'column') return { columns: clampCount(form.columns, 2, maxColumns) }
  return form.layoutType === 'floorplan' ? ratioConfigOf(form) : {}
}

function ratioConfigOf({
  aspectRatio,
  customRatioX,
  customRatioY,
}: LayoutForm): Record<string, unknown> {
  if (aspectRatio !== CUSTOM_RATIO) return aspectRatio ? { aspectRatioPresetId: aspectRatio } : {}
  return {
    customRatioX: clampCount(customRatioX, 16, 32),
    customRatioY: clampCount(customRatioY, 9, 32),
  }
}
