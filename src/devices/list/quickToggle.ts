import { useDeviceControl, withoutPowerMeter } from '@/devices/model/useDeviceControl'
import type { Device, DeviceValue } from '@/devices/model/types'
import { isOn } from '../widgets/widget'

/**
 * Returns the value that switches a device on and off from a list. Only a value that is linked to a
 * datapoint can do that.
 */
export function toggleValueOf({ deviceValues = [] }: Device): DeviceValue | undefined {
  const keyOf = ({ valueKey }: DeviceValue) => (valueKey ?? '').toLowerCase()
  const keys = withoutPowerMeter(
    deviceValues.map(keyOf).filter((key) => /on_off|state|switch|^power$/.test(key)),
    deviceValues,
  )
  return deviceValues.find((value) => keys.includes(keyOf(value)) && value.references?.length)
}

export const isSwitchedOn = (device: Device) => isOn(toggleValueOf(device)?.currentValue)

/**
 * Returns a function that switches a device on or off. The device's tile changes only when the hub
 * reports the new state.
 */
export function useQuickToggle() {
  const { setValue } = useDeviceControl()
  return async (device: Device) => {
    const value = toggleValueOf(device)
    if (!value) {
      console.warn('No toggleable value found for device:', device.deviceName)
      return
    }
    await setValue(device, value, !isSwitchedOn(device))
  }
}
