/** Focuses an element when it appears, so that digits can be typed on a keyboard at once. */
export const vFocus = {
  mounted: (element: HTMLElement) => element.focus({ preventScroll: true }),
}
