let isMouseDown = false
// Remembers whether the mouse button is down. `:active` can't tell, because Firefox fires `change`
// before it sets `:active`. Pointer events can't either: on a touch screen, the field loses the
// focus only after `pointerup`, and the click comes later still. `keydown` also sets `isMouseDown`
// to false, because a `mouseup` can get lost.
for (const type of ['mousedown', 'mouseup', 'keydown'])
  globalThis.addEventListener?.(type, () => (isMouseDown = type === 'mousedown'), {
    capture: true,
    passive: true,
  })

/**
 * Runs a function at once, or after the click if the mouse button is down. Use it for changes that
 * move the page's content: if a button moves away while it is being clicked, it gets no click.
 */
export function afterCurrentClick(run: () => void) {
  if (!isMouseDown) run()
  else window.addEventListener('mouseup', () => setTimeout(run), { once: true })
}
