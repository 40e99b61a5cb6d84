import { watch, type ShallowRef } from 'vue'

/**
 * A phone shows little of a long dialog, and its buttons stay in place: why one of them did nothing
 * comes into view by itself.
 */
export function useRevealed(
  element: Readonly<ShallowRef<HTMLElement | null>>,
  reason: () => unknown,
) {
  // It may come into being only with its text.
  watch(
    () => element.value && reason(),
    (text) => {
      if (text && element.value?.closest('[role="dialog"]'))
        element.value.scrollIntoView({ block: 'nearest' })
    },
    { flush: 'post' },
  )
}
