/** Within this time people who tap twice do it again. */
const AGAIN_MS = 400

let tap = { x: 0, y: 0, at: -Infinity }
/** A mouse closes much by being pressed, before it is let go. */
let isPressed = false
let hasClosed = false
const options = { capture: true, passive: true }
const press = () => {
  isPressed = true
  hasClosed = false
}
const lift = ({ clientX: x, clientY: y, pointerType }: PointerEvent) => {
  isPressed = false
  tap = { x, y, at: performance.now() }
  // The click that goes with it still counts, as a finger's would not.
  if (hasClosed && pointerType === 'mouse') takeSecondTap()
}
globalThis.addEventListener?.('pointerdown', press, options)
globalThis.addEventListener?.('pointerup', lift, options)
// What a key closes was not closed by the tap before it.
globalThis.addEventListener?.('keydown', () => (tap.at = -Infinity), options)

/**
 * When a tap has closed what it met, or has led to another page, a second one there was meant for what
 * is gone: it must not switch what lies there now. Elsewhere presses count at once.
 */
export function takeSecondTap(): void {
  hasClosed = isPressed
  if (isPressed) return
  const left = tap.at + AGAIN_MS - performance.now()
  if (left <= 0) return
  const guard = document.createElement('div')
  guard.ariaHidden = 'true'
  guard.className = 'pointer-events-auto fixed z-56 size-16 -translate-1/2'
  Object.assign(guard.style, { left: `${tap.x}px`, top: `${tap.y}px` })
  // The focus stays where it is.
  guard.addEventListener('mousedown', (event) => event.preventDefault())
  document.body.append(guard)
  setTimeout(() => guard.remove(), left)
}
