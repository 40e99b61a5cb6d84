import { computed, ref } from 'vue'
import { apiPath } from '@/core/apiPath'
import { apiSend } from '@/core/transport'
import { useToast } from '@/shell/useToast'
import { useToastStore } from '@/shell/useToastStore'
import type { DeviceValue } from './types'
import { useEntitiesStore } from './useEntitiesStore'

/** A device, or whatever a caller holds of it. */
export interface Controllable {
  id: string
  deviceName?: string
  deviceValues?: DeviceValue[]
  values?: DeviceValue[]
}

/**
 * Integrations name their values differently: the keys under which a property may be found. One that
 * isn't listed is its own key.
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
  alarmState: ['state', 'alarm_state'],
  target_humidity: ['target_humidity', 'humidity'],
  effective_target: ['effective_target', 'target_temperature', 'setpoint'],
  on_off: ['on_off', 'state', 'power'],
}

/** A device that hasn't reported yet has no number to be known by; some send theirs as a text. */
const isMeasured = ({ unit, valueType, currentValue }: DeviceValue) =>
  Boolean(unit) || valueType === 'number' || /^-?\d/.test(String(currentValue))

/**
 * Some devices say by their `power` whether they are on, others how much they draw. That is left out
 * of the keys as long as the device has another of them.
 */
export function withoutMeter(
  keys: readonly string[],
  values: readonly DeviceValue[] = [],
): readonly string[] {
  const valueOf = (key: string) =>
    values.find(({ valueKey }) => (valueKey ?? '').toLowerCase() === key)
  const power = keys.includes('power') ? valueOf('power') : undefined
  if (!power || !isMeasured(power)) return keys
  const others = keys.filter((key) => key !== 'power')
  return others.some(valueOf) ? others : keys
}

/**
 * The device's value for a list of keys, whatever their letter case; with no such key, one whose
 * name contains it. The order of the device's values decides, not that of the keys.
 */
export function findValueByKeys(
  device: Pick<Controllable, 'deviceValues' | 'values'>,
  keys: readonly string[],
): DeviceValue | undefined {
  const values = device.deviceValues ?? device.values ?? []
  const lowerCase = keys.map((key) => key.toLowerCase())
  const wanted = withoutMeter(lowerCase, values)
  return (
    values.find(({ valueKey }) => wanted.includes((valueKey ?? '').toLowerCase())) ??
    values.find(({ name }) => wanted.some((key) => (name ?? '').toLowerCase().includes(key)))
  )
}

function keysOf(property: string, value: unknown): string[] {
  if (property === 'upDown') return [value ? 'move_down' : 'move_up']
  return Object.hasOwn(devicePropertyAliases, property)
    ? devicePropertyAliases[property]!
    : [property]
}

/** A drag may fail at each of its steps: what a toast still says is not said again. */
function tell(failure: string) {
  const isSaid = useToastStore().toasts.some(({ message }) => message === failure)
  if (!isSaid) useToast().error(failure)
}

/** Sends what a person asks of a device. Displays change when the hub reports the new value. */
export function useDeviceControl() {
  const running = ref(0)
  const controlling = computed(() => running.value > 0)

  /** Answers whether the hub accepted it. Never rejects: a failure is told in a toast. */
  async function setProperty(
    device: Controllable,
    property: string,
    value: unknown,
  ): Promise<boolean> {
    const target = findValueByKeys(device, keysOf(property, value))
    if (target) return setValue(device, target, value, property)
    console.log(`[useDeviceControl] No controllable value found for property: ${property}`)
    tell(`Cannot control ${property}: Value not found on this device`)
    return false
  }

  /** Like `setProperty`, for a caller that knows which of the device's values it means. */
  async function setValue(
    device: Pick<Controllable, 'id'>,
    { valueKey }: Pick<DeviceValue, 'valueKey'>,
    value: unknown,
    label = valueKey,
  ): Promise<boolean> {
    running.value++
    useEntitiesStore().awaitAnswer(device.id)
    try {
      await apiSend('POST', apiPath`/devices/${device.id}/values/${valueKey}/control`, { value })
      return true
    } catch (error) {
      console.error(`[useDeviceControl] Error setting ${label}:`, error)
      const reason = (error instanceof Error && error.message) || 'Unknown error'
      tell(`Failed to set ${label}: ${reason}`)
      return false
    } finally {
      running.value--
    }
  }

  return { controlling, setProperty, setValue, findValueByKeys }
}
