import { isNumber } from '@/core/hubList'

/** A number as the hub sent it, or a dash where there is none. */
export const amountText = (value: unknown, decimals: number) =>
  isNumber(value) ? value.toFixed(decimals) : '–'

/** Some hubs write numbers as texts. An empty text stays one: nothing was entered there. */
export function withNumbers<T extends object>(record: T, names: readonly (keyof T)[]): T {
  const read = { ...record }
  for (const name of names) {
    const value: unknown = record[name]
    const number = typeof value === 'string' && value.trim() ? Number(value) : value
    if (isNumber(number)) read[name] = number as T[keyof T]
  }
  return read
}

export function powerText(watts: number | null | undefined, decimals = 1): string {
  if (!isNumber(watts)) return '– W'
  return Math.abs(watts) >= 1000
    ? `${(watts / 1000).toFixed(decimals)} kW`
    : `${Math.round(watts)} W`
}
