/**
 * Focuses the element, or the text field in it, when it appears. In dialogs, `autofocus` does the
 * same. Elsewhere browsers obey `autofocus` only once per page load.
 */
export const vFocus = {
  mounted(element: HTMLElement) {
    const field = element.querySelector('input')
    if (field) field.focus()
    else element.focus({ preventScroll: true })
  },
}
