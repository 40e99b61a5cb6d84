/** Two taps within this time are a double tap. */
const DOUBLE_TAP_MS = 400
/**
 * After a finger's tap, `ignoreSecondTap` covers the tapped place with a guard element for this
 * long, to catch a late click. If the guard stayed longer, it would block the next scroll.
 */
const LATE_CLICK_MS = 50

const REACH_PX = 32

let tap = { x: 0, y: 0, at: -Infinity, eventTime: -Infinity, byMouse: true }
/** True if the last tap has closed something. A second tap in the same place is then ignored. */
let hasTapClosedSomething = false
/**
 * True during a second tap that has to be ignored. The guard element alone isn't enough, because a
 * slow device may deliver the second tap long after the guard is gone. So `onPointerDown` compares
 * the timestamps of the two taps.
 */
let isSecondTap = false
/**
 * True while the mouse button or finger is down. Many overlays close on `mousedown`. The guard
 * element then has to wait for the release, because it would interrupt the click.
 */
let isPressed = false
let needsGuard = false

function onPointerDown({ clientX: x, clientY: y, timeStamp }: PointerEvent) {
  isSecondTap =
    hasTapClosedSomething &&
    timeStamp - tap.eventTime < DOUBLE_TAP_MS &&
    Math.hypot(x - tap.x, y - tap.y) < REACH_PX
  if (isSecondTap) return
  isPressed = true
  hasTapClosedSomething = needsGuard = false
}

function onPointerUp({ clientX: x, clientY: y, pointerType, timeStamp }: PointerEvent) {
  if (isSecondTap) return
  isPressed = false
  tap = { x, y, at: performance.now(), eventTime: timeStamp, byMouse: pointerType === 'mouse' }
  // With a mouse the guard can be created now, because the click still reaches the element below
  // the guard. After a finger's tap the guard would catch the click, so `onMouseUp` creates it
  // later.
  if (needsGuard && tap.byMouse) ignoreSecondTap()
}

/**
 * After a finger's `pointerup`, the browser still sends `mousedown`, `mouseup` and `click`. If that
 * `mousedown` closes a list, the guard element has to wait for the `mouseup`. Otherwise it would
 * catch the click.
 */
function onMouseDown() {
  isPressed = true
}

function onMouseUp() {
  if (isSecondTap) return
  isPressed = false
  if (needsGuard) ignoreSecondTap()
}

function blockSecondTap(event: MouseEvent) {
  // A click by keyboard has a `detail` of 0 and isn't a second tap.
  if (!isSecondTap || (event.type === 'click' && event.detail === 0)) return
  event.preventDefault()
  event.stopImmediatePropagation()
}

const options = { capture: true, passive: true }
globalThis.addEventListener?.('pointerdown', onPointerDown, options)
globalThis.addEventListener?.('pointerup', onPointerUp, options)
for (const type of ['pointerdown', 'mousedown', 'click'] as const)
  globalThis.addEventListener?.(type, blockSecondTap, { capture: true })
globalThis.addEventListener?.('mousedown', onMouseDown, options)
globalThis.addEventListener?.('mouseup', onMouseUp, options)
// If a key closes something, the next tap isn't a second tap.
globalThis.addEventListener?.('keydown', () => (tap.at = tap.eventTime = -Infinity), options)

/**
 * Ignores a second tap in the same place for 400 ms. Call it after a tap has closed something or
 * opened another page. Otherwise a double tap would also press whatever has appeared under the
 * finger. Clicks elsewhere work at once.
 */
export function ignoreSecondTap(): void {
  needsGuard = isPressed
  if (isPressed) return
  hasTapClosedSomething = true
  const left = tap.at + DOUBLE_TAP_MS - performance.now()
  if (left <= 0) return
  const guard = document.createElement('div')
  guard.ariaHidden = 'true'
  guard.className = 'pointer-events-auto fixed z-56 size-16 -translate-1/2'
  Object.assign(guard.style, { left: `${tap.x}px`, top: `${tap.y}px` })
  // A click on the guard mustn't take the focus away, for example from a text field.
  guard.addEventListener('mousedown', (event) => event.preventDefault())
  document.body.append(guard)
  setTimeout(() => guard.remove(), tap.byMouse ? left : Math.min(left, LATE_CLICK_MS))
}
