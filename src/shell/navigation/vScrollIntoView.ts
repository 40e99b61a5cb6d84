import type { DirectiveBinding } from 'vue'

/** Scrolls a menu to one of its entries when the entry's page opens. */
export function vScrollIntoView(
  entry: HTMLElement,
  { value: isCurrent, oldValue: wasCurrent }: DirectiveBinding<boolean | undefined>,
) {
  // Wait for the next frame: reading the sizes now would force the browser to calculate the layout
  // twice.
  if (isCurrent && !wasCurrent)
    requestAnimationFrame(() => entry.scrollIntoView({ block: 'nearest' }))
}
