import { onUpdated, ref } from 'vue'

/**
 * For a button that can be disabled or busy. While it has the focus, it gets `aria-disabled` in place of
 * `disabled`, which would drop the focus and throw keyboard users back to the top of the page.
 */
export function useHeldButton(
  isDisabled: () => boolean | undefined,
  isBusy: () => boolean | undefined = () => false,
) {
  const hasFocus = ref(false)
  /** When the window loses the focus, its active element stays the same. */
  const followFocus = ({ target }: FocusEvent) => {
    hasFocus.value = document.activeElement === target
  }

  let wasHeld = false
  onUpdated(() => {
    wasHeld ||= Boolean(isDisabled() || isBusy())
  })
  /** A key that is held down clicks again and again: "Pause" would pause, go on and pause again. */
  function dropRepeated(event: KeyboardEvent) {
    if (!event.repeat) wasHeld = false
    else if (wasHeld && event.key === 'Enter') event.preventDefault()
  }

  return {
    attributes: () => ({
      disabled: (isDisabled() && !hasFocus.value) || undefined,
      'aria-disabled': isBusy() || (isDisabled() && hasFocus.value) || undefined,
      onFocus: followFocus,
      onBlur: followFocus,
      onKeydown: dropRepeated,
    }),
    /** For its clicks, in the capture phase: keeps them from the button's other listeners. */
    holdPress(event: Event) {
      if (!isDisabled() && !isBusy()) return
      event.preventDefault()
      event.stopImmediatePropagation()
    },
  }
}
