import { onMounted, onScopeDispose, watch, type Ref } from 'vue'
import type { PanZoom } from '@/ui/usePanZoom'

/** So long after its last movement the layer is drawn anew, sharp at its new size. */
const REST_MS = 200

/**
 * Moves a layer with its view: once a frame, past Vue, by one transform, which a slow tablet draws
 * without looking at what is in the layer.
 */
export function useViewLayer(layer: Readonly<Ref<HTMLElement | null>>, view: PanZoom) {
  let frame = 0
  let resting: ReturnType<typeof setTimeout> | undefined

  function draw(isStep: boolean) {
    frame = 0
    if (!layer.value) return
    const { style } = layer.value
    // Steps glide; under a hand the layer is where the hand is.
    style.transition = isStep ? 'transform 50ms ease-out' : 'none'
    // The third dimension gives it a layer of its own, moving or not.
    style.transform = `${view.transformStyle.value} translateZ(0)`
  }

  function move() {
    if (!layer.value) return
    layer.value.style.willChange = 'transform'
    frame ||= requestAnimationFrame(() => draw(!view.isPanning.value))
    clearTimeout(resting)
    resting = setTimeout(rest, REST_MS)
  }

  function rest() {
    if (layer.value) layer.value.style.willChange = ''
  }

  onMounted(() => draw(false))
  watch(view.transformStyle, move)
  onScopeDispose(() => {
    cancelAnimationFrame(frame)
    clearTimeout(resting)
  })
}
