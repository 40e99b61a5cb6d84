import { useEventListener } from '@vueuse/core'
import { onScopeDispose } from 'vue'
import { type ArrowKey, isArrowKey, nearestIn } from './arrows'
import './television.css'

/*
 * A television is read from the sofa, and its remote has arrow keys and an "OK". The focus moves to
 * whatever lies in an arrow's direction, on every screen in the same way.
 */

const reachable =
  ':is(a[href], button, input, select, textarea, [tabindex="0"]):not(:disabled, [tabindex="-1"])'
/** These have their own use for arrows. */
const lists = '[role=menu], [role=listbox], [role=grid], [contenteditable=true]'

let televisions = 0

export function useTelevision() {
  televisions++
  document.documentElement.dataset.television = ''
  onScopeDispose(() => {
    if (--televisions === 0) delete document.documentElement.dataset.television
  })

  // Ahead of the parts that would step through their own items.
  useEventListener(window, 'keydown', onKey, { capture: true })
}

function onKey(event: KeyboardEvent) {
  const { key, altKey, ctrlKey, metaKey, shiftKey } = event
  if (!isArrowKey(key) || altKey || ctrlKey || metaKey || shiftKey) return
  const focused = document.activeElement ?? document.body
  if (focused.closest(lists) || isWithin(focused, key)) return
  const next = nextFrom(focused, key)
  if (!next) return
  event.preventDefault()
  event.stopPropagation()
  next.focus()
}

/** Along a slider and in a text the arrows move what is there. */
function isWithin(focused: Element, key: ArrowKey): boolean {
  if (!(focused instanceof HTMLInputElement || focused instanceof HTMLTextAreaElement)) return false
  const isUpright = focused.getAttribute('aria-orientation') === 'vertical'
  const isAcross = key === 'ArrowLeft' || key === 'ArrowRight'
  if (focused.type === 'checkbox' || focused.type === 'radio') return false
  return isUpright ? !isAcross : isAcross
}

function nextFrom(focused: Element, key: ArrowKey): HTMLElement | undefined {
  const dialog = focused.closest('[role=dialog], [role=alertdialog]')
  const inside = elementsIn(focused)
  // Nothing has the focus yet, or a part as a whole has it.
  if (inside.length > 0) {
    const main = focused.querySelector('main')
    return (main && elementsIn(main)[0]) ?? inside[0]
  }
  const beside = key === 'ArrowUp' || key === 'ArrowDown' ? areaBeside(focused) : undefined
  const others = elementsIn(dialog ?? document.body).filter(
    (element) => element !== focused && !beside?.contains(element),
  )
  const boxes = others.map((element) => element.getBoundingClientRect())
  return others[nearestIn(key, focused.getBoundingClientRect(), boxes)]
}

/** The menu beside a page, or the page beside its menu: only sideways does one lead to the other. */
function areaBeside(focused: Element): Element | undefined {
  const own = focused.closest('nav, main')
  const other = document.querySelector(own?.matches('nav') ? 'main' : 'nav')
  if (!own || !other || other.contains(own) || own.contains(other)) return undefined
  const [here, there] = [own.getBoundingClientRect(), other.getBoundingClientRect()]
  return there.top < here.bottom && here.top < there.bottom ? other : undefined
}

const elementsIn = (root: Element) =>
  [...root.querySelectorAll<HTMLElement>(reachable)].filter(
    (element) => element.offsetWidth > 1 && !element.closest('[inert], [aria-hidden=true]'),
  )
