/**
 * Returns the state of an action's button. Only one action can run at a time, so the buttons of all
 * other actions are disabled meanwhile.
 */
export const buttonState = (action: string, runningAction?: string) => ({
  loading: runningAction === action,
  disabled: Boolean(runningAction) && runningAction !== action,
})
