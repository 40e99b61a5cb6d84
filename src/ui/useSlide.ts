import { computed, inject, ref, type InjectionKey } from 'vue'

/**
 * Provided where upright bars stand in the way of a finger that scrolls the page: there a swipe is
 * the page's, and a bar is set by a tap.
 */
export const SWIPE_SCROLLS: InjectionKey<boolean> = Symbol('swipeScrolls')

interface Slide {
  vertical: () => boolean
  /** The length of the thumb in px; its middle stands where the finger is. */
  thumb: () => number
  /** The finger's place along the bar, 0 to 1. */
  move: (place: number) => void
  /** The finger lifted, or, with `false`, the gesture was broken off. */
  end: (kept: boolean) => void
}

/** So far a finger goes before the browser has decided whether it scrolls. */
export const SCROLL_SLOP = 16

/**
 * One finger, pen or mouse on a bar. A mouse acts at once; a finger only when it is sure that it
 * doesn't scroll: it has gone along the bar, or lifts where it came down.
 */
export function useSlide({ vertical, thumb, move, end }: Slide) {
  const sliding = ref(false)
  const swipeScrolls = inject(SWIPE_SCROLLS, false)
  const isSetByTaps = () => vertical() && swipeScrolls
  let pointer: number | undefined
  let start = { x: 0, y: 0 }

  function follow(event: PointerEvent) {
    sliding.value = true
    const bar = event.currentTarget as HTMLElement
    const box = bar.getBoundingClientRect()
    const length = vertical() ? box.height : box.width
    const at = vertical() ? box.bottom - event.clientY : event.clientX - box.left
    const place = (at - thumb() / 2) / (length - thumb())
    move(Math.min(1, Math.max(0, place)))
  }

  function finish(kept: boolean) {
    pointer = undefined
    if (sliding.value) end(kept)
    sliding.value = false
  }

  const listeners = {
    // By this, whoever turns pages by a swipe knows that the finger is the bar's.
    'data-slide': '',
    onPointerdown(event: PointerEvent) {
      if (pointer !== undefined || event.button !== 0) return
      pointer = event.pointerId
      start = { x: event.clientX, y: event.clientY }
      ;(event.currentTarget as HTMLElement).setPointerCapture(pointer)
      if (event.pointerType !== 'touch') follow(event)
    },
    onPointermove(event: PointerEvent) {
      if (event.pointerId !== pointer) return
      if (sliding.value) return follow(event)
      const right = Math.abs(event.clientX - start.x)
      const down = Math.abs(event.clientY - start.y)
      if (Math.max(right, down) < SCROLL_SLOP) return
      const isAlong = vertical() ? down > right : right > down
      if (isAlong && !isSetByTaps()) follow(event)
      else pointer = undefined
    },
    onPointerup(event: PointerEvent) {
      if (event.pointerId !== pointer) return
      follow(event)
      finish(true)
    },
    onPointercancel(event: PointerEvent) {
      if (event.pointerId === pointer) finish(false)
    },
  }

  /** Which gestures the bar leaves to the page. */
  const touchClass = computed(() => {
    if (isSetByTaps()) return 'touch-manipulation'
    return vertical() ? 'touch-pan-x' : 'touch-pan-y'
  })

  return { sliding, listeners, touchClass }
}
