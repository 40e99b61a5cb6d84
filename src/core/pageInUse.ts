import { isPageEditing } from '@/shell/pageEditMode'
import { isSending, onChangeResult } from './transport'

/*
 * Finds out whether a reload of the page would disturb the user. Elements with `data-editing`
 * contain changes that aren't saved yet. Elements with `data-stays` run until the user ends them,
 * such as a floating camera.
 */

export function trackEditing() {
  for (const event of ['input', 'pointerdown', 'click'])
    window.addEventListener(event, noteEditing, { capture: true, passive: true })
  window.addEventListener('submit', markSubmitted, { capture: true })
  onChangeResult(handleChangeResult)
}

/** Controls that are changed by a click or touch, without an `input` event. */
const CONTROLS =
  'canvas, [role=switch], [role=checkbox], [role=radio], [role=combobox], [role=slider]'

function noteEditing({ type, target }: Event) {
  const element = target as Element
  const control = type === 'input' ? element : element.closest?.(CONTROLS)
  if (!control || control.matches('[type=search]')) return
  // Outside a form or dialog, switches and sliders take effect at once. Only a text field can
  // contain unsaved changes there.
  const isText = type === 'input' && control.matches(':read-write')
  const editedElement = control.closest('form, [role=dialog]') ?? (isText ? control : null)
  editedElement?.setAttribute('data-editing', '')
}

/**
 * Marks a submitted form, so that it no longer counts as unsaved once the hub has accepted the
 * change. This matters for forms that stay on the page.
 */
function markSubmitted({ target }: Event) {
  const form = target as Element
  if (form.matches('[data-editing]')) form.setAttribute('data-editing', 'sent')
}
function handleChangeResult(isAccepted: boolean) {
  for (const form of document.querySelectorAll('[data-editing=sent]')) {
    if (isAccepted) form.removeAttribute('data-editing')
    else form.setAttribute('data-editing', '')
  }
}

/**
 * True while sound is playing, or an element with `data-stays` is on the page. A reload would stop
 * both, and the user would have to start them again.
 */
export const hasOngoingActivity = () =>
  document.querySelector('[data-stays]') !== null ||
  [...document.querySelectorAll<HTMLMediaElement>('audio, video')].some(
    (player) => !player.paused && !player.muted,
  )

/**
 * True if a reload would lose something: a change on its way to the hub, an open dialog, or typed
 * text.
 */
export const wouldLoseInput = () =>
  isSending() ||
  isPageEditing() ||
  document.querySelector(
    '[role=dialog], [role=alertdialog], [data-editing]:not(:placeholder-shown)',
  ) !== null

/**
 * Like `wouldLoseInput`, but for a sleeping panel: open dialogs don't count, because people leave
 * them open and walk away.
 */
export const hasTypedInput = () =>
  isSending() ||
  document.querySelector('[data-editing]:not([role=dialog], :placeholder-shown)') !== null

/**
 * True if a reload during a navigation would lose something: a change on its way to the hub, an
 * open question, or a dialog with changes. Text on the old page doesn't count, because the user is
 * leaving that page anyway.
 */
export const hasOpenEdit = () =>
  isSending() || document.querySelector('[role=dialog][data-editing], [role=alertdialog]') !== null
