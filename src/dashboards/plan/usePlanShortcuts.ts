import { useEventListener } from '@vueuse/core'
import type { Selection } from './useSelection'

const steps: Record<string, [right: number, down: number]> = {
  ArrowLeft: [-10, 0],
  ArrowRight: [10, 0],
  ArrowUp: [0, -10],
  ArrowDown: [0, 10],
}

/**
 * In these elements, the user needs the keys to type or to choose something, so the shortcuts are
 * off.
 */
const KEYBOARD_ELEMENTS =
  'input, textarea, select, [contenteditable], [role=dialog], [role=alertdialog], [role=menu]'

export function usePlanShortcuts(
  isEditing: () => boolean,
  selection: Selection,
  actions: { remove: () => void; nudge: (dx: number, dy: number) => void },
) {
  useEventListener(document, 'keydown', (event) => {
    const target = event.target instanceof Element ? event.target : document.body
    if (!isEditing() || target.closest(KEYBOARD_ELEMENTS)) return
    if (handleKey(event, target)) event.preventDefault()
  })

  /** Runs the shortcut for this key. Returns false if there is none. */
  function handleKey({ key, ctrlKey, metaKey }: KeyboardEvent, target: Element): boolean {
    if ((ctrlKey || metaKey) && key === 'a') {
      selection.selectAll()
      return true
    }
    if (['Delete', 'Backspace'].includes(key) && selection.widgets.value.length > 0) {
      actions.remove()
      return true
    }
    const focusedId = target.matches('[data-widget]') && (target as HTMLElement).dataset.widget
    if (!focusedId) return false
    if (key === 'Enter' || key === ' ') {
      selection.toggle(focusedId)
      return true
    }
    const step = steps[key]
    if (!step) return false
    if (!selection.has(focusedId)) selection.selectOnly(focusedId)
    actions.nudge(...step)
    return true
  }
}
