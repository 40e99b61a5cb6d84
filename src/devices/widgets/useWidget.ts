import { findValueByKeys, useDeviceControl, withoutMeter } from '@/devices/model/useDeviceControl'
import { useDeviceLiveValues } from '@/devices/model/useDeviceLiveValues'
import type { WidgetProps } from './widget'

/**
 * A widget's device: what it reports at this moment, and the way to ask something of it. Read only
 * the keys that you show: each one read is a reason to be drawn again.
 */
export function useWidget(props: WidgetProps) {
  const { currentValues: live, updateValue } = useDeviceLiveValues(
    () => props.device.id,
    () => props.device.deviceValues,
  )
  const { controlling: busy, setProperty, setValue } = useDeviceControl()

  /** Whether the device reports one of these keys, even if it has no value yet. */
  const has = (...keys: string[]) => keys.some((key) => live.has(key))

  /** The first of these keys that the device has, as the device writes it. */
  function keyOf(...names: string[]): string | undefined {
    const values = props.device.deviceValues
    const keys = withoutMeter(names, values)
    return (
      keys.find((name) => live.has(name)) ??
      values?.find(({ valueKey }) => keys.includes((valueKey ?? '').toLowerCase()))?.valueKey
    )
  }

  /** The value of that key; else of what resembles them by name. */
  function read(...keys: string[]): unknown {
    const key = keyOf(...keys)
    return key === undefined ? findValueByKeys(props.device, keys)?.currentValue : live.get(key)
  }

  /** Asks the hub, and answers whether it accepted. The display follows the hub's report. */
  const send = (property: string, value: unknown) => setProperty(props.device, property, value)

  return { live, has, keyOf, read, send, setValue, updateValue, busy }
}
