import { onMounted, onScopeDispose, watch, type Ref } from 'vue'
import type { PanZoom } from '@/ui/usePanZoom'

/**
 * While `will-change` is set, the browser only stretches the drawn layer, which makes a zoomed plan
 * blurred. After this time without movement, `will-change` is removed, and the browser draws the
 * layer again, sharp at its new size.
 */
const REST_MS = 200

/**
 * Moves and zooms a layer with its view. Each frame only changes one CSS transform, without Vue.
 * Even a slow tablet can do that, because the browser needn't draw the layer's content again.
 */
export function useViewTransform(layer: Readonly<Ref<HTMLElement | null>>, view: PanZoom) {
  let frame = 0
  let restTimer: ReturnType<typeof setTimeout> | undefined

  function draw(isStep: boolean) {
    frame = 0
    if (!layer.value) return
    const { style } = layer.value
    // Zooming by wheel, keys or buttons goes in steps, which are animated. During a drag, the layer
    // follows the pointer without delay.
    style.transition = isStep ? 'transform 50ms ease-out' : 'none'
    // `translateZ(0)` gives the element a graphics layer of its own, even while it doesn't move.
    // Otherwise the browser would have to create the layer at the start of each movement.
    style.transform = `${view.transformStyle.value} translateZ(0)`
  }

  function move() {
    if (!layer.value) return
    layer.value.style.willChange = 'transform'
    frame ||= requestAnimationFrame(() => draw(!view.isPanning.value))
    clearTimeout(restTimer)
    restTimer = setTimeout(removeWillChange, REST_MS)
  }

  function removeWillChange() {
    if (layer.value) layer.value.style.willChange = ''
  }

  onMounted(() => draw(false))
  watch(view.transformStyle, move)
  onScopeDispose(() => {
    cancelAnimationFrame(frame)
    clearTimeout(restTimer)
  })
}
