let isMouseDown = false
// Sets `isMouseDown` during a click. After a tap, phones send `mousedown` and `mouseup` as well.
// `:active` can't be used instead, because Firefox fires `change` before it sets `:active`. Pointer
// events can't either, because after a tap the field loses the focus only when `pointerup` is over.
// `keydown` resets `isMouseDown`, because a `mouseup` can get lost.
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
