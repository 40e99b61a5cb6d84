import { watch, type ShallowRef } from 'vue'

/**
 * Scrolls an element into view when `reason` becomes truthy, such as an error text. On a phone,
 * only part of a long dialog is visible, and the user wouldn't see why a button did nothing.
 */
export function useScrollIntoView(
  element: Readonly<ShallowRef<HTMLElement | null>>,
  reason: () => unknown,
) {
  // Watch the element as well, because it may only be rendered together with its text.
  watch(
    () => element.value && reason(),
    (text) => {
      if (text && element.value?.closest('[role="dialog"]'))
        element.value.scrollIntoView({ block: 'nearest' })
    },
    { flush: 'post' },
  )
}
