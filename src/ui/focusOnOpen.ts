import { noteOpener } from './keepFocus'

const textFields =
  'textarea:not(:disabled, [readonly]), input:not(:disabled, [readonly], [type="hidden"], [type="checkbox"], [type="radio"], [type="range"], [type="file"])'

/**
 * Where the focus goes when a dialog opens: to what asks for it by `autofocus`, else to the first
 * text field. Under a finger that field waits for a tap, since the keyboard on the screen would
 * cover half of what has just opened. Without either the panel itself takes the focus.
 */
export function focusOnOpen(event: Event) {
  event.preventDefault()
  const panel = event.target as HTMLElement
  noteOpener(panel)
  const wanted = panel.querySelector<HTMLElement>('[autofocus]:not(:disabled)')
  const field = hasKeyboard() ? panel.querySelector<HTMLElement>(textFields) : null
  ;(wanted ?? field ?? panel).focus({ preventScroll: true })
}

function hasKeyboard() {
  return window.matchMedia?.('(pointer: fine)').matches ?? true
}
