/**
 * Cancels the click at the end of a press that was a hold or a drag. Call it while the finger or
 * mouse button is still down. The listener is on the document, because the library that sorts lists
 * also listens there and has to get the click first.
 */
export function swallowNextClick() {
  const swallow = (event: Event) => {
    event.preventDefault()
    event.stopPropagation()
  }
  const lifted = () => {
    window.removeEventListener('pointerup', lifted, true)
    window.removeEventListener('pointercancel', lifted, true)
    window.setTimeout(() => document.removeEventListener('click', swallow, true), 50)
  }
  document.addEventListener('click', swallow, true)
  window.addEventListener('pointerup', lifted, true)
  window.addEventListener('pointercancel', lifted, true)
}
