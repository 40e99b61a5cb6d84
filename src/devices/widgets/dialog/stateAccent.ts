/*
 * Picks the colour and the header icon of a device's dialog. `stateAccent` finds the device's
 * kind, looks up the function for it in a table and lets that function read the state, mostly
 * through the caller's `ReadValue` callback. An accent function returns false when the state
 * deserves no colour, and `stateAccent` turns that into undefined.
 */
import type { Device } from '@/devices/model/types'
import { lampColor } from '../light/lampColor'
import { positionInRange } from '../numbers'
import { rangeColor, roomColor } from '../temperature'
import { isOn, powerKeys, widgetKind } from '../widget'

/** Returns the current value for the first of these keys that the device has. */
export type ReadValue = (...keys: string[]) => unknown

const isPowered = (readValue: ReadValue) => isOn(readValue(...powerKeys))

const unlockValue = ({ deviceValues }: Device) =>
  deviceValues?.find(({ property_key }) => property_key === 'unlock')

const accents: Record<string, (look: ReadValue, device: Device) => string | false> = {
  light: (readValue) =>
    isPowered(readValue) && (lampColor(readValue('color', 'rgb')) ?? 'rgb(250, 204, 21)'),
  switch: (readValue) => isPowered(readValue) && 'rgb(34, 197, 94)',
  fan: (readValue) => isPowered(readValue) && 'rgb(56, 189, 248)',
  lock(readValue, device) {
    const unlock = unlockValue(device)
    // Green means locked. An unlock value must be exactly false, so an unknown state gets no
    // colour. Only without such a value does the power state decide.
    return (unlock ? unlock.currentValue === false : isPowered(readValue)) && 'rgb(34, 197, 94)'
  },
  strike_lock(readValue, device) {
    const unlock = unlockValue(device)
    // Here the colour marks the open state, the reverse of `lock`.
    const open = unlock
      ? unlock.currentValue === true
      : isOn(readValue('unlock', 'power', 'on_off', 'state'))
    return open && 'rgb(251, 191, 36)'
  },
  // If no position is found, Number(undefined) is NaN, and NaN > 0 is false, so there is no
  // colour.
  cover: (readValue) =>
    Number(readValue('position_status', 'position', 'level')) > 0 && 'rgb(96, 165, 250)',
  alarm(readValue) {
    const state = String(readValue('alarm_state', 'arm_state', 'state') ?? '')
    // Matching only the start lets `armed_home` through but not `disarmed`.
    return (state.startsWith('armed') || state === 'triggered') && 'rgb(239, 68, 68)'
  },
  binary_sensor: (readValue) =>
    isAlarming(readValue)
      ? 'rgb(220, 38, 38)'
      : isOn(readValue('state', 'power', 'on_off', 'occupancy')) && 'rgb(168, 85, 247)',
  thermostat: (readValue) => roomColor(Number(readValue('target_temperature', 'setpoint') ?? 21)),
  // With the default limits, a target of 20 lies at (20 - 7) / (35 - 7), about 0.46 of the range.
  climate(readValue, { deviceValues }) {
    const range = deviceValues?.find(({ valueKey }) => valueKey === 'target_temperature')
    const target = Number(readValue('effective_target', 'target_temperature', 'setpoint') ?? 20)
    return rangeColor(positionInRange(target, range?.min_value ?? 7, range?.max_value ?? 35))
  },
}

/**
 * Returns the colour that a device's dialog has because of its state, such as yellow for a light
 * that is on.
 */
export function stateAccent(device: Device, readValue: ReadValue): string | undefined {
  const kind = widgetKind(device)
  // Without the hasOwn check, a kind such as `constructor` would find a function inherited from
  // Object.prototype.
  return (Object.hasOwn(accents, kind) && accents[kind]!(readValue, device)) || undefined
}

/** Returns whether an alarm that watches this device has been triggered. */
export const isAlarming = (readValue: ReadValue): boolean =>
  [true, 1, 'true'].includes(readValue('binary_sensor_alarm__alarm', 'alarm') as never)

const headerIcons: Record<string, string> = {
  light: 'light_mode',
  switch: 'toggle_on',
  outlet: 'power',
  sensor: 'sensors',
  temperature: 'thermostat',
  cover: 'blinds',
  blind: 'blinds',
  shutter: 'blinds',
  window: 'window',
  lock: 'lock',
  camera: 'videocam',
  other: 'devices',
}

/** Returns the icon for the header of a device's dialog. */
export function headerIcon({ icon, deviceControl, deviceType }: Device): string {
  const name = icon || deviceControl || deviceType || ''
  // An icon without an entry is used as it is, but an unlisted control or type gives `devices`.
  return (Object.hasOwn(headerIcons, name) && headerIcons[name]) || icon || 'devices'
}
