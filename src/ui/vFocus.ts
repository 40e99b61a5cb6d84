/**
 * Focuses the element, or the text field in it, when it appears. For use outside dialogs, where
 * `autofocus` works only once per page load.
 */
export const vFocus = {
  mounted(element: HTMLElement) {
    const field = element.querySelector('input')
    if (field) field.focus()
    else element.focus({ preventScroll: true })
  },
}
