import { onScopeDispose, shallowReactive, watch, type WatchSource } from 'vue'
import { ignoreSecondTap } from './ignoreSecondTap'

interface Layer {
  close(): void
}

/**
 * Everything open that lies on top of the page, such as dialogs and menus. The last one is on top.
 */
export const layers = shallowReactive<Layer[]>([])

/**
 * While `isOpen` is true, the browser's Back calls `close` instead of leaving the page. `close`
 * does the same as the overlay's close button, and may refuse or ask first.
 * Set `isPartOfPage` for a part of the page itself: Back then closes everything else first, even
 * what opened earlier.
 */
export function useCloseOnBack(
  isOpen: WatchSource<unknown>,
  close: () => void,
  isPartOfPage: boolean = false,
): void {
  const layer = { close }
  function add() {
    if (!isPartOfPage) return layers.push(layer)
    // Such a part appears under the finger and has no `UiDoubleTapGuard`, so a second tap has to be
    // ignored here.
    ignoreSecondTap()
    return layers.unshift(layer)
  }
  const remove = () => {
    const at = layers.indexOf(layer)
    if (at === -1) return
    layers.splice(at, 1)
    ignoreSecondTap()
  }
  watch(isOpen, (open) => (open ? layers.includes(layer) || add() : remove()), {
    immediate: true,
    flush: 'sync',
  })
  onScopeDispose(remove)
}
