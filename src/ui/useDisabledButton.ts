import { onUpdated, ref } from 'vue'

/**
 * For a button that can be disabled or busy. While it has the focus, it gets `aria-disabled`
 * instead of `disabled`. Otherwise it would lose the focus, and keyboard users would have to start
 * again at the top of the page.
 */
export function useDisabledButton(
  isDisabled: () => boolean | undefined,
  isBusy: () => boolean | undefined = () => false,
) {
  const hasFocus = ref(false)
  /**
   * The button also gets a `blur` when the whole window loses the focus. But it is still the active
   * element then, so `hasFocus` stays true.
   */
  const updateHasFocus = ({ target }: FocusEvent) => {
    hasFocus.value = document.activeElement === target
  }

  let wasDisabled = false
  onUpdated(() => {
    wasDisabled ||= Boolean(isDisabled() || isBusy())
  })
  /**
   * Ignores the repeated clicks of a held Enter key after the button was disabled or busy.
   * Otherwise one long press on "Pause" would pause, resume and pause again.
   */
  function ignoreRepeatedEnter(event: KeyboardEvent) {
    if (!event.repeat) wasDisabled = false
    else if (wasDisabled && event.key === 'Enter') event.preventDefault()
  }

  return {
    attributes: () => ({
      disabled: (isDisabled() && !hasFocus.value) || undefined,
      'aria-disabled': isBusy() || (isDisabled() && hasFocus.value) || undefined,
      onFocus: updateHasFocus,
      onBlur: updateHasFocus,
      onKeydown: ignoreRepeatedEnter,
    }),
    /**
     * A click listener for the capture phase. While the button is disabled or busy, it keeps clicks
     * from the button's other listeners.
     */
    blockClick(event: Event) {
      if (!isDisabled() && !isBusy()) return
      event.preventDefault()
      event.stopImmediatePropagation()
    },
  }
}
