import { useDocumentVisibility, useIntersectionObserver } from '@vueuse/core'
import { computed, ref, type Ref } from 'vue'

/** Something lies over the whole page, such as a screensaver. */
export const isPageCovered = ref(false)

/** Whether somebody could see an element now: for what is loaded again and again. */
export function useInSight(element: Ref<HTMLElement | null>) {
  const isOnScreen = ref(typeof IntersectionObserver === 'undefined')
  const visibility = useDocumentVisibility()
  useIntersectionObserver(element, (entries) => (isOnScreen.value = entries.at(-1)!.isIntersecting))
  return computed(() => isOnScreen.value && visibility.value === 'visible' && !isPageCovered.value)
}
