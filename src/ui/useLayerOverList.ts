import { useResizeObserver } from '@vueuse/core'
import { ref, watch, type ComponentPublicInstance, type Ref } from 'vue'
import { useLayer } from './layers'

/**
 * What is opened from a list takes its place where there is no room for both: Back then leads to the
 * list. Side by side, nothing covers the page, until a tablet is turned.
 */
export function useLayerOverList(
  list: Readonly<Ref<ComponentPublicInstance | null>>,
  isOpen: () => unknown,
  close: () => void,
): void {
  const isHidden = ref(false)
  const look = () => (isHidden.value = list.value?.$el.clientWidth === 0)
  watch([list, isOpen], look, { flush: 'post' })
  useResizeObserver(list, look)
  useLayer(() => isOpen() && isHidden.value, close, true)
}
