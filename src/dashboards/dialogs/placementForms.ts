import type { DashboardWidgetRecord } from '@/devices/model/types'
import { pinSizeOf, pointOf } from '../model/placement'
import { placeOf } from '../placement'
import { boxOf } from '../plan/boxes'
import type { WidgetConfig } from '../types'

export interface PlacementField {
  key: string
  label: string
  min?: number
  max?: number
  step?: number
  hint?: string
}

export interface PlacementForm {
  groups: { title: string; note?: string; fields: PlacementField[] }[]
  /** The fields' first values. */
  values: Record<string, number>
  /** Returns the settings to store for these values. An empty field counts as 0. */
  stored: (values: Record<string, number>) => WidgetConfig
}

interface Cells {
  columns: number
  rows: number
}

/** Returns the number fields for a widget's position and size. A column layout has none. */
export function placementFormOf(
  widget: DashboardWidgetRecord,
  layoutType: string,
  cells: Cells,
): PlacementForm | undefined {
  if (layoutType === 'grid') return gridForm(widget, cells)
  if (layoutType === 'floorplan') return planForm(widget)
  return layoutType === 'bim' ? modelForm(widget) : undefined
}

function gridForm(widget: DashboardWidgetRecord, { columns, rows }: Cells): PlacementForm {
  const values = { ...placeOf(widget) }
  // A widget that is outside the grid, or reaches out of it, may stay so.
  const cell = (key: keyof typeof values, label: string, last: number) => {
    const max = Math.max(last, values[key])
    return { key, label, min: 1, max, hint: `1–${max}` }
  }
  const fields = [
    cell('col', 'Column', columns),
    cell('row', 'Row', rows),
    cell('colSpan', 'Width (cols)', columns),
    cell('rowSpan', 'Height (rows)', rows),
  ]
  return {
    groups: [{ title: 'Position & Size', fields }],
    values,
    stored: (typed) =>
      Object.fromEntries(
        fields.map(({ key, max }) => [key, Math.min(Math.max(1, typed[key] ?? 1), max)]),
      ),
  }
}

function planForm({ widgetConfig }: DashboardWidgetRecord): PlacementForm {
  const values = { ...boxOf(widgetConfig, { width: 1920, height: 1080 }) }
  const pixels = (key: string, label: string, min: number, max: number) => ({
    ...{ key, label: `${label} (px)`, min, max, step: 10 },
  })
  return {
    groups: [
      { title: 'Position', fields: [pixels('x', 'X', 0, 1920), pixels('y', 'Y', 0, 1080)] },
      { title: 'Size', fields: [pixels('w', 'Width', 30, 1920), pixels('h', 'Height', 30, 1080)] },
    ],
    values,
    // If a size is empty or 0, keep the old one. Otherwise nobody could see the widget any more.
    stored: ({ x = 0, y = 0, w, h }) => ({
      x: Math.round(x),
      y: Math.round(y),
      w: Math.round(w || values.w),
      h: Math.round(h || values.h),
    }),
  }
}

/** Rounds to whole millimetres, so that the field shows a short number. */
const readable = (metres: number) => Math.round(metres * 1000) / 1000

function modelForm(widget: DashboardWidgetRecord): PlacementForm {
  const { x, y, z } = pointOf(widget) ?? { x: 0, y: 0, z: 0 }
  const { width: w, height: h } = pinSizeOf(widget)
  const metres = (key: string, label: string) => ({ key, label, step: 0.01 })
  const pixels = (key: string, label: string) => ({ key, label, min: 30, max: 400, step: 5 })
  return {
    groups: [
      {
        title: '3D Position',
        note: 'Y is elevation (up/down). Negative values are valid — they depend on the model origin.',
        fields: [metres('x3d', 'X ↔'), metres('y3d', 'Y ↕'), metres('z3d', 'Z ↔')],
      },
      { title: 'Icon Size (px)', fields: [pixels('w', 'Width'), pixels('h', 'Height')] },
    ],
    values: { x3d: readable(x), y3d: readable(y), z3d: readable(z), w, h },
    stored: (typed) => ({ ...typed, w: Math.round(typed.w ?? 0), h: Math.round(typed.h ?? 0) }),
  }
}
