import { useNow } from '@vueuse/core'
import { computed } from 'vue'
import { formatDuration } from '@/shell/formatDuration'

/**
 * Returns the duration of a call, updated every second. `since` returns the timestamp of its
 * beginning.
 */
export function useCallTime(since: () => number) {
  const now = useNow({ interval: 1000 })
  return computed(() => formatDuration((now.value.getTime() - since()) / 1000))
}
