/*
 * Picks the cheapest and dearest hours from a day's prices and puts them into three fixed pieces
 * of advice. The prices need at least one entry in each window that `bestHour` searches, which a
 * full day of hourly prices provides.
 */
import type { EnergyPrice, OptimizationSuggestion } from '@/services/energy/types'

/** Returns advice on how to save money with the prices of this day. */
export function suggestionsFor(prices: EnergyPrice[]): OptimizationSuggestion[] {
  const cheapest = bestHour(prices, [8, 20])
  const cheapestAtNight = bestHour(prices, [0, 6])
  // Only a higher price replaces the current one, so the earliest of equal hours wins.
  const dearest = prices.reduce((one, other) => (other.pricePerKwh > one.pricePerKwh ? other : one))
  // With 0.30 as the dearest price and 0.15 as the cheapest, this gives 0.15 * 1.4 = 0.21.
  const saving = (dearest.pricePerKwh - cheapest.pricePerKwh) * 1.4
  const dearestHour = new Date(dearest.timestamp).getHours()
  return [
    {
      id: 'washing',
      category: 'SCHEDULING',
      priority: 'HIGH',
      title: `Start the washing machine at ${clockOf(cheapest)}`,
      description: 'The roof gives most of the power then, and the rest costs least of the day.',
      savingsEstimate: `${saving.toFixed(2)} ${cheapest.currency} a wash`,
    },
    {
      id: 'battery',
      category: 'BATTERY',
      priority: 'MEDIUM',
      title: `Keep the battery for ${String(dearestHour).padStart(2, '0')}:00`,
      description: 'Electricity is dearest in that hour, when dinner is on the stove.',
      savingsEstimate: '',
    },
    {
      id: 'car',
      category: 'PRICING',
      priority: 'LOW',
      title: `Charge the car from ${clockOf(cheapestAtNight)}`,
      description: 'Most nights have a cheaper hour than the one in which it is plugged in.',
      savingsEstimate: '',
    },
  ]
}

const hourOf = ({ timestamp }: EnergyPrice) => new Date(timestamp).getHours()
const clockOf = (price: EnergyPrice) => `${String(hourOf(price)).padStart(2, '0')}:00`

/**
 * `from` is included and `to` isn't, so [8, 20] covers the hours 8 to 19. `reduce` has no initial
 * value and throws if no price lies in the window.
 */
function bestHour(prices: EnergyPrice[], [from, to]: [number, number]): EnergyPrice {
  return prices
    .filter((price) => hourOf(price) >= from && hourOf(price) < to)
    .reduce((one, other) => (other.pricePerKwh < one.pricePerKwh ? other : one))
}
