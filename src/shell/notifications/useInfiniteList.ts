import { useIntersectionObserver } from '@vueuse/core'
import { computed, ref, useTemplateRef } from 'vue'

const STEP = 40

/**
 * Shows a long list bit by bit: more items are rendered when the user scrolls towards the end. The
 * template needs an element with `ref="end"` and `:key="shown.length"` below the list, while
 * `hasMore` is true.
 */
export function useInfiniteList<T>(items: () => T[]) {
  const count = ref(STEP)
  const shown = computed(() => items().slice(0, count.value))
  useIntersectionObserver(
    useTemplateRef<HTMLElement>('end'),
    (entries) => {
      if (entries.some(({ isIntersecting }) => isIntersecting)) count.value += STEP
    },
    { rootMargin: '800px 0px' },
  )
  return { shown, hasMore: computed(() => shown.value.length < items().length) }
}
