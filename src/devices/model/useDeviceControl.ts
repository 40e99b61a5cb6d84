import { computed, ref } from 'vue'
import { apiPath } from '@/core/apiPath'
import { apiSend } from '@/core/transport'
import { useToast } from '@/shell/useToast'
import { useToastStore } from '@/shell/useToastStore'
import type { DeviceValue } from './types'
import { useEntitiesStore } from './useEntitiesStore'

/**
 * The fields of a device that are needed to control it. Its values may be in `deviceValues` or in
 * `values`.
 */
export interface Controllable {
  id: string
  deviceName?: string
  deviceValues?: DeviceValue[]
  values?: DeviceValue[]
}

/**
 * Integrations use different keys for the same property, such as `brightness` or `level`. This
 * table lists the keys to look for. For a property that isn't listed, its own name is the only key.
 */
export const devicePropertyAliases: Record<string, string[]> = {
  onOff: ['on_off', 'onoff', 'state', 'power', 'switch'],
  switch: ['on_off', 'switch', 'onoff', 'state', 'power'],
  brightness: ['brightness', 'dimming', 'level'],
  color: ['color', 'rgb'],
  colorTemperature: ['color_temp', 'color_temperature', 'temperature'],
  position: ['position', 'level', 'percentage'],
  targetTemperature: ['target_temperature', 'setpoint'],
  currentTemperature: ['current_temperature', 'temperature'],
  valveOutput: ['valve', 'valve_output', 'heating'],
  percentage: ['percentage', 'speed', 'level'],
  fan_speed_percentage: ['fan_speed_percentage', 'percentage', 'speed'],
  unlock: ['state', 'power', 'on_off', 'unlock'],
  alarmState: ['state', 'alarm_state', 'arm_state'],
  target_humidity: ['target_humidity', 'humidity'],
  effective_target: ['effective_target', 'target_temperature', 'setpoint'],
  on_off: ['on_off', 'state', 'power'],
}

/**
 * Returns whether a value is a measured number, not an on/off state. Before the device's first
 * report, only the unit or the type `number` shows this. Some devices send numbers as strings.
 */
const isMeasured = ({ unit, valueType, currentValue }: DeviceValue) =>
  valueType !== 'boolean' &&
  (Boolean(unit) || valueType === 'number' || /^-?\d/.test(String(currentValue)))

/**
 * `power` is the on/off switch of some devices and the power meter of others. If it is a meter,
 * this removes it from the keys to look for, unless the device has none of the others.
 */
export function withoutPowerMeter(
  keys: readonly string[],
  values: readonly DeviceValue[] = [],
): readonly string[] {
  const valueWithKey = (key: string) =>
    values.find(({ valueKey }) => (valueKey ?? '').toLowerCase() === key)
  const power = keys.includes('power') ? valueWithKey('power') : undefined
  if (!power || !isMeasured(power)) return keys
  const otherKeys = keys.filter((key) => key !== 'power')
  return otherKeys.some(valueWithKey) ? otherKeys : keys
}

/**
 * Returns the device's first value with one of these keys, in upper or lower case. A value that can
 * be set is preferred to one that can only be read. If no key matches, returns the first value whose
 * `name` contains one of the keys.
 */
export function findValueByKeys(
  device: Pick<Controllable, 'deviceValues' | 'values'>,
  keys: readonly string[],
): DeviceValue | undefined {
  const values = device.deviceValues ?? device.values ?? []
  const lowerCase = keys.map((key) => key.toLowerCase())
  const wantedKeys = withoutPowerMeter(lowerCase, values)
  const matches = values.filter(({ valueKey }) =>
    wantedKeys.includes((valueKey ?? '').toLowerCase()),
  )
  // Skip "Battery Level" when looking for `level`, "Heating Setpoint" when looking for the current
  // heating output, and the setting "Auto unlock" when looking for the value that unlocks a door.
  const isOther = (name: string) =>
    /battery/i.test(name) ||
    (wantedKeys.includes('heating') && /target|setpoint/i.test(name)) ||
    (wantedKeys.includes('unlock') && /auto/i.test(name))
  return (
    matches.find(({ modeSettable }) => modeSettable !== false) ??
    matches[0] ??
    values.find(
      ({ name }) =>
        name && !isOther(name) && wantedKeys.some((key) => name.toLowerCase().includes(key)),
    )
  )
}

function valueKeysOf(property: string, value: unknown): string[] {
  if (property === 'upDown') return [value ? 'move_down' : 'move_up']
  return Object.hasOwn(devicePropertyAliases, property)
    ? devicePropertyAliases[property]!
    : [property]
}

/**
 * Shows a failure as a toast, unless the same text is still visible: dragging a slider can send
 * many requests that all fail.
 */
function toastOnce(errorText: string) {
  const isShown = useToastStore().toasts.some(({ message }) => message === errorText)
  if (!isShown) useToast().error(errorText)
}

/** Sends a user's changes to the hub. The screen follows when the hub reports the new value. */
export function useDeviceControl() {
  const runningRequests = ref(0)
  const controlling = computed(() => runningRequests.value > 0)

  /**
   * Resolves to true if the hub accepted the value. Never rejects: after a failure it shows a toast
   * and resolves to false.
   */
  async function setProperty(
    device: Controllable,
    property: string,
    value: unknown,
  ): Promise<boolean> {
    const target = findValueByKeys(device, valueKeysOf(property, value))
    if (target) return setValue(device, target, value, property)
    console.log(`[useDeviceControl] No controllable value found for property: ${property}`)
    toastOnce(`Cannot control ${property}: Value not found on this device`)
    return false
  }

  /** Like `setProperty`, for a caller that already knows which value of the device to set. */
  async function setValue(
    device: Pick<Controllable, 'id'>,
    { valueKey }: Pick<DeviceValue, 'valueKey'>,
    value: unknown,
    label = valueKey,
  ): Promise<boolean> {
    runningRequests.value++
    useEntitiesStore().prioritizeDevice(device.id)
    try {
      await apiSend('POST', apiPath`/devices/${device.id}/values/${valueKey}/control`, { value })
      return true
    } catch (error) {
      console.error(`[useDeviceControl] Error setting ${label}:`, error)
      const reason = (error instanceof Error && error.message) || 'Unknown error'
      toastOnce(`Failed to set ${label}: ${reason}`)
      return false
    } finally {
      runningRequests.value--
    }
  }

  return { controlling, setProperty, setValue, findValueByKeys }
}
