/**
 * Logs an error for developers, and throws it again, so that the component that sent the request
 * can show it to the user.
 */
export const logAndRethrow = (message: string) => (error: unknown) => {
  console.error(`[SettingsMedia] ${message}`, error)
  throw error
}
