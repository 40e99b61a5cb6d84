/** The layouts that this client draws, in the order in which they are offered. */
export const layoutTypes = [
  { value: 'column', label: 'Column' },
  { value: 'grid', label: 'Grid' },
]

const limited = (value: number | null, fallback: number, max: number) =>
  Math.min(Math.max(1, Math.round(value || fallback)), max)

export interface LayoutForm {
  layoutType: string
  gridColumns: number | null
  gridRows: number | null
  columns: number | null
}

export const emptyLayout = (layoutType: string): LayoutForm => ({
  layoutType,
  gridColumns: 12,
  gridRows: 4,
  columns: 2,
})

/** The settings of the chosen layout, as the hub stores them. */
export function layoutConfigOf(form: LayoutForm, maxColumns: number): Record<string, unknown> {
  if (form.layoutType === 'grid') {
    return { columns: limited(form.gridColumns, 12, 12), rows: limited(form.gridRows, 4, 12) }
  }
  return form.layoutType === 'column' ? { columns: limited(form.columns, 2, maxColumns) } : {}
}
