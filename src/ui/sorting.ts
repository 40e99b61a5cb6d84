/**
 * Created when a table is sorted for the first time, not when the app starts, because creating it
 * takes long on a slow wall panel.
 */
let collator: Intl.Collator | undefined
const compareTexts = (a: string, b: string) => {
  collator ??= new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' })
  return collator.compare(a, b)
}

export interface SortOrder {
  key: string
  descending: boolean
}

/** Sorts rows by a column. Rows without a value are last in both directions. */
export function sortRows<Row extends object>(rows: Row[], order: SortOrder | undefined): Row[] {
  if (!order) return rows
  const { key, descending } = order
  return rows
    .map((row) => ({ row, value: sortable((row as Record<string, unknown>)[key]) }))
    .toSorted(({ value: a }, { value: b }) => {
      if (a === null || b === null) return Number(a === null) - Number(b === null)
      return descending ? compare(b, a) : compare(a, b)
    })
    .map(({ row }) => row)
}

function sortable(value: unknown): number | string | null {
  if (value === null || value === undefined || value === '') return null
  if (typeof value === 'number' || typeof value === 'boolean' || value instanceof Date) {
    return Number.isNaN(Number(value)) ? null : Number(value)
  }
  return String(value)
}

function compare(a: number | string, b: number | string) {
  if (typeof a === 'number' && typeof b === 'number') return a - b
  if (typeof a === typeof b) return compareTexts(String(a), String(b))
  return typeof a === 'number' ? -1 : 1
}
