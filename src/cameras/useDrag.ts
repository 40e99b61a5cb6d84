import { onScopeDispose } from 'vue'

/**
 * Follows one finger or the mouse from its press until it lifts, wherever on the page that is.
 * Answers whether the press begins a drag.
 */
export function useDrag() {
  let listeners: AbortController | undefined

  function drag(
    press: PointerEvent,
    move: (event: PointerEvent) => void,
    end?: () => void,
  ): boolean {
    if (press.button !== 0) return false
    listeners?.abort()
    listeners = new AbortController()
    const { signal } = listeners
    const own = (run: (event: PointerEvent) => void) => (event: PointerEvent) => {
      if (event.pointerId === press.pointerId) run(event)
    }
    const finish = own(() => {
      listeners?.abort()
      end?.()
    })
    window.addEventListener('pointermove', own(move), { signal })
    window.addEventListener('pointerup', finish, { signal })
    window.addEventListener('pointercancel', finish, { signal })
    return true
  }

  onScopeDispose(() => listeners?.abort())
  return drag
}
