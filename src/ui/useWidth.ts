import { useResizeObserver } from '@vueuse/core'
import { onMounted, ref, type Ref } from 'vue'

/**
 * Returns how many pixels one rem has. It isn't always 16, because users can enlarge the browser's
 * text.
 */
export const pixelsPerRem = () =>
  parseFloat(getComputedStyle(document.documentElement).fontSize) || 16

/** Returns an element's width. It is known on mount, so the first frame can already use it. */
export function useWidth(element: Readonly<Ref<HTMLElement | null>>) {
  const width = ref(0)
  useResizeObserver(element, ([entry]) => (width.value = Math.round(entry!.contentRect.width)))
  onMounted(() => (width.value = element.value?.clientWidth ?? 0))
  return width
}
