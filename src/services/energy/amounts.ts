import { isNumber } from '@/core/parseRecords'

/** Formats a number, or returns a dash if there is none. */
export const amountText = (value: unknown, decimals: number) =>
  isNumber(value) ? value.toFixed(decimals) : '–'

/**
 * Converts the named fields to numbers, because some hubs send them as strings. An empty string
 * stays, because it means that nothing was entered.
 */
export function withNumbers<T extends object>(record: T, names: readonly (keyof T)[]): T {
  const converted = { ...record }
  for (const name of names) {
    const value: unknown = record[name]
    const number = typeof value === 'string' && value.trim() ? Number(value) : value
    if (isNumber(number)) converted[name] = number as T[keyof T]
  }
  return converted
}

export function powerText(watts: number | null | undefined, decimals = 1): string {
  if (!isNumber(watts)) return '– W'
  return Math.abs(watts) >= 1000
    ? `${(watts / 1000).toFixed(decimals)} kW`
    : `${Math.round(watts)} W`
}
