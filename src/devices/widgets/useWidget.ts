import {
  findValueByKeys,
  useDeviceControl,
  withoutPowerMeter,
} from '@/devices/model/useDeviceControl'
import { useDeviceLiveValues } from '@/devices/model/useDeviceLiveValues'
import type { WidgetProps } from './widget'

/**
 * Reads and controls the device of a widget. Read only the keys that you show, because the widget
 * renders again when any of them changes.
 */
export function useWidget(props: WidgetProps) {
  const { currentValues: liveValues, updateValue } = useDeviceLiveValues(
    () => props.device.id,
    () => props.device.deviceValues,
  )
  const { controlling: busy, setProperty, setValue } = useDeviceControl()

  /**
   * Returns whether the device has a value with one of these keys, even if it has not been reported
   * yet.
   */
  const has = (...keys: string[]) => keys.some((key) => liveValues.has(key))

  /**
   * Returns the first of these keys that the device has. If the device's record spells the key with
   * capital letters, so does the result.
   */
  function keyOf(...names: string[]): string | undefined {
    const values = props.device.deviceValues
    const keys = withoutPowerMeter(names, values)
    return (
      keys.find((name) => liveValues.has(name)) ??
      values?.find(({ valueKey }) => keys.includes((valueKey ?? '').toLowerCase()))?.valueKey
    )
  }

  /**
   * Returns the current value for the first of these keys that the device has. If it has none of
   * them, returns the current value of the first one whose `name` contains one of the keys.
   */
  function read(...keys: string[]): unknown {
    const key = keyOf(...keys)
    return key === undefined
      ? findValueByKeys(props.device, keys)?.currentValue
      : liveValues.get(key)
  }

  /**
   * Sets a property of the device. Resolves to whether the hub accepted it. The widget changes when
   * the hub reports the new value.
   */
  const send = (property: string, value: unknown) => setProperty(props.device, property, value)

  return { liveValues, has, keyOf, read, send, setValue, updateValue, busy }
}
