import { onScopeDispose, ref, watch, type Ref } from 'vue'

const BLINK_MS = 250

/**
 * True once `condition` has been true for `ms`. Use it for a spinner, so that it doesn't flash up
 * during a short wait.
 */
export function useDelayedTrue(condition: () => boolean, ms = BLINK_MS): Ref<boolean> {
  const isDelayedTrue = ref(false)
  let timer: ReturnType<typeof setTimeout> | undefined
  const stop = () => clearTimeout(timer)
  watch(
    condition,
    (on) => {
      stop()
      if (on) timer = setTimeout(() => (isDelayedTrue.value = true), ms)
      else isDelayedTrue.value = false
    },
    { immediate: true },
  )
  onScopeDispose(stop)
  return isDelayedTrue
}
