import { onScopeDispose } from 'vue'

/**
 * Follows one finger or the mouse from its press until it lifts, wherever on the page that is, or
 * until the page loses it. Answers whether the press begins a drag.
 */
export function useDrag() {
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
    const own = (run: (event: PointerEvent) => void) => (event: PointerEvent) => {
      if (event.pointerId === press.pointerId) run(event)
    }
    const finish = (event: Event) => {
      listeners?.abort()
      end?.(event)
    }
    window.addEventListener('pointermove', own(move), { signal })
    window.addEventListener('pointerup', own(finish), { signal })
    window.addEventListener('pointercancel', own(finish), { signal })
    // Where the hand lifts after that, nobody tells.
    window.addEventListener('blur', finish, { signal })
    return true
  }

  onScopeDispose(() => listeners?.abort())
  return drag
}
