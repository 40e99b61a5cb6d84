import type { GalleryItem } from '../types'

const monthFormat = new Intl.DateTimeFormat('en-US', { month: 'long', year: 'numeric' })
const dayFormat = new Intl.DateTimeFormat('en-US', {
  month: 'short',
  day: 'numeric',
  year: 'numeric',
})

export interface Month {
  /** Empty if the photos should have no heading. */
  label: string
  items: GalleryItem[]
}

function dateOf({ takenAt, createdAt }: GalleryItem): Date | null {
  const dates = [takenAt, createdAt].map((text) => new Date(text ?? NaN))
  return dates.find((date) => !Number.isNaN(date.getTime())) ?? null
}

export function formatDay(item: GalleryItem): string {
  const date = dateOf(item)
  return date ? dayFormat.format(date) : ''
}

/** Groups photos by month, and keeps the order in which the hub sent them. */
export function groupByMonth(items: readonly GalleryItem[]): Month[] {
  const months = new Map<string, Month>()
  for (const item of items) {
    const date = dateOf(item)
    const key = date ? `${date.getFullYear()} ${date.getMonth()}` : ''
    const month = months.get(key)
    if (month) month.items.push(item)
    else months.set(key, { label: date ? monthFormat.format(date) : 'Undated', items: [item] })
  }
  return [...months.values()]
}

export interface Row {
  key: string
  /** The name of a month if the row is a heading. A heading has no photos. */
  label?: string
  items: GalleryItem[]
}

/**
 * Returns the rows of the grid: a heading for each month, followed by its photos in rows of
 * `columns`.
 */
export function toRows(months: readonly Month[], columns: number): Row[] {
  return months.flatMap(({ label, items }) => {
    const rows: Row[] = label ? [{ key: label, label, items: [] }] : []
    for (let at = 0; at < items.length; at += columns) {
      rows.push({ key: `${label} ${items[at]!.id}`, items: items.slice(at, at + columns) })
    }
    return rows
  })
}
