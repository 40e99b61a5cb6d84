/** How the button of an action stands where the hub does one thing at a time. */
export const buttonState = (action: string, running?: string) => ({
  loading: running === action,
  disabled: Boolean(running) && running !== action,
})
