import { onScopeDispose, shallowReactive, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { useEntitiesStore } from './useEntitiesStore'

interface KnownValue {
  valueKey: string
  currentValue?: unknown
}

/**
 * The latest values of one device by their key, as the hub reports them, for as long as the
 * component lives. `values` seeds them from the device's record, again whenever the record's list is
 * replaced:
 *
 *     const { currentValues } = useDeviceLiveValues(() => device.id, () => device.deviceValues)
 *
 * Whoever reads one key is drawn again for that key alone.
 */
export function useDeviceLiveValues(
  deviceId: MaybeRefOrGetter<string>,
  values?: () => readonly KnownValue[] | undefined,
) {
  const currentValues = shallowReactive(new Map<string, unknown>())

  function updateValue(valueKey: string, value: unknown) {
    currentValues.set(valueKey, value)
  }

  function initializeValues(list: readonly KnownValue[]) {
    for (const { valueKey, currentValue } of list) {
      if (valueKey) updateValue(valueKey, currentValue ?? null)
    }
    const heard = useEntitiesStore().heardOf(toValue(deviceId))
    heard?.forEach((value, valueKey) => updateValue(valueKey, value))
  }

  let leave: (() => void) | undefined
  // Sync, so that a component's own watchers never find the last device's values.
  watch(
    () => [toValue(deviceId), values?.()] as const,
    ([id, list], before) => {
      if (id !== before?.[0]) {
        leave?.()
        currentValues.clear()
        leave = id ? useEntitiesStore().followDevice(id, updateValue) : undefined
      }
      if (list && list !== before?.[1]) initializeValues(list)
    },
    { immediate: true, flush: 'sync' },
  )
  onScopeDispose(() => leave?.())

  return { currentValues, initializeValues, updateValue }
}
