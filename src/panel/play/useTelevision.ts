import { useEventListener } from '@vueuse/core'
import { onScopeDispose, shallowRef } from 'vue'
import { useLayer } from '@/ui/layers'
import { type ArrowKey, isArrowKey, nearestIn } from './arrows'
import './television.css'

/*
 * Makes every screen usable with a television's remote control, which only has arrow keys and "OK".
 * An arrow key moves the focus to the nearest element in its direction.
 */

const reachable =
  ':is(a[href], button, input, select, textarea, [tabindex="0"]):not(:disabled, [tabindex="-1"])'
/** Elements that handle the arrow keys by themselves. */
const lists = '[role=menu], [role=listbox], [role=grid], [contenteditable=true]'
/**
 * Controls that an arrow key would change by accident, for example dim a lamp or turn a camera.
 * They only react to arrow keys after "OK" was pressed, until "OK" or Back is pressed again.
 */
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

  // Capture the event, so that it gets here before components that would move through their own
  // items.
  useEventListener(window, 'keydown', onKey, { capture: true })
  useEventListener(window, 'focusin', ({ target }) => target !== held.value && hold())
  useFocusKept()
}

/** Takes the focus back from an embedded page. Otherwise that page would get all further keys. */
function useFocusKept() {
  let latest: HTMLElement | undefined
  useEventListener(window, 'focusin', ({ target }) => {
    if (target instanceof HTMLElement && target.tagName !== 'IFRAME') latest = target
  })
  useEventListener(window, 'blur', () =>
    // The iframe has the focus only after this event.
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
  // If there is no next element, the page can scroll. But an input must not change its value.
  if (next || focused instanceof HTMLInputElement) swallow(event)
  else event.stopPropagation()
  next?.focus()
}

const isAcross = (key: ArrowKey) => key === 'ArrowLeft' || key === 'ArrowRight'

/**
 * True if the key still moves the cursor within a text. At the end of the text, it moves the focus.
 */
function movesCaret(focused: Element, key: ArrowKey): boolean {
  if (!(focused instanceof HTMLInputElement || focused instanceof HTMLTextAreaElement)) return false
  if (!isAcross(key) || focused.matches('[type=checkbox], [type=radio], [type=range]')) return false
  const { selectionStart, selectionEnd, value } = focused
  // For dates and email addresses, browsers don't report the cursor's position.
  if (selectionStart === null || selectionEnd === null) return true
  return key === 'ArrowLeft' ? selectionEnd > 0 : selectionStart < value.length
}

function nextFrom(focused: Element, key: ArrowKey): HTMLElement | undefined {
  const inside = elementsIn(focused)
  // Either nothing has the focus yet, or an element that contains others has it. Move to the first
  // element inside.
  if (inside.length > 0) {
    const main = focused.querySelector('main')
    return (main && elementsIn(main)[0]) ?? inside[0]
  }
  // Within a row of tabs, go to the next tab. `elementsIn` only finds the open tab, because the
  // others have `tabindex="-1"`.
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

/**
 * Returns the menu beside the page, or the page beside the menu. Only the left and right keys move
 * between the two.
 */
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
