import { useEventListener } from '@vueuse/core'
import type { Selection } from './useSelection'

const steps: Record<string, [right: number, down: number]> = {
  ArrowLeft: [-10, 0],
  ArrowRight: [10, 0],
  ArrowUp: [0, -10],
  ArrowDown: [0, 10],
}

/** Elements that need the keys themselves, to type or to choose something. */
const USES_KEYS =
  'input, textarea, select, [contenteditable], [role=dialog], [role=alertdialog], [role=menu]'

export function usePlanShortcuts(
  isEditing: () => boolean,
  selection: Selection,
  actions: { remove: () => void; nudge: (dx: number, dy: number) => void },
) {
  useEventListener(document, 'keydown', (event) => {
    const target = event.target instanceof Element ? event.target : document.body
    if (!isEditing() || target.closest(USES_KEYS)) return
    if (press(event, target)) event.preventDefault()
  })

  /** Returns true if the key has a function here. */
  function press({ key, ctrlKey, metaKey }: KeyboardEvent, target: Element): boolean {
    if ((ctrlKey || metaKey) && key === 'a') {
      selection.all()
      return true
    }
    if (['Delete', 'Backspace'].includes(key) && selection.widgets.value.length > 0) {
      actions.remove()
      return true
    }
    const focused = target.matches('[data-widget]') && (target as HTMLElement).dataset.widget
    if (!focused) return false
    if (key === 'Enter' || key === ' ') {
      selection.toggle(focused)
      return true
    }
    const step = steps[key]
    if (!step) return false
    if (!selection.has(focused)) selection.only(focused)
    actions.nudge(...step)
    return true
  }
}
