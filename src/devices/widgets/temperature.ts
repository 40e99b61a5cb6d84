import type { Device } from '@/devices/model/types'
import { findValueByKeys } from '@/devices/model/useDeviceControl'
import type { Channels } from './colors'

const blue: Channels = [59, 130, 246]
const amber: Channels = [245, 158, 11]
const red: Channels = [239, 68, 68]

const blend = (from: Channels, to: Channels, part: number) =>
  `rgb(${from.map((channel, i) => Math.round(channel + (to[i]! - channel) * part)).join(', ')})`

export const clamp = (value: number, low: number, high: number) =>
  Math.min(high, Math.max(low, value))

/** Where a value stands in a range, 0 to 1; 0 in a range without extent. */
export const shareOf = (value: number, low: number, high: number) =>
  high > low ? clamp((value - low) / (high - low), 0, 1) : 0

/** The scale of a room thermostat. */
export const ROOM = { min: 16, max: 24, step: 0.5 }

/** From blue at 16 °C to red at 24 °C. */
export const roomColor = (target: number) => blend(blue, red, shareOf(target, ROOM.min, ROOM.max))

/** From blue through amber to red, over the range of a device of its own. */
export const rangeColor = (share: number) =>
  share <= 0.4 ? blend(blue, amber, share / 0.4) : blend(amber, red, (share - 0.4) / 0.6)

export const oneDecimal = (value: number) => (Math.round(value * 10) / 10).toFixed(1)

/** A reading as a number, if it is one. */
export function numberOf(value: unknown): number | null {
  if (value === null || value === undefined || value === '') return null
  const number = Number(value)
  return Number.isFinite(number) ? number : null
}

/** Degrees or percent as people read them: hubs also send 21.599999999999998. */
export function hundredthsOf(value: unknown): number | null {
  const number = numberOf(value)
  return number === null ? null : Math.round(number * 100) / 100
}

/**
 * What a device measures in its room. Its target is no measurement, although it is a temperature by
 * name.
 */
export function roomTemperature(
  live: ReadonlyMap<string, unknown>,
  { deviceValues = [] }: Device,
): number | null {
  const keys = ['current_temperature', 'temperature']
  const others = deviceValues.filter(({ valueKey }) => !/target|setpoint/i.test(valueKey))
  const key =
    keys.find((name) => live.has(name)) ?? findValueByKeys({ deviceValues: others }, keys)?.valueKey
  return key === undefined ? null : hundredthsOf(live.get(key))
}
