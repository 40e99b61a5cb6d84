/**
 * Many users press twice where once is enough. By the second press, something else may lie there:
 * the page has changed, a dialog has grown, a list has become shorter. So a second press in the same
 * place is ignored if it would reach another control than the first one, or the same button with a
 * new meaning, such as "Pause" instead of "Play".
 */
const SECOND_PRESS_MS = 500
const REACH_PX = 32
/**
 * If the pointer moves farther while it is down, the press was a drag or a swipe. Up to 15 px,
 * browsers still create a click, because fingers tremble.
 */
const DRAG_PX = 16

const controlSelector =
  'a, button, input, select, textarea, label, summary, [contenteditable], [tabindex], [role="option"]'
const buttonSelector = 'a, button, [role="button"]'

interface Press {
  x: number
  y: number
  /** The time of its release, by the event's timestamp: a slow device delivers events late. */
  releasedAt: number
  control: Element | null
  meaning: string
  byMouse: boolean
}

/** The last press that wasn't ignored. */
let press: Press | undefined
/** The press before it, if that was in the same place and short enough ago. */
let pressBefore: Press | undefined
let isIgnored = false

/** Returns the control around an element, or the page or overlay if there is no control. */
const controlAt = (element: Element | null) =>
  element && (element.closest(controlSelector) ?? element.closest('body > *'))

/** Returns what a button shows. For other controls, such as a slider, this may change at any time. */
function meaningOf(control: Element | null) {
  if (!control?.matches(buttonSelector)) return ''
  const icons = [...control.querySelectorAll<HTMLElement>('[data-icon]')]
  return [control.ariaLabel, control.textContent, ...icons.map((icon) => icon.dataset.icon)].join()
}

/** True if another control now lies where the earlier press was. */
const hasChanged = ({ x, y, control }: Press) =>
  controlAt(document.elementFromPoint(x, y)) !== control

function isSecondPress(earlier: Press | undefined, target: Element) {
  if (!earlier) return false
  const control = controlAt(target)
  if (control !== earlier.control) return hasChanged(earlier)
  return meaningOf(control) !== earlier.meaning
}

/**
 * True if a press hits the guard of a dialog that has just opened. False if the guard of a lock or a
 * call lies beneath, because there the next press could unlock a door or reject a call.
 */
function isOnDialogGuard({ target, clientX, clientY }: PointerEvent) {
  if (!(target as Element).matches('[data-dialog-guard]')) return false
  const elements = document.elementsFromPoint(clientX, clientY)
  return !elements.some((element) => element.matches('.animate-guard:not([data-dialog-guard])'))
}

function onPointerDown(event: PointerEvent) {
  if (!event.isPrimary) return
  const { clientX: x, clientY: y, timeStamp } = event
  const target = event.target as Element
  const isSamePlace = press && Math.hypot(x - press.x, y - press.y) < REACH_PX
  const isSoon = press && timeStamp - press.releasedAt < SECOND_PRESS_MS
  const earlier = isSamePlace && isSoon ? press : undefined
  // Dialogs ignore presses right after they have opened. Such a press must not count as a first one.
  // Otherwise the next press there would be ignored as well, and a PIN would lack a second digit.
  // But in the place of the press before, the user only presses again because the dialog was slow.
  const isTooEarly = !isSamePlace && isOnDialogGuard(event)
  isIgnored = isTooEarly || isSecondPress(earlier, target)
  if (isIgnored) {
    // Otherwise the third press of a slow triple tap would count as a first one.
    if (earlier) earlier.releasedAt = timeStamp
    return
  }
  pressBefore = earlier
  const control = controlAt(target)
  const byMouse = event.pointerType === 'mouse'
  press = { x, y, releasedAt: timeStamp, control, meaning: meaningOf(control), byMouse }
}

function onPointerUp({ clientX: x, clientY: y, timeStamp, isPrimary }: PointerEvent) {
  if (!isPrimary || !press || isIgnored) return
  press.releasedAt = timeStamp
  if (Math.hypot(x - press.x, y - press.y) > DRAG_PX) forgetPress()
}

function forgetPress() {
  press = pressBefore = undefined
}

/**
 * Checks a press again at its click, because the page may have changed since `pointerdown`. On a
 * touch screen, this matters for first presses too: the browser determines the target of the click
 * only after the finger is lifted.
 */
function onClick({ target, detail }: MouseEvent) {
  // A click by keyboard has a `detail` of 0.
  if (isIgnored || detail === 0 || !press) return
  const hasMissed =
    !press.byMouse && controlAt(target as Element) !== press.control && hasChanged(press)
  isIgnored = hasMissed || isSecondPress(pressBefore, target as Element)
}

function block(event: MouseEvent) {
  if (!isIgnored || (event.type === 'click' && event.detail === 0)) return
  event.preventDefault()
  event.stopImmediatePropagation()
}

/** Clicks and presses that the app itself creates aren't the user's. */
const byUser =
  <Kind extends Event>(listener: (event: Kind) => void) =>
  (event: Kind) =>
    event.isTrusted && listener(event)

if (typeof window !== 'undefined') {
  const passive = { capture: true, passive: true }
  window.addEventListener('pointerdown', byUser(onPointerDown), passive)
  window.addEventListener('pointerup', byUser(onPointerUp), passive)
  window.addEventListener('click', byUser(onClick), passive)
  for (const type of ['pointerdown', 'pointerup', 'mousedown', 'mouseup', 'click'] as const)
    window.addEventListener(type, byUser(block), { capture: true })
  // After a key, a drag or a swipe, the next press is a first one again. So is the one after a
  // right-click or long press: it may choose from the menu that has opened under the pointer.
  for (const type of ['keydown', 'pointercancel', 'contextmenu'])
    window.addEventListener(type, forgetPress, passive)
}
