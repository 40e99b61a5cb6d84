import { useDeviceControl } from '@/devices/model/useDeviceControl'
import type { Device, DeviceValue } from '@/devices/model/types'

/** The value by which a list switches a device: one that says on or off and leads somewhere. */
export function toggleValueOf({ deviceValues = [] }: Device): DeviceValue | undefined {
  return deviceValues.find(({ valueKey, references }) => {
    const key = (valueKey ?? '').toLowerCase()
    const switches = /on_off|state|switch/.test(key) || key === 'power'
    return switches && Boolean(references?.length)
  })
}

export const isSwitchedOn = (device: Device) =>
  [true, 1, 'on'].includes(toggleValueOf(device)?.currentValue as boolean | number | string)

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
