import { isNumber } from '@/core/hubList'

/** A number as the hub sent it, or a dash where there is none. */
export const amountText = (value: unknown, decimals: number) =>
  isNumber(value) ? value.toFixed(decimals) : '–'

export function powerText(watts: number | null | undefined, decimals = 1): string {
  if (!isNumber(watts)) return '– W'
  return Math.abs(watts) >= 1000
    ? `${(watts / 1000).toFixed(decimals)} kW`
    : `${Math.round(watts)} W`
}
