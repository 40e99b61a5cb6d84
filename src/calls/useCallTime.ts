import { useNow } from '@vueuse/core'
import { computed } from 'vue'
import { formatDuration } from '@/shell/formatDuration'

/**
 * Returns the duration of a call, updated every second. `getStart` returns the timestamp of its
 * beginning.
 */
export function useCallTime(getStart: () => number) {
  const now = useNow({ interval: 1000 })
  return computed(() => formatDuration((now.value.getTime() - getStart()) / 1000))
}
