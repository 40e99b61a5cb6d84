import { onScopeDispose } from 'vue'
import { swallowNextClick } from '@/ui/swallowNextClick'

const HOLD_MS = 400
/** A finger that has gone further means the page, not what it touched. */
const SLOP_PX = 10

/**
 * Tells a tap from a hold. Leaving the element or moving on from it is neither. Bind the three
 * to pointer down, up, and leave and cancel.
 */
export function useLongPress(tap: () => void, hold: () => void) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let moving: AbortController | undefined

  function onPointerDown(event: PointerEvent) {
    if (event.button !== 0) return
    // A finger is captured by what it touches first, and would never be seen to leave it.
    const target = event.target as Element
    if (target.hasPointerCapture?.(event.pointerId)) target.releasePointerCapture(event.pointerId)
    onPointerCancel()
    if (event.pointerType !== 'mouse') followFinger(event)
    timer = setTimeout(() => {
      onPointerCancel()
      // What opens under the finger must not take its release as a tap.
      swallowNextClick()
      hold()
    }, HOLD_MS)
  }

  function followFinger({ pointerId, clientX, clientY }: PointerEvent) {
    moving = new AbortController()
    const follow = (event: PointerEvent) => {
      if (event.pointerId !== pointerId) return
      const way = Math.hypot(event.clientX - clientX, event.clientY - clientY)
      if (way > SLOP_PX) onPointerCancel()
    }
    window.addEventListener('pointermove', follow, { signal: moving.signal })
  }

  function onPointerUp() {
    if (timer === undefined) return
    onPointerCancel()
    tap()
  }

  function onPointerCancel() {
    clearTimeout(timer)
    timer = undefined
    moving?.abort()
  }

  onScopeDispose(onPointerCancel)

  return { onPointerDown, onPointerUp, onPointerCancel }
}
