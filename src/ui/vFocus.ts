/** Takes the focus as it appears, so that a keyboard's digits arrive without a tap. */
export const vFocus = {
  mounted: (element: HTMLElement) => element.focus({ preventScroll: true }),
}
