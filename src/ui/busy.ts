/**
 * A busy button ignores presses, yet stays focused: `disabled` would throw keyboard users out of
 * the form each time they save it.
 */
export function holdPress(event: Event, busy: boolean | undefined) {
  if (!busy) return
  event.preventDefault()
  event.stopImmediatePropagation()
}
