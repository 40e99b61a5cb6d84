import { useIntersectionObserver } from '@vueuse/core'
import { computed, ref, useTemplateRef } from 'vue'

const STEP = 40

/**
 * The hub may have told things for years: the list grows as somebody scrolls towards its end, an
 * element with `ref="end"` and `:key="shown.length"` that is there while `hasMore`.
 */
export function useLongList<T>(items: () => T[]) {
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
