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
  /** The values that the fields show at first. */
  initialValues: Record<string, number>
  /** Returns the settings to store for these values. An empty field counts as 0. */
  toSettings: (values: Record<string, number>) => WidgetConfig
}

interface GridSize {
  columns: number
  rows: number
}

/** Returns the number fields for a widget's position and size. A column layout has none. */
export function placementFormOf(
  widget: DashboardWidgetRecord,
  layoutType: string,
  cells: GridSize,
): PlacementForm | undefined {
  if (layoutType === 'grid') return gridForm(widget, cells)
  if (layoutType === 'floorplan') return planForm(widget)
  return layoutType === 'bim' ? modelForm(widget) : undefined
}

function gridForm(widget: DashboardWidgetRecord, { columns, rows }: GridSize): PlacementForm {
  const values = { ...placeOf(widget) }
  // If the widget is partly or fully outside the grid, the fields also accept its present place.
  // Otherwise, saving another setting would move or shrink the widget.
  const cellField = (key: keyof typeof values, label: string, last: number) => {
    const max = Math.max(last, values[key])
    return { key, label, min: 1, max, hint: `1–${max}` }
  }
  const fields = [
    cellField('col', 'Column', columns),
    cellField('row', 'Row', rows),
    cellField('colSpan', 'Width (cols)', columns),
    cellField('rowSpan', 'Height (rows)', rows),
  ]
  return {
    groups: [{ title: 'Position & Size', fields }],
    initialValues: values,
    toSettings: (typedValues) =>
      Object.fromEntries(
        fields.map(({ key, max }) => [key, Math.min(Math.max(1, typedValues[key] ?? 1), max)]),
      ),
  }
}

function planForm({ widgetConfig }: DashboardWidgetRecord): PlacementForm {
  const values = { ...boxOf(widgetConfig, { width: 1920, height: 1080 }) }
  const pixelField = (key: string, label: string, min: number, max: number) => ({
    ...{ key, label: `${label} (px)`, min, max, step: 10 },
  })
  return {
    groups: [
      { title: 'Position', fields: [pixelField('x', 'X', 0, 1920), pixelField('y', 'Y', 0, 1080)] },
      {
        title: 'Size',
        fields: [pixelField('w', 'Width', 30, 1920), pixelField('h', 'Height', 30, 1080)],
      },
    ],
    initialValues: values,
    // If the user leaves a size empty or types 0, keep the old size. Otherwise the widget would
    // become invisible.
    toSettings: ({ x = 0, y = 0, w, h }) => ({
      x: Math.round(x),
      y: Math.round(y),
      w: Math.round(w || values.w),
      h: Math.round(h || values.h),
    }),
  }
}

/** Rounds to whole millimetres, so that the field shows a short number. */
const roundMetres = (metres: number) => Math.round(metres * 1000) / 1000

function modelForm(widget: DashboardWidgetRecord): PlacementForm {
  const { x, y, z } = pointOf(widget) ?? { x: 0, y: 0, z: 0 }
  const { width: w, height: h } = pinSizeOf(widget)
  const metreField = (key: string, label: string) => ({ key, label, step: 0.01 })
  const pixelField = (key: string, label: string) => ({ key, label, min: 30, max: 400, step: 5 })
  return {
    groups: [
      {
        title: '3D Position',
        note: 'Y is elevation (up/down). Negative values are valid — they depend on the model origin.',
        fields: [metreField('x3d', 'X ↔'), metreField('y3d', 'Y ↕'), metreField('z3d', 'Z ↔')],
      },
      { title: 'Icon Size (px)', fields: [pixelField('w', 'Width'), pixelField('h', 'Height')] },
    ],
    initialValues: { x3d: roundMetres(x), y3d: roundMetres(y), z3d: roundMetres(z), w, h },
    toSettings: (typedValues) => ({
      ...typedValues,
      w: Math.round(typedValues.w ?? 0),
      h: Math.round(typedValues.h ?? 0),
    }),
  }
}
