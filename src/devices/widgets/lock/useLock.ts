import { computed, onScopeDispose, ref } from 'vue'
import { findValueByKeys } from '@/devices/model/useDeviceControl'
import { useWidget } from '../useWidget'
import type { WidgetProps } from '../widget'

const PULSE_MS = 1000

/**
 * Reads and controls a lock. The state is read from the same device value to which commands are
 * sent, because a device can have several values with opposite meanings: `true` means open in an
 * unlock value, but locked in all others.
 */
export function useLock(props: WidgetProps, keys: readonly string[]) {
  const { liveValues, keyOf, send, setValue, busy } = useWidget(props)

  const unlockValue = computed(() => {
    const marked = props.device.deviceValues?.find(({ property_key }) => property_key === 'unlock')
    return marked ?? (keyOf(...keys) ? undefined : findValueByKeys(props.device, ['unlock']))
  })
  const isUnlockValue = computed(() => unlockValue.value !== undefined)
  const lockValue = computed(() => {
    const key = keyOf(...keys)
    return unlockValue.value ?? props.device.deviceValues?.find(({ valueKey }) => valueKey === key)
  })
  const state = computed(() => lockValue.value && liveValues.get(lockValue.value.valueKey))

  /** True for a moment after each click, for an animation. */
  const pulsing = ref(false)
  let pulseTimer: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(pulseTimer))

  function command(newState: boolean) {
    pulsing.value = true
    clearTimeout(pulseTimer)
    pulseTimer = setTimeout(() => (pulsing.value = false), PULSE_MS)
    void (lockValue.value
      ? setValue(props.device, lockValue.value, newState, 'unlock')
      : send('unlock', newState))
  }

  return { busy, isUnlockValue, state, pulsing, command }
}
