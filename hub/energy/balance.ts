import type { EnergySummary } from '@/services/energy/types'
import { curveOf } from '../home/curves'
import type { Home } from '../home/home'

/*
 * Calculates where the home's power comes from and where it goes, for any time of the year. The
 * power of each device follows a fixed curve, so the sums of a past day are the same at each
 * request.
 */

const HOUR = 3_600_000
const STEP_MS = HOUR / 2
const BATTERY = { mostWatts: 3500, kwh: 10, leastKwh: 1, atMidnight: 2 }
const SOLD_PRICE = 0.06

/**
 * The devices whose power adds up to the home's consumption. The heat pump and the car charger are
 * listed because the electricity meter doesn't count them.
 */
const consumers = ['electricity-meter', 'heat-pump', 'car-charger']

interface Balance {
  solar: number
  home: number
  /** In watts. Positive while the battery charges. */
  battery: number
  /** In watts. Negative while power is sold. */
  grid: number
}

interface Day {
  solarKwh: number
  boughtKwh: number
  soldKwh: number
  dischargedKwh: number
  cost: number
  /** Energy in the battery at the end of the day, or at present if the day isn't over. */
  storedKwh: number
}

export const midnightOf = (time: number) => new Date(time).setHours(0, 0, 0, 0)

const dayAfter = (midnight: number, days: number) => {
  const date = new Date(midnight)
  date.setDate(date.getDate() + days)
  return date.getTime()
}

/** Returns the midnights of `count` successive days. `last` is the midnight of the last day. */
export const daysUntil = (last: number, count: number) =>
  Array.from({ length: count }, (_, index) => dayAfter(last, index + 1 - count))

/** Returns the midnights of all days of a month, which lies `monthsBack` months before `time`. */
export function daysOfMonth(time: number, monthsBack: number): number[] {
  const date = new Date(time)
  const lastDay = new Date(date.getFullYear(), date.getMonth() - monthsBack + 1, 0)
  return daysUntil(lastDay.getTime(), lastDay.getDate())
}

/** Returns the local date, such as 2026-01-31. */
export const dateText = (time: number) => new Date(time).toLocaleDateString('sv-SE')

export function createBalance(home: Home, priceAt: (time: number) => number) {
  const pastDays = new Map<number, Day>()

  /** Returns the power that a device used or produced at this time. */
  function powerOf(deviceId: string, time: number): number {
    const device = home.devices.find(({ id }) => id === deviceId)
    const value = device?.values.find(({ valueKey }) => valueKey === 'active_power')
    return (value && curveOf(value)?.(time)) ?? 0
  }

  function balanceAt(time: number, storedKwh: number, loadOf = powerOf): Balance {
    const solar = Math.round(powerOf('solar-roof', time))
    const consumption = consumers.reduce((sum, id) => sum + loadOf(id, time), 0)
    const homePower = Math.round(consumption)
    const { mostWatts, kwh, leastKwh } = BATTERY
    const maxChargeWatts = ((kwh - storedKwh) * 1000 * HOUR) / STEP_MS
    const maxDischargeWatts = ((storedKwh - leastKwh) * 1000 * HOUR) / STEP_MS
    const battery = Math.round(
      Math.max(
        -Math.min(mostWatts, maxDischargeWatts),
        Math.min(mostWatts, maxChargeWatts, solar - homePower),
      ),
    )
    return { solar, home: homePower, battery, grid: homePower + battery - solar }
  }

  function dayUntil(midnight: number, end: number): Day {
    const isPast = end >= dayAfter(midnight, 1)
    const cachedDay = isPast && pastDays.get(midnight)
    if (cachedDay) return cachedDay
    const day: Day = {
      solarKwh: 0,
      boughtKwh: 0,
      soldKwh: 0,
      dischargedKwh: 0,
      cost: 0,
      storedKwh: BATTERY.atMidnight,
    }
    for (let time = midnight; time < end; time += STEP_MS) {
      const kwh = Math.min(STEP_MS, end - time) / HOUR / 1000
      const { solar, battery, grid } = balanceAt(time, day.storedKwh)
      day.solarKwh += solar * kwh
      day.boughtKwh += Math.max(0, grid) * kwh
      day.soldKwh += Math.max(0, -grid) * kwh
      day.dischargedKwh += Math.max(0, -battery) * kwh
      day.storedKwh += battery * kwh
      day.cost += kwh * (grid > 0 ? grid * priceAt(time) : grid * SOLD_PRICE)
    }
    if (isPast) pastDays.set(midnight, day)
    return day
  }

  /** Returns the power that a device uses now, which is 0 if it is switched off. */
  function loadOf(deviceId: string, now: number): number {
    const device = home.devices.find(({ id }) => id === deviceId)
    const isOff = device?.values.some(
      ({ valueKey, currentValue }) => valueKey === 'on_off' && currentValue === false,
    )
    return isOff ? 0 : powerOf(deviceId, now)
  }

  return {
    loadOf,
    today: (now: number) => dayUntil(midnightOf(now), now),
    now: (now: number) => balanceAt(now, dayUntil(midnightOf(now), now).storedKwh, loadOf),

    /** Returns the energy that a device has used since midnight. */
    kwhToday(deviceId: string, now: number): number {
      let kwh = 0
      for (let time = midnightOf(now); time < now; time += STEP_MS) {
        kwh += (powerOf(deviceId, time) * Math.min(STEP_MS, now - time)) / HOUR / 1000
      }
      return kwh
    },

    /**
     * Returns the totals of several days. Today counts up to the present moment, and days in the
     * future are left out.
     */
    summary(date: string, days: number[], currency: string): EnergySummary {
      const now = Date.now()
      const past = days
        .filter((midnight) => midnight < now)
        .map((midnight) => dayUntil(midnight, Math.min(now, dayAfter(midnight, 1))))
      const sum = (name: keyof Day) => past.reduce((total, day) => total + day[name], 0)
      const solar = sum('solarKwh')
      return {
        date,
        solarGeneratedKwh: rounded(solar),
        gridImportedKwh: rounded(sum('boughtKwh')),
        batteryDischargedKwh: rounded(sum('dischargedKwh')),
        selfConsumptionPct: solar ? Math.round((1 - sum('soldKwh') / solar) * 100) : 0,
        costEstimate: rounded(sum('cost')),
        currency,
      }
    },
  }
}

export const rounded = (number: number) => Number(number.toFixed(2))
