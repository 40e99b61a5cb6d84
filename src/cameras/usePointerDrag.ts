import { onScopeDispose } from 'vue'

/**
 * Returns a function that follows one finger or the mouse from its press until it is released, also
 * outside the pressed element. The drag ends early when the window loses the focus. The function
 * returns false if the press can't start a drag, such as one with the right mouse button.
 */
export function usePointerDrag() {
  let listeners: AbortController | undefined

  function drag(
    press: PointerEvent,
    move: (event: PointerEvent) => void,
    end?: (event: Event) => void,
  ): boolean {
    if (press.button !== 0) return false
    listeners?.abort()
    listeners = new AbortController()
    const { signal } = listeners
    const forSamePointer = (run: (event: PointerEvent) => void) => (event: PointerEvent) => {
      if (event.pointerId === press.pointerId) run(event)
    }
    const finish = (event: Event) => {
      listeners?.abort()
      end?.(event)
    }
    window.addEventListener('pointermove', forSamePointer(move), { signal })
    window.addEventListener('pointerup', forSamePointer(finish), { signal })
    window.addEventListener('pointercancel', forSamePointer(finish), { signal })
    // After the window has lost the focus, the browser doesn't report the release, so end the drag
    // now.
    window.addEventListener('blur', finish, { signal })
    // Otherwise, Safari would select the text that the pointer is dragged over.
    window.addEventListener('selectstart', (event) => event.preventDefault(), { signal })
    return true
  }

  onScopeDispose(() => listeners?.abort())
  return drag
}
