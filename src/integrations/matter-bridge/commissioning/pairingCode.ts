/**
 * Splits a code of eleven digits into groups of 4, 4 and 3. Any other code is returned unchanged.
 */
export function formatPairingCode(code: string): string {
  const digits = code.replace(/\D/g, '')
  return digits.length === 11 ? digits.replace(/^(.{4})(.{4})/, '$1-$2-') : code
}
