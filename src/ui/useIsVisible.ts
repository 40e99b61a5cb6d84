import { useDocumentVisibility, useIntersectionObserver } from '@vueuse/core'
import { computed, ref, type Ref } from 'vue'

/** True while something covers the whole page, such as a screensaver. */
export const isPageCovered = ref(false)

/** True while the user can see an element. Use it to pause polling. */
export function useIsVisible(element: Ref<HTMLElement | null>) {
  const isOnScreen = ref(typeof IntersectionObserver === 'undefined')
  const visibility = useDocumentVisibility()
  useIntersectionObserver(element, (entries) => (isOnScreen.value = entries.at(-1)!.isIntersecting))
  return computed(() => isOnScreen.value && visibility.value === 'visible' && !isPageCovered.value)
}
