import { ref } from 'vue'

interface Slide {
  vertical: () => boolean
  /** The length of the thumb in px; its middle stands where the finger is. */
  thumb: () => number
  /** The finger's place along the bar, 0 to 1. */
  move: (place: number) => void
  /** The finger lifted, or, with `false`, the page took the gesture for scrolling. */
  end: (kept: boolean) => void
}

const slop = 4

/**
 * One finger, pen or mouse on a bar. A mouse acts at once; a finger only when it moves along the
 * bar or lifts again, so that scrolling a page that is full of sliders dims no lamp.
 */
export function useSlide({ vertical, thumb, move, end }: Slide) {
  const sliding = ref(false)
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
    onPointerdown(event: PointerEvent) {
      if (pointer !== undefined || event.button !== 0) return
      pointer = event.pointerId
      start = { x: event.clientX, y: event.clientY }
      ;(event.currentTarget as HTMLElement).setPointerCapture(pointer)
      if (event.pointerType !== 'touch') follow(event)
    },
    onPointermove(event: PointerEvent) {
      if (event.pointerId !== pointer) return
      const moved = vertical() ? event.clientY - start.y : event.clientX - start.x
      if (sliding.value || Math.abs(moved) > slop) follow(event)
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

  return { sliding, listeners }
}
