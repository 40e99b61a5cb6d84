import type { Device, DeviceValue } from '@/devices/model/types'

type Charted = ReadonlyMap<Device, DeviceValue[]>

/**
 * The types of logging that make a curve. Values that are only on or off have a history as well,
 * but a curve wouldn't show it well.
 */
const curves = new Set(['Analog', 'Counter', 'Setpoint'])

export const chartedValues = (devices: readonly Device[]): Charted =>
  new Map(
    devices
      .map((device): [Device, DeviceValue[]] => [
        device,
        (device.deviceValues ?? [])
          .filter(({ loggingType }) => curves.has(loggingType ?? ''))
          .toSorted((one, other) => nameOf(one).localeCompare(nameOf(other))),
      ])
      .filter(([, values]) => values.length > 0),
  )

const nameOf = ({ name, valueKey }: DeviceValue) => name || valueKey

export function searchValues(charted: Charted, search: string): Charted {
  const text = search.trim().toLowerCase()
  if (!text) return charted
  const matches = (name: string) => name.toLowerCase().includes(text)
  return new Map(
    [...charted]
      .map(([device, values]): [Device, DeviceValue[]] => [
        device,
        matches(device.deviceName) ? values : values.filter((value) => matches(nameOf(value))),
      ])
      .filter(([, values]) => values.length > 0),
  )
}

export const countText = (count: number) => `(${count} value${count === 1 ? '' : 's'})`
