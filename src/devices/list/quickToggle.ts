import { useDeviceControl, withoutMeter } from '@/devices/model/useDeviceControl'
import type { Device, DeviceValue } from '@/devices/model/types'
import { isOn } from '../widgets/widget'

/** The value by which a list switches a device: one that says on or off and leads somewhere. */
export function toggleValueOf({ deviceValues = [] }: Device): DeviceValue | undefined {
  const keyOf = ({ valueKey }: DeviceValue) => (valueKey ?? '').toLowerCase()
  const keys = withoutMeter(
    deviceValues.map(keyOf).filter((key) => /on_off|state|switch|^power$/.test(key)),
    deviceValues,
  )
  return deviceValues.find((value) => keys.includes(keyOf(value)) && value.references?.length)
}

export const isSwitchedOn = (device: Device) => isOn(toggleValueOf(device)?.currentValue)

/** Switches a device over. Its tile changes when the hub says so. */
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
