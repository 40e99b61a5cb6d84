import { onScopeDispose } from 'vue'
import { swallowNextClick } from '@/ui/swallowNextClick'

const HOLD_MS = 400
/** A finger that moves further than this is scrolling, not pressing. */
const MAX_MOVE_PX = 10

/**
 * Distinguishes a tap from a long press. If the pointer moves away, neither function is called.
 * Bind `onPointerDown` to `pointerdown`, `onPointerUp` to `pointerup`, and `onPointerCancel` to
 * `pointerleave` and `pointercancel`.
 */
export function useLongPress(onTap: () => void, onHold: () => void) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let moveListener: AbortController | undefined

  function onPointerDown(event: PointerEvent) {
    if (event.button !== 0) return
    // Browsers capture a touch for the element where it starts, so `pointerleave` wouldn't fire
    // when the finger leaves the element. Releasing the touch lets the event fire.
    const target = event.target as Element
    if (target.hasPointerCapture?.(event.pointerId)) target.releasePointerCapture(event.pointerId)
    onPointerCancel()
    if (event.pointerType !== 'mouse') followFinger(event)
    timer = setTimeout(() => {
      onPointerCancel()
      // A dialog that opens under the finger must not receive the click when the finger is lifted.
      swallowNextClick()
      onHold()
    }, HOLD_MS)
  }

  function followFinger({ pointerId, clientX, clientY }: PointerEvent) {
    moveListener = new AbortController()
    const follow = (event: PointerEvent) => {
      if (event.pointerId !== pointerId) return
      const distance = Math.hypot(event.clientX - clientX, event.clientY - clientY)
      if (distance > MAX_MOVE_PX) onPointerCancel()
    }
    window.addEventListener('pointermove', follow, { signal: moveListener.signal })
  }

  function onPointerUp() {
    if (timer === undefined) return
    onPointerCancel()
    onTap()
  }

  function onPointerCancel() {
    clearTimeout(timer)
    timer = undefined
    moveListener?.abort()
  }

  onScopeDispose(onPointerCancel)

  return { onPointerDown, onPointerUp, onPointerCancel }
}
