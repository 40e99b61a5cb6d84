/**
 * Focuses a field or another element when it appears on a page that is already open. `autofocus` works
 * there only once per page load.
 */
export const vFocus = {
  mounted(element: HTMLElement) {
    const input = element.querySelector('input')
    if (input) input.focus()
    else element.focus({ preventScroll: true })
  },
}
