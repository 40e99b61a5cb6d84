import { onScopeDispose, shallowReactive, watch, type WatchSource } from 'vue'
import { takeSecondTap } from './secondTap'

interface Layer {
  close(): void
}

/** What lies on top of the page and can be closed, the latest last. */
export const layers = shallowReactive<Layer[]>([])

/**
 * As long as `isOpen`, the browser's Back does `close`: what the layer's own close button does. It
 * may refuse, or ask first. What belongs to the page lies beneath all else, however late it comes.
 */
export function useLayer(
  isOpen: WatchSource<unknown>,
  close: () => void,
  ofPage: boolean = false,
): void {
  const layer = { close }
  function add() {
    if (!ofPage) return layers.push(layer)
    // It lies where the finger is, without a guard of its own.
    takeSecondTap()
    return layers.unshift(layer)
  }
  const remove = () => {
    const at = layers.indexOf(layer)
    if (at === -1) return
    layers.splice(at, 1)
    takeSecondTap()
  }
  watch(isOpen, (open) => (open ? layers.includes(layer) || add() : remove()), {
    immediate: true,
    flush: 'sync',
  })
  onScopeDispose(remove)
}
