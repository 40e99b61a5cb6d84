import { useResizeObserver } from '@vueuse/core'
import { ref, watch, type ComponentPublicInstance, type Ref } from 'vue'
import { useCloseOnBack } from './layers'

/**
 * For a detail view beside its list. On a narrow screen the list is hidden while the detail view is
 * open, and Back then closes the detail view. On a wide screen both are visible, and Back leaves
 * the page as usual. If a tablet is turned while the view is open, Back changes accordingly.
 */
export function useBackToList(
  list: Readonly<Ref<ComponentPublicInstance | null>>,
  isOpen: () => unknown,
  close: () => void,
): void {
  const isHidden = ref(false)
  const updateIsHidden = () => (isHidden.value = list.value?.$el.clientWidth === 0)
  watch([list, isOpen], updateIsHidden, { flush: 'post' })
  useResizeObserver(list, updateIsHidden)
  useCloseOnBack(() => isOpen() && isHidden.value, close, true)
}
