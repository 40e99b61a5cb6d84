import { useDocumentVisibility, useIntervalFn } from '@vueuse/core'
import { watch } from 'vue'

/**
 * Calls `read` when the page becomes visible again, and every `everyMs` while it is visible. Use it
 * for data that other users can change without an event from the hub.
 */
export function refreshWhenVisible(read: () => void, everyMs?: number) {
  const visibility = useDocumentVisibility()
  const readIfVisible = () => {
    if (visibility.value === 'visible') read()
  }
  watch(visibility, readIfVisible)
  if (everyMs) useIntervalFn(readIfVisible, everyMs)
}
