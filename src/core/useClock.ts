import { useIntervalFn } from '@vueuse/core'
import { ref, type MaybeRefOrGetter, type Ref } from 'vue'
import { refreshWhenVisible } from './refreshWhenVisible'

/**
 * Returns the current time, updated at this interval. It is also updated when the page becomes
 * visible again, because timers stand still while a device sleeps.
 */
export function useClock(everyMs: MaybeRefOrGetter<number>): Readonly<Ref<Date>> {
  const now = ref(new Date())
  const tick = () => (now.value = new Date())
  useIntervalFn(tick, everyMs, { immediateCallback: true })
  refreshWhenVisible(tick)
  return now
}
