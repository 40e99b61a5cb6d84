import { useIntersectionObserver } from '@vueuse/core'
import { computed, ref, useTemplateRef } from 'vue'

const PAGE_SIZE = 40

/**
 * Shows a long list bit by bit: more items are rendered when the user scrolls towards the end.
 * While `hasMore` is true, the template needs an element with `ref="end"` and
 * `:key="shownItems.length"` below the list. The key creates the element anew each time, because an
 * element that stays visible is only reported once.
 */
export function useInfiniteList<T>(items: () => T[]) {
  const shownCount = ref(PAGE_SIZE)
  const shownItems = computed(() => items().slice(0, shownCount.value))
  useIntersectionObserver(
    useTemplateRef<HTMLElement>('end'),
    (entries) => {
      if (entries.some(({ isIntersecting }) => isIntersecting)) shownCount.value += PAGE_SIZE
    },
    { rootMargin: '800px 0px' },
  )
  return { shownItems, hasMore: computed(() => shownItems.value.length < items().length) }
}
