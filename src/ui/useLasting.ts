import { onScopeDispose, ref, watch, type Ref } from 'vue'

const BLINK_MS = 250

/**
 * True once `state` has been true for `ms`. Use it for a spinner, so that it doesn't flash up
 * during a short wait.
 */
export function useLasting(state: () => boolean, ms = BLINK_MS): Ref<boolean> {
  const lasting = ref(false)
  let timer: ReturnType<typeof setTimeout> | undefined
  const stop = () => clearTimeout(timer)
  watch(
    state,
    (on) => {
      stop()
      if (on) timer = setTimeout(() => (lasting.value = true), ms)
      else lasting.value = false
    },
    { immediate: true },
  )
  onScopeDispose(stop)
  return lasting
}
