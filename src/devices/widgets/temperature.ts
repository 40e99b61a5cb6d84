import type { Device } from '@/devices/model/types'
import { findValueByKeys } from '@/devices/model/useDeviceControl'
import type { Channels } from './colors'
import { toTwoDecimals, positionInRange } from './numbers'

const blue: Channels = [59, 130, 246]
const amber: Channels = [245, 158, 11]
const red: Channels = [239, 68, 68]

const blend = (from: Channels, to: Channels, part: number) =>
  `rgb(${from.map((channel, i) => Math.round(channel + (to[i]! - channel) * part)).join(', ')})`

/** The range of a room thermostat, in °C. */
export const ROOM_RANGE = { min: 16, max: 24, step: 0.5 }

/** Returns the colour for a target temperature, from blue at 16 °C to red at 24 °C. */
export const roomColor = (target: number) =>
  blend(blue, red, positionInRange(target, ROOM_RANGE.min, ROOM_RANGE.max))

/**
 * Returns a colour from blue through amber to red, for a device with a range of its own. `share` is
 * the position in that range, from 0 to 1.
 */
export const rangeColor = (share: number) =>
  share <= 0.4 ? blend(blue, amber, share / 0.4) : blend(amber, red, (share - 0.4) / 0.6)

/**
 * Returns the temperature that a device measures. The target temperature is skipped, although its
 * name also contains "temperature".
 */
export function roomTemperature(
  liveValues: ReadonlyMap<string, unknown>,
  { deviceValues = [] }: Device,
): number | null {
  const keys = ['current_temperature', 'temperature']
  const measuredValues = deviceValues.filter(({ valueKey }) => !/target|setpoint/i.test(valueKey))
  const key =
    keys.find((name) => liveValues.has(name)) ??
    findValueByKeys({ deviceValues: measuredValues }, keys)?.valueKey
  return key === undefined ? null : toTwoDecimals(liveValues.get(key))
}

/** Returns how much a device heats, in percent. Some devices only report whether they are heating. */
export const heatingOutput = (value: unknown): number | null =>
  value === true ? 100 : toTwoDecimals(value)
