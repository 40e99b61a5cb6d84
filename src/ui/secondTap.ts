/** Within this time people who tap twice do it again. */
const AGAIN_MS = 400
/** A guard against a finger only has to catch a late click. A longer one would stop the next scroll. */
const LATE_CLICK_MS = 50

const REACH_PX = 32

let tap = { x: 0, y: 0, at: -Infinity, madeAt: -Infinity, byMouse: true }
/** What it met is gone. */
let isTaken = false
/** A slow device hands on a second tap only when its time has long passed here. */
let isLate = false
/** A mouse closes much by being pressed, before it is let go. */
let isPressed = false
let hasClosed = false

function press({ clientX: x, clientY: y, timeStamp }: PointerEvent) {
  isLate =
    isTaken && timeStamp - tap.madeAt < AGAIN_MS && Math.hypot(x - tap.x, y - tap.y) < REACH_PX
  if (isLate) return
  isPressed = true
  isTaken = hasClosed = false
}

function lift({ clientX: x, clientY: y, pointerType, timeStamp }: PointerEvent) {
  if (isLate) return
  isPressed = false
  tap = { x, y, at: performance.now(), madeAt: timeStamp, byMouse: pointerType === 'mouse' }
  // The click that goes with it still counts, as a finger's would not.
  if (hasClosed && tap.byMouse) takeSecondTap()
}

/**
 * After a finger's `pointerup` the browser still sends `mousedown`, `mouseup` and `click`. Where the
 * `mousedown` closes a list, a guard that came before the `mouseup` would take the click.
 */
function pressAfterLift() {
  isPressed = true
}

function liftAgain() {
  if (isLate) return
  isPressed = false
  if (hasClosed) takeSecondTap()
}

function dropLate(event: MouseEvent) {
  // Keys click as well.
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
// What a key closes was not closed by the tap before it.
globalThis.addEventListener?.('keydown', () => (tap.at = tap.madeAt = -Infinity), options)

/**
 * When a tap has closed what it met, or has led to another page, a second one there was meant for what
 * is gone: it must not switch what lies there now. Elsewhere presses count at once.
 */
export function takeSecondTap(): void {
  hasClosed = isPressed
  if (isPressed) return
  isTaken = true
  const left = tap.at + AGAIN_MS - performance.now()
  if (left <= 0) return
  const guard = document.createElement('div')
  guard.ariaHidden = 'true'
  guard.className = 'pointer-events-auto fixed z-56 size-16 -translate-1/2'
  Object.assign(guard.style, { left: `${tap.x}px`, top: `${tap.y}px` })
  // The focus stays where it is.
  guard.addEventListener('mousedown', (event) => event.preventDefault())
  document.body.append(guard)
  setTimeout(() => guard.remove(), tap.byMouse ? left : Math.min(left, LATE_CLICK_MS))
}
