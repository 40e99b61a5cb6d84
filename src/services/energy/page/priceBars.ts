import type { EnergyPrice } from '../types'

export interface PriceBar extends EnergyPrice {
  /** In percent of the chart's height. */
  height: number
  tone: string
}

const MIN_HEIGHT = 20

/** Returns a bar for each hour of the day. The most expensive hour has the full height. */
export function priceBars(prices: EnergyPrice[]): PriceBar[] {
  const validPrices = prices.filter(({ pricePerKwh }) => Number.isFinite(pricePerKwh))
  const values = validPrices.map(({ pricePerKwh }) => pricePerKwh)
  const min = Math.min(...values)
  const range = Math.max(0.01, ...values) - min || 0.001
  return validPrices.map((price) => {
    const share = (price.pricePerKwh - min) / range
    return {
      ...price,
      height: MIN_HEIGHT + share * (100 - MIN_HEIGHT),
      tone: share < 0.33 ? 'bg-good' : share < 0.66 ? 'bg-glow-bright' : 'bg-bad',
    }
  })
}

/** Returns a text such as `14:00 · 0.1359 €`. */
export function priceText({ timestamp, pricePerKwh, currency }: EnergyPrice): string {
  const hour = String(new Date(timestamp).getHours()).padStart(2, '0')
  return `${hour}:00 · ${pricePerKwh.toFixed(4)} ${currency}`
}

const HOUR_MS = 3_600_000

export function appliesAt({ timestamp }: EnergyPrice, now: number): boolean {
  const start = Date.parse(timestamp)
  return start <= now && now < start + HOUR_MS
}
