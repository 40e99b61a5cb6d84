import { isPageEditing } from '@/shell/pageEditMode'
import { isSending, onOutcome } from './transport'

/*
 * Whether somebody still needs the page as it is. Where he has changed something is marked
 * `data-editing`, as is what a page lets him arrange; what goes on until he ends it bears `data-stays`.
 */

export function followEditing() {
  for (const event of ['input', 'pointerdown', 'click'])
    window.addEventListener(event, noteEditing, { capture: true, passive: true })
  window.addEventListener('submit', noteSent, { capture: true })
  onOutcome(noteOutcome)
}

/** Their change shows in the form or dialog around them, and nowhere else before it is saved. */
const CONTROLS =
  'canvas, [role=switch], [role=checkbox], [role=radio], [role=combobox], [role=slider]'

function noteEditing({ type, target }: Event) {
  const element = target as Element
  const control = type === 'input' ? element : element.closest?.(CONTROLS)
  if (!control || control.matches('[type=search]')) return
  // By itself only a text waits for something: a slider on a page acts at once.
  const isText = type === 'input' && control.matches(':read-write')
  const place = control.closest('form, [role=dialog]') ?? (isText ? control : null)
  place?.setAttribute('data-editing', '')
}

/** A form that stays on its page holds nothing new once the hub has taken it. */
function noteSent({ target }: Event) {
  const form = target as Element
  if (form.matches('[data-editing]')) form.setAttribute('data-editing', 'sent')
}
function noteOutcome(isTaken: boolean) {
  for (const form of document.querySelectorAll('[data-editing=sent]')) {
    if (isTaken) form.removeAttribute('data-editing')
    else form.setAttribute('data-editing', '')
  }
}

/** A call or a song would break off, and nobody would open a camera's window or an alert again. */
export const isGoingOn = () =>
  document.querySelector('[data-stays]') !== null ||
  [...document.querySelectorAll<HTMLMediaElement>('audio, video')].some(
    (player) => !player.paused && !player.muted,
  )

/** What would be lost if the page were loaded anew. */
export const isWriting = () =>
  isSending() ||
  isPageEditing() ||
  document.querySelector(
    '[role=dialog], [role=alertdialog], [data-editing]:not(:placeholder-shown)',
  ) !== null

/** The part of it that a sleeping panel keeps: people leave its dialogs open and walk away. */
export const isTyped = () =>
  isSending() ||
  document.querySelector('[data-editing]:not([role=dialog], :placeholder-shown)') !== null

/** The part of it that stays when somebody moves on to another page. */
export const outlivesPage = () =>
  isSending() || document.querySelector('[role=dialog][data-editing], [role=alertdialog]') !== null
