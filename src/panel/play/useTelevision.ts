import { useEventListener } from '@vueuse/core'
import { onScopeDispose, shallowRef } from 'vue'
import { useLayer } from '@/ui/layers'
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
/** Arrows would dim a lamp or turn a camera: they do so only after "OK", until "OK" or Back. */
const controls = 'input[type=range], [role=slider], [role=application]'

let televisions = 0

export function useTelevision() {
  televisions++
  document.documentElement.dataset.television = ''
  onScopeDispose(() => {
    if (--televisions === 0) delete document.documentElement.dataset.television
  })

  const held = shallowRef<Element>()
  function hold(control?: Element) {
    held.value?.removeAttribute('data-held')
    held.value = control
    control?.setAttribute('data-held', '')
  }
  useLayer(held, () => hold())

  function onKey(event: KeyboardEvent) {
    const { key, altKey, ctrlKey, metaKey, shiftKey } = event
    if (altKey || ctrlKey || metaKey || shiftKey) return
    const focused = document.activeElement ?? document.body
    const isHeld = focused === held.value
    if (isArrowKey(key)) {
      if (!isHeld) moveFrom(focused, key, event)
    } else if ((key === 'Enter' && focused.matches(controls)) || (key === 'Escape' && isHeld)) {
      swallow(event)
      if (!event.repeat) hold(isHeld ? undefined : focused)
    }
  }

  // Ahead of the parts that would step through their own items.
  useEventListener(window, 'keydown', onKey, { capture: true })
  useEventListener(window, 'focusin', ({ target }) => target !== held.value && hold())
  useFocusKept()
}

/** A page in a frame that focuses a field of its own would have every key from then on. */
function useFocusKept() {
  let latest: HTMLElement | undefined
  useEventListener(window, 'focusin', ({ target }) => {
    if (target instanceof HTMLElement && target.tagName !== 'IFRAME') latest = target
  })
  useEventListener(window, 'blur', () =>
    // The frame has the focus only after this.
    setTimeout(() => {
      const frame = document.activeElement
      if (!(frame instanceof HTMLIFrameElement)) return
      frame.blur()
      window.focus()
      latest?.focus({ preventScroll: true })
    }),
  )
}

function swallow(event: Event) {
  event.preventDefault()
  event.stopPropagation()
}

function moveFrom(focused: Element, key: ArrowKey, event: KeyboardEvent) {
  if (focused.closest(lists) || movesCaret(focused, key)) return
  const next = nextFrom(focused, key)
  // Where nothing follows, the page scrolls on; but no field changes.
  if (next || focused instanceof HTMLInputElement) swallow(event)
  else event.stopPropagation()
  next?.focus()
}

const isAcross = (key: ArrowKey) => key === 'ArrowLeft' || key === 'ArrowRight'

/** Through a text, up to its end. */
function movesCaret(focused: Element, key: ArrowKey): boolean {
  if (!(focused instanceof HTMLInputElement || focused instanceof HTMLTextAreaElement)) return false
  if (!isAcross(key) || focused.matches('[type=checkbox], [type=radio], [type=range]')) return false
  const { selectionStart, selectionEnd, value } = focused
  // Of dates and addresses browsers don't tell.
  if (selectionStart === null || selectionEnd === null) return true
  return key === 'ArrowLeft' ? selectionEnd > 0 : selectionStart < value.length
}

function nextFrom(focused: Element, key: ArrowKey): HTMLElement | undefined {
  const inside = elementsIn(focused)
  // Nothing has the focus yet, or a part as a whole has it.
  if (inside.length > 0) {
    const main = focused.querySelector('main')
    return (main && elementsIn(main)[0]) ?? inside[0]
  }
  // Of a row of tabs only the open one can be reached from outside.
  const tabs = isAcross(key) && focused.closest('[role=tablist]')?.querySelectorAll('[role=tab]')
  const tab = tabs && nearestOf([...tabs] as HTMLElement[], focused, key)
  if (tab) return tab

  const dialog = focused.closest('[role=dialog], [role=alertdialog]')
  const beside = isAcross(key) ? undefined : areaBeside(focused)
  const others = elementsIn(dialog ?? document.body).filter((element) => !beside?.contains(element))
  return nearestOf(others, focused, key)
}

function nearestOf(elements: HTMLElement[], focused: Element, key: ArrowKey) {
  const others = elements.filter((element) => element !== focused)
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
