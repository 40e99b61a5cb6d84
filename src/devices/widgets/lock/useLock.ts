import { computed, onScopeDispose, ref } from 'vue'
import { useWidget } from '../useWidget'
import type { WidgetProps } from '../widget'

const PULSE_MS = 1000

/**
 * Reads and controls a lock. Both use the same value, because a device can have several with
 * opposite meanings: `true` means open in an unlock value, but locked in all others.
 */
export function useLock(props: WidgetProps, keys: readonly string[]) {
  const { live, keyOf, send, setValue, busy } = useWidget(props)

  const source = computed(() => {
    const values = props.device.deviceValues ?? []
    const key = keyOf(...keys)
    return (
      values.find(({ property_key }) => property_key === 'unlock') ??
      values.find(({ valueKey }) => valueKey === key)
    )
  })
  const isUnlockValue = computed(() => source.value?.property_key === 'unlock')
  const state = computed(() => source.value && live.get(source.value.valueKey))

  /** True for a moment after each click, for an animation. */
  const pulsing = ref(false)
  let pulse: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(pulse))

  function command(wish: boolean) {
    pulsing.value = true
    clearTimeout(pulse)
    pulse = setTimeout(() => (pulsing.value = false), PULSE_MS)
    void (source.value
      ? setValue(props.device, source.value, wish, 'unlock')
      : send('unlock', wish))
  }

  return { busy, isUnlockValue, state, pulsing, command }
}
