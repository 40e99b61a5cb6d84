/** "in 10 min", told once: nobody reads a countdown while he types. */
export function expiryText(expiresAt: string): string {
  const minutes = Math.round((Date.parse(expiresAt) - Date.now()) / 60_000)
  return minutes > 0 ? `in ${minutes} min` : 'soon'
}
