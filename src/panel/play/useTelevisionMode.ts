import { useEventListener } from '@vueuse/core'
import { onScopeDispose, shallowRef } from 'vue'
import { useCloseOnBack } from '@/ui/layers'
import { type ArrowKey, isArrowKey, nearestInDirection } from './nearestInDirection'
import './television.css'

/*
 * Makes every screen usable with a television's remote control, which only has arrow keys, "OK" and
 * Back. An arrow key moves the focus to the nearest element in its direction.
 */

const FOCUSABLE =
  ':is(a[href], button, input, select, textarea, [tabindex="0"]):not(:disabled, [tabindex="-1"])'
/** Elements that handle the arrow keys by themselves. */
const USES_ARROWS = '[role=menu], [role=listbox], [role=grid], [contenteditable=true]'
/**
 * Controls that an arrow key would change by accident, for example dim a lamp or turn a camera.
 * They only react to arrow keys after "OK" was pressed, until "OK" or Back is pressed again.
 */
const NEEDS_OK = 'input[type=range], [role=slider], [role=application]'

let useCount = 0

export function useTelevisionMode() {
  useCount++
  document.documentElement.dataset.television = ''
  onScopeDispose(() => {
    if (--useCount === 0) delete document.documentElement.dataset.television
  })

  const activeControl = shallowRef<Element>()
  function activate(control?: Element) {
    activeControl.value?.removeAttribute('data-held')
    activeControl.value = control
    control?.setAttribute('data-held', '')
  }
  useCloseOnBack(activeControl, () => activate())

  function onKey(event: KeyboardEvent) {
    const { key, altKey, ctrlKey, metaKey, shiftKey } = event
    if (altKey || ctrlKey || metaKey || shiftKey) return
    const focused = document.activeElement ?? document.body
    const isActive = focused === activeControl.value
    if (isArrowKey(key)) {
      if (!isActive) moveFocus(focused, key, event)
    } else if ((key === 'Enter' && focused.matches(NEEDS_OK)) || (key === 'Escape' && isActive)) {
      stopEvent(event)
      if (!event.repeat) activate(isActive ? undefined : focused)
    }
  }

  // Listen in the capture phase, so that this listener gets an arrow key before a component that
  // would use the key to move through its own items. `UiDoubleTapGuard` listens on `window`, which
  // gets each key before `document`, so an overlay that has just opened can block the key.
  useEventListener(document, 'keydown', onKey, { capture: true })
  useEventListener(window, 'focusin', ({ target }) => target !== activeControl.value && activate())
  useFocusRecovery()
}

/** Takes the focus back from an embedded page. Otherwise that page would get all further keys. */
function useFocusRecovery() {
  let lastFocused: HTMLElement | undefined
  useEventListener(window, 'focusin', ({ target }) => {
    if (target instanceof HTMLElement && target.tagName !== 'IFRAME') lastFocused = target
  })
  useEventListener(window, 'blur', () =>
    // During the `blur` event, the iframe isn't the `activeElement` yet, so wait until the event is
    // over.
    setTimeout(() => {
      const frame = document.activeElement
      if (!(frame instanceof HTMLIFrameElement)) return
      frame.blur()
      window.focus()
      lastFocused?.focus({ preventScroll: true })
    }),
  )
}

function stopEvent(event: Event) {
  event.preventDefault()
  event.stopPropagation()
}

function moveFocus(focused: Element, key: ArrowKey, event: KeyboardEvent) {
  if (focused.closest(USES_ARROWS) || movesCaret(focused, key)) return
  const next = nextElement(focused, key)
  // If there is no next element, let the browser scroll the page. But in an input, the key would
  // change the value instead, so always cancel it there.
  if (next || focused instanceof HTMLInputElement) stopEvent(event)
  else event.stopPropagation()
  next?.focus()
}

const isHorizontal = (key: ArrowKey) => key === 'ArrowLeft' || key === 'ArrowRight'

/**
 * True if the key moves the cursor within a text field. At the start or end of the text, the cursor
 * can't move any further, so the key moves the focus instead.
 */
function movesCaret(focused: Element, key: ArrowKey): boolean {
  if (!(focused instanceof HTMLInputElement || focused instanceof HTMLTextAreaElement)) return false
  if (!isHorizontal(key) || focused.matches('[type=checkbox], [type=radio], [type=range]'))
    return false
  const { selectionStart, selectionEnd, value } = focused
  // For dates and email addresses, browsers don't report the cursor's position, so the left and
  // right keys always stay in the field.
  if (selectionStart === null || selectionEnd === null) return true
  return key === 'ArrowLeft' ? selectionEnd > 0 : selectionStart < value.length
}

function nextElement(focused: Element, key: ArrowKey): HTMLElement | undefined {
  const innerElements = focusableElementsIn(focused)
  // Either nothing has the focus yet, or an element that contains others has it. Move to the first
  // element inside `main` if there is one, otherwise to the first element at all.
  if (innerElements.length > 0) {
    const main = focused.querySelector('main')
    return (main && focusableElementsIn(main)[0]) ?? innerElements[0]
  }
  // In a row of tabs, the left and right keys go to the next tab. `focusableElementsIn` can't find
  // it, because all tabs except the open one have `tabindex="-1"`.
  const tabs =
    isHorizontal(key) && focused.closest('[role=tablist]')?.querySelectorAll('[role=tab]')
  const tab = tabs && nearestElement([...tabs] as HTMLElement[], focused, key)
  if (tab) return tab

  const dialog = focused.closest('[role=dialog], [role=alertdialog]')
  const areaToSkip = isHorizontal(key) ? undefined : areaBeside(focused)
  const otherElements = focusableElementsIn(dialog ?? document.body).filter(
    (element) => !areaToSkip?.contains(element),
  )
  return nearestElement(otherElements, focused, key)
}

function nearestElement(elements: HTMLElement[], focused: Element, key: ArrowKey) {
  const otherElements = elements.filter((element) => element !== focused)
  const boxes = otherElements.map((element) => element.getBoundingClientRect())
  return otherElements[nearestInDirection(key, focused.getBoundingClientRect(), boxes)]
}

/**
 * Returns the area that the up and down keys have to skip: the menu if the focus is in the page, or
 * the page if the focus is in the menu. Returns undefined if the two aren't side by side.
 */
function areaBeside(focused: Element): Element | undefined {
  const ownArea = focused.closest('nav, main')
  const otherArea = document.querySelector(ownArea?.matches('nav') ? 'main' : 'nav')
  if (!ownArea || !otherArea || otherArea.contains(ownArea) || ownArea.contains(otherArea))
    return undefined
  const [ownBox, otherBox] = [ownArea.getBoundingClientRect(), otherArea.getBoundingClientRect()]
  return otherBox.top < ownBox.bottom && ownBox.top < otherBox.bottom ? otherArea : undefined
}

const focusableElementsIn = (root: Element) =>
  [...root.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (element) => element.offsetWidth > 1 && !element.closest('[inert], [aria-hidden=true]'),
  )
