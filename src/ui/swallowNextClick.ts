/**
 * Cancels the click that follows when the current press ends: the press was a hold or a drag. The listener is
 * on the document, since the library that sorts lists has one of its own there and must see that click first.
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
