import { computed, onScopeDispose, ref } from 'vue'
import { useWidget } from '../useWidget'
import type { WidgetProps } from '../widget'

const PULSE_MS = 1000

/**
 * A lock is commanded through the value that it is read from: a device may have several, and while
 * `true` means open in an unlock value, it means locked in the others.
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

  /** Set for a moment after each press. */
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
