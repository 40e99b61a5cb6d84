/**
 * Cancels the click at the end of a press that was a hold or a drag. Call it while the finger or
 * mouse button is still down. The listener is on the document, not on the window. Otherwise the
 * library that sorts lists, which also listens on the document, wouldn't get the click.
 */
export function swallowNextClick() {
  const swallow = (event: Event) => {
    event.preventDefault()
    event.stopPropagation()
  }
  const onRelease = () => {
    window.removeEventListener('pointerup', onRelease, true)
    window.removeEventListener('pointercancel', onRelease, true)
    window.setTimeout(() => document.removeEventListener('click', swallow, true), 50)
  }
  document.addEventListener('click', swallow, true)
  window.addEventListener('pointerup', onRelease, true)
  window.addEventListener('pointercancel', onRelease, true)
}
