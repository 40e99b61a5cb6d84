import { onScopeDispose, shallowReactive, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { useEntitiesStore } from './useEntitiesStore'

interface KnownValue {
  valueKey: string
  currentValue?: unknown
}

/**
 * Returns a reactive map with the current values of a device, by key. It follows the hub's reports
 * as long as the component lives:
 *
 *     const { currentValues } = useDeviceLiveValues(() => device.id, () => device.deviceValues)
 *
 * The map is filled with the second argument, the values of the device's record, and filled again
 * when that array is replaced. A component that reads one key renders again only when the value of
 * that key changes.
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
    const pendingValues = useEntitiesStore().pendingValuesOf(toValue(deviceId))
    pendingValues?.forEach((value, valueKey) => updateValue(valueKey, value))
  }

  let unsubscribe: (() => void) | undefined
  // `flush: 'sync'`, so that the component's own watchers never see the values of the previous
  // device.
  watch(
    () => [toValue(deviceId), values?.()] as const,
    ([id, list], previous) => {
      if (id !== previous?.[0]) {
        unsubscribe?.()
        currentValues.clear()
        unsubscribe = id ? useEntitiesStore().followDevice(id, updateValue) : undefined
        if (id) void useEntitiesStore().loadMissingValues(id)
      }
      if (list && list !== previous?.[1]) initializeValues(list)
    },
    { immediate: true, flush: 'sync' },
  )
  onScopeDispose(() => unsubscribe?.())

  return { currentValues, initializeValues, updateValue }
}
