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
  const onRelease = () => {
    window.removeEventListener('pointerup', onRelease, true)
    window.removeEventListener('pointercancel', onRelease, true)
    window.setTimeout(() => document.removeEventListener('click', swallow, true), 50)
  }
  document.addEventListener('click', swallow, true)
  window.addEventListener('pointerup', onRelease, true)
  window.addEventListener('pointercancel', onRelease, true)
}
