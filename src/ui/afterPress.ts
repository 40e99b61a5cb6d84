let isDown = false
// Firefox fires `change` before it sets `:active`. After `pointerup` on a touch screen the field still has
// the focus, so pointer events come too early. A `mouseup` can get lost: a key ends the press as well.
for (const type of ['mousedown', 'mouseup', 'keydown'])
  globalThis.addEventListener?.(type, () => (isDown = type === 'mousedown'), {
    capture: true,
    passive: true,
  })

/** Runs at once, or after the click if the mouse is down: a button that moves meanwhile gets no click. */
export function afterPress(run: () => void) {
  if (!isDown) run()
  else window.addEventListener('mouseup', () => setTimeout(run), { once: true })
}
