import type { Device, DeviceValue } from '@/devices/model/types'

type ValuesByDevice = ReadonlyMap<Device, DeviceValue[]>

/**
 * The types of logging that make a curve. Values that are only on or off have a history as well,
 * but a curve wouldn't show it well.
 */
const curveLoggingTypes = new Set(['Analog', 'Counter', 'Setpoint'])

export const chartedValues = (devices: readonly Device[]): ValuesByDevice =>
  new Map(
    devices
      .map((device): [Device, DeviceValue[]] => [
        device,
        (device.deviceValues ?? [])
          .filter(({ loggingType }) => curveLoggingTypes.has(loggingType ?? ''))
          .toSorted((one, other) => nameOf(one).localeCompare(nameOf(other))),
      ])
      .filter(([, values]) => values.length > 0),
  )

const nameOf = ({ name, valueKey }: DeviceValue) => name || valueKey

export function searchValues(valuesByDevice: ValuesByDevice, search: string): ValuesByDevice {
  const text = search.trim().toLowerCase()
  if (!text) return valuesByDevice
  const containsText = (name: string) => name.toLowerCase().includes(text)
  return new Map(
    [...valuesByDevice]
      .map(([device, values]): [Device, DeviceValue[]] => [
        device,
        containsText(device.deviceName)
          ? values
          : values.filter((value) => containsText(nameOf(value))),
      ])
      .filter(([, values]) => values.length > 0),
  )
}

export const countText = (count: number) => `(${count} value${count === 1 ? '' : 's'})`
