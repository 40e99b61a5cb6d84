import type { EnergyPrice } from '../types'

export interface PriceBar extends EnergyPrice {
  /** In percent of the chart's height. */
  height: number
  tone: string
}

const LOWEST_BAR = 20

/** Returns a bar for each hour of the day. The most expensive hour has the full height. */
export function priceBars(prices: EnergyPrice[]): PriceBar[] {
  const known = prices.filter(({ pricePerKwh }) => Number.isFinite(pricePerKwh))
  const all = known.map(({ pricePerKwh }) => pricePerKwh)
  const min = Math.min(...all)
  const range = Math.max(0.01, ...all) - min || 0.001
  return known.map((price) => {
    const share = (price.pricePerKwh - min) / range
    return {
      ...price,
      height: LOWEST_BAR + share * (100 - LOWEST_BAR),
      tone: share < 0.33 ? 'bg-good' : share < 0.66 ? 'bg-glow-bright' : 'bg-bad',
    }
  })
}

/** Returns a text such as `14:00 · 0.1359 €`. */
export function priceText({ timestamp, pricePerKwh, currency }: EnergyPrice): string {
  const hour = String(new Date(timestamp).getHours()).padStart(2, '0')
  return `${hour}:00 · ${pricePerKwh.toFixed(4)} ${currency}`
}

const HOUR = 3_600_000

export function appliesAt({ timestamp }: EnergyPrice, now: number): boolean {
  const start = Date.parse(timestamp)
  return start <= now && now < start + HOUR
}
