import { useDocumentVisibility, useIntervalFn } from '@vueuse/core'
import { watch } from 'vue'

/**
 * For what others change without an event that tells of it: reads it again when somebody comes back
 * to the page, and every `everyMs` for one that stays open on a wall.
 */
export function onReturn(read: () => void, everyMs?: number) {
  const visibility = useDocumentVisibility()
  const readIfSeen = () => {
    if (visibility.value === 'visible') read()
  }
  watch(visibility, readIfSeen)
  if (everyMs) useIntervalFn(readIfSeen, everyMs)
}
