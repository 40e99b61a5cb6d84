import { computed, inject, ref, type InjectionKey } from 'vue'

/**
 * Provide a function that returns true where vertical sliders fill much of what a swipe scrolls. A
 * swipe on a slider then scrolls, and only a tap sets the slider.
 */
export const SWIPE_SCROLLS: InjectionKey<() => boolean> = Symbol('swipeScrolls')

interface SliderOptions {
  vertical: () => boolean
  /** The length of the thumb in px. Its middle follows the finger. */
  thumb: () => number
  /** Called with the finger's position on the slider, from 0 to 1. */
  move: (place: number) => void
  /**
   * Called with true when the finger is lifted, or with false if the browser has cancelled the
   * gesture.
   */
  end: (kept: boolean) => void
}

/** A finger can move this many pixels before the browser decides whether the page scrolls. */
export const SCROLL_SLOP = 16

/**
 * Handles the finger, pen or mouse on a slider. A mouse acts at once. A finger may be scrolling the
 * page, so it only acts after it has moved along the slider, or when it is lifted where it came
 * down.
 */
export function useSliderDrag({ vertical, thumb, move, end }: SliderOptions) {
  const sliding = ref(false)
  const swipeScrolls = inject(SWIPE_SCROLLS, () => false)
  const isSetByTaps = () => vertical() && swipeScrolls()
  let pointer: number | undefined
  let start = { x: 0, y: 0 }

  function moveToPointer(event: PointerEvent) {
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
    // A wall panel turns its pages by a swipe, but not if the swipe starts on an element with this
    // attribute.
    'data-slide': '',
    onPointerdown(event: PointerEvent) {
      if (pointer !== undefined || event.button !== 0) return
      pointer = event.pointerId
      start = { x: event.clientX, y: event.clientY }
      ;(event.currentTarget as HTMLElement).setPointerCapture(pointer)
      if (event.pointerType !== 'touch') moveToPointer(event)
    },
    onPointermove(event: PointerEvent) {
      if (event.pointerId !== pointer) return
      if (sliding.value) return moveToPointer(event)
      const right = Math.abs(event.clientX - start.x)
      const down = Math.abs(event.clientY - start.y)
      if (Math.max(right, down) < SCROLL_SLOP) return
      const isAlong = vertical() ? down > right : right > down
      if (isAlong && !isSetByTaps()) moveToPointer(event)
      else pointer = undefined
    },
    onPointerup(event: PointerEvent) {
      if (event.pointerId !== pointer) return
      moveToPointer(event)
      finish(true)
    },
    onPointercancel(event: PointerEvent) {
      if (event.pointerId === pointer) finish(false)
    },
  }

  /** The CSS class that decides which gestures scroll the page instead of moving the slider. */
  const touchClass = computed(() => {
    if (isSetByTaps()) return 'touch-manipulation'
    return vertical() ? 'touch-pan-x' : 'touch-pan-y'
  })

  return { sliding, listeners, touchClass }
}
