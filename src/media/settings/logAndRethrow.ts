/**
 * Logs an error for developers, and throws it again, so that the component that sent the request
 * can show it to the user.
 */
export const logAndRethrow = (what: string) => (error: unknown) => {
  console.error(`[SettingsMedia] ${what}`, error)
  throw error
}
