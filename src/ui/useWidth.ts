import { useResizeObserver } from '@vueuse/core'
import { onMounted, ref, type Ref } from 'vue'

/** How many pixels a rem has: letters can be enlarged in the browser. */
export const pixelsPerRem = () =>
  parseFloat(getComputedStyle(document.documentElement).fontSize) || 16

/** An element's width, known when it is mounted: what is drawn by it comes with the same frame. */
export function useWidth(element: Readonly<Ref<HTMLElement | null>>) {
  const width = ref(0)
  useResizeObserver(element, ([entry]) => (width.value = Math.round(entry!.contentRect.width)))
  onMounted(() => (width.value = element.value?.clientWidth ?? 0))
  return width
}
