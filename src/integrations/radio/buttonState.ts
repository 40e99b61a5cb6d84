/**
 * Returns the state of an action's button. Only one action can run at a time, so the buttons of the
 * others are disabled.
 */
export const buttonState = (action: string, runningAction?: string) => ({
  loading: runningAction === action,
  disabled: Boolean(runningAction) && runningAction !== action,
})
