/**
 * Returns when a PIN expires, such as "in 10 min". The text isn't updated, because nobody watches a
 * countdown while typing.
 */
export function expiryText(expiresAt: string): string {
  const minutes = Math.round((Date.parse(expiresAt) - Date.now()) / 60_000)
  return minutes > 0 ? `in ${minutes} min` : 'soon'
}
