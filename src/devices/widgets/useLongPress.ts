import { onScopeDispose } from 'vue'

const HOLD_MS = 400

/**
 * Tells a tap from a hold. Leaving the element or scrolling away from it is neither. Bind the three
 * to pointer down, up, and leave and cancel.
 */
export function useLongPress(tap: () => void, hold: () => void) {
  let timer: ReturnType<typeof setTimeout> | undefined

  function onPointerDown(event: PointerEvent) {
    if (event.button !== 0) return
    // A finger is captured by what it touches first, and would never be seen to leave it.
    const target = event.target as Element
    if (target.hasPointerCapture?.(event.pointerId)) target.releasePointerCapture(event.pointerId)
    clearTimeout(timer)
    timer = setTimeout(() => {
      timer = undefined
      swallowNextClick()
      hold()
    }, HOLD_MS)
  }

  function onPointerUp() {
    if (timer === undefined) return
    onPointerCancel()
    tap()
  }

  function onPointerCancel() {
    clearTimeout(timer)
    timer = undefined
  }

  onScopeDispose(onPointerCancel)

  return { onPointerDown, onPointerUp, onPointerCancel }
}

/** The finger still lies on the screen: what a hold opens under it must not take its lifting as a tap. */
function swallowNextClick() {
  const swallow = (event: Event) => {
    event.preventDefault()
    event.stopPropagation()
  }
  const lifted = () => {
    window.removeEventListener('pointerup', lifted, true)
    window.removeEventListener('pointercancel', lifted, true)
    window.setTimeout(() => window.removeEventListener('click', swallow, true), 50)
  }
  window.addEventListener('click', swallow, true)
  window.addEventListener('pointerup', lifted, true)
  window.addEventListener('pointercancel', lifted, true)
}
