import type { EnergyPrice, TariffBracket } from '@/services/energy/types'
import { seededRandom, daylight } from '../home/curves'
import { dateText } from './balance'

/**
 * Returns the market price of a kilowatt-hour. It is high in the morning and the evening, and low
 * while the sun shines.
 */
export function marketPrice(time: number): number {
  const date = new Date(time)
  const hour = date.getHours()
  const peakFactor = (peak: number, width: number) => Math.exp(-(((hour - peak) / width) ** 2))
  const noon = daylight(new Date(time).setHours(12, 0, 0, 0))
  const dailyFactor = 0.9 + 0.25 * seededRandom(`price/${dateText(time)}`)
  const price =
    0.155 +
    0.055 * peakFactor(8, 2) +
    0.11 * peakFactor(18.5, 2.6) -
    0.11 * noon * peakFactor(13, 3)
  return Number(
    (price * dailyFactor + 0.006 * seededRandom(`price/${dateText(time)}/${hour}`)).toFixed(4),
  )
}

/**
 * Returns the price of the bracket that covers this time. If the end of a bracket is earlier than
 * its start, such as from 22:00 to 06:00, the bracket spans midnight.
 */
export function tariffPrice(brackets: TariffBracket[], time: number): number {
  const clock = new Date(time).toTimeString().slice(0, 5)
  const bracket = brackets.find(({ startTime, endTime }) =>
    startTime < endTime
      ? clock >= startTime && clock < endTime
      : clock >= startTime || clock < endTime,
  )
  return Number(bracket?.pricePerKwh ?? 0)
}

export function pricesOf(
  midnight: number,
  currency: string,
  priceAt: (time: number) => number,
): EnergyPrice[] {
  return Array.from({ length: 24 }, (_, hour) => {
    const time = new Date(midnight).setHours(hour)
    return { timestamp: new Date(time).toISOString(), pricePerKwh: priceAt(time), currency }
  })
}
