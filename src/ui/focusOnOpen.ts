import { rememberOpener } from './keepFocus'

const textFields =
  'textarea:not(:disabled, [readonly]), input:not(:disabled, [readonly], [type="hidden"], [type="checkbox"], [type="radio"], [type="range"], [type="file"])'

/**
 * Sets the focus when a dialog opens: to the element with `autofocus`, otherwise to the first text
 * field, otherwise to the panel itself. On touch screens text fields are skipped, because the
 * keyboard would cover half of the dialog.
 */
export function focusOnOpen(event: Event) {
  event.preventDefault()
  const panel = event.target as HTMLElement
  rememberOpener(panel)
  const autofocusElement = panel.querySelector<HTMLElement>('[autofocus]:not(:disabled)')
  const field = hasKeyboard() ? panel.querySelector<HTMLElement>(textFields) : null
  ;(autofocusElement ?? field ?? panel).focus({ preventScroll: true })
}

function hasKeyboard() {
  return window.matchMedia?.('(pointer: fine)').matches ?? true
}
