import { useIntervalFn } from '@vueuse/core'
import { ref, type MaybeRefOrGetter, type Ref } from 'vue'
import { onReturn } from './onReturn'

/**
 * The time, renewed this often, and at once for whoever wakes a device: while it slept its timers
 * stood still, and it would show last night's.
 */
export function useClock(everyMs: MaybeRefOrGetter<number>): Readonly<Ref<Date>> {
  const now = ref(new Date())
  const tick = () => (now.value = new Date())
  useIntervalFn(tick, everyMs, { immediateCallback: true })
  onReturn(tick)
  return now
}
