import { onScopeDispose, shallowReactive, watch, type WatchSource } from 'vue'

interface Layer {
  close(): void
  isPartOfPage?: boolean
}

/**
 * Everything open that Back closes, such as dialogs and menus. The last one is on top.
 */
export const layers = shallowReactive<Layer[]>([])

/**
 * While `isOpen` is true, the browser's Back calls `close` instead of leaving the page. `close`
 * does the same as the overlay's close button, and may refuse or ask first.
 * Set `isPartOfPage` for something that lies in the page, not on top of it, such as a detail view
 * in place of its list. Back then closes dialogs and menus first, even those that opened earlier.
 */
export function useCloseOnBack(
  isOpen: WatchSource<unknown>,
  close: () => void,
  isPartOfPage: boolean = false,
): void {
  const layer = { close, isPartOfPage }
  const add = () => (isPartOfPage ? layers.unshift(layer) : layers.push(layer))
  const remove = () => {
    const at = layers.indexOf(layer)
    if (at !== -1) layers.splice(at, 1)
  }
  watch(isOpen, (open) => (open ? layers.includes(layer) || add() : remove()), {
    immediate: true,
    flush: 'sync',
  })
  onScopeDispose(remove)
}
