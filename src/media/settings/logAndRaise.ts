/** The person is told where he pressed; this is for whoever looks for the reason later. */
export const logAndRaise = (what: string) => (error: unknown) => {
  console.error(`[SettingsMedia] ${what}`, error)
  throw error
}
