import { useNow } from '@vueuse/core'
import { computed } from 'vue'
import { formatDuration } from '@/shell/formatDuration'

/** How long people have been talking since a moment, as a running clock. */
export function useCallTime(since: () => number) {
  const now = useNow({ interval: 1000 })
  return computed(() => formatDuration((now.value.getTime() - since()) / 1000))
}
