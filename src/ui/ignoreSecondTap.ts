/** Two taps within this time are a double tap. */
const DOUBLE_TAP_MS = 400
/**
 * `ignoreSecondTap` covers the tapped place with a guard element. After a finger's tap, this
 * element only has to catch a late click. If it stayed longer, it would block the next scroll.
 */
const LATE_CLICK_MS = 50

const REACH_PX = 32

let tap = { x: 0, y: 0, at: -Infinity, madeAt: -Infinity, byMouse: true }
/** True if the last tap has closed something. A second tap in the same place is then ignored. */
let isTaken = false
/**
 * True during such a second tap. The time comes from the event's timestamp, because a slow device
 * may deliver the tap long after the guard element is gone.
 */
let isLate = false
/**
 * True while the mouse button or finger is down. Many overlays close on `mousedown`, and the guard
 * element then has to wait for the release.
 */
let isPressed = false
let hasClosed = false

function press({ clientX: x, clientY: y, timeStamp }: PointerEvent) {
  isLate =
    isTaken && timeStamp - tap.madeAt < DOUBLE_TAP_MS && Math.hypot(x - tap.x, y - tap.y) < REACH_PX
  if (isLate) return
  isPressed = true
  isTaken = hasClosed = false
}

function lift({ clientX: x, clientY: y, pointerType, timeStamp }: PointerEvent) {
  if (isLate) return
  isPressed = false
  tap = { x, y, at: performance.now(), madeAt: timeStamp, byMouse: pointerType === 'mouse' }
  // With a mouse the guard can be created now, because the click still reaches the element below
  // the guard. After a finger's tap the guard would catch the click, so `liftAgain` creates it
  // later.
  if (hasClosed && tap.byMouse) ignoreSecondTap()
}

/**
 * After a finger's `pointerup`, the browser still sends `mousedown`, `mouseup` and `click`. If that
 * `mousedown` closes a list, the guard element has to wait for the `mouseup`. Otherwise it would
 * catch the click.
 */
function pressAfterLift() {
  isPressed = true
}

function liftAgain() {
  if (isLate) return
  isPressed = false
  if (hasClosed) ignoreSecondTap()
}

function dropLate(event: MouseEvent) {
  // A click by keyboard has a `detail` of 0 and isn't a second tap.
  if (!isLate || (event.type === 'click' && event.detail === 0)) return
  event.preventDefault()
  event.stopImmediatePropagation()
}

const options = { capture: true, passive: true }
globalThis.addEventListener?.('pointerdown', press, options)
globalThis.addEventListener?.('pointerup', lift, options)
for (const type of ['pointerdown', 'mousedown', 'click'] as const)
  globalThis.addEventListener?.(type, dropLate, { capture: true })
globalThis.addEventListener?.('mousedown', pressAfterLift, options)
globalThis.addEventListener?.('mouseup', liftAgain, options)
// If a key closes something, the next tap isn't a second tap.
globalThis.addEventListener?.('keydown', () => (tap.at = tap.madeAt = -Infinity), options)

/**
 * Ignores a second tap in the same place for 400 ms. Call it after a tap has closed something or
 * opened another page: otherwise a double tap would press what is there now. Clicks elsewhere work
 * at once.
 */
export function ignoreSecondTap(): void {
  hasClosed = isPressed
  if (isPressed) return
  isTaken = true
  const left = tap.at + DOUBLE_TAP_MS - performance.now()
  if (left <= 0) return
  const guard = document.createElement('div')
  guard.ariaHidden = 'true'
  guard.className = 'pointer-events-auto fixed z-56 size-16 -translate-1/2'
  Object.assign(guard.style, { left: `${tap.x}px`, top: `${tap.y}px` })
  // Keeps the focus where it is.
  guard.addEventListener('mousedown', (event) => event.preventDefault())
  document.body.append(guard)
  setTimeout(() => guard.remove(), tap.byMouse ? left : Math.min(left, LATE_CLICK_MS))
}
