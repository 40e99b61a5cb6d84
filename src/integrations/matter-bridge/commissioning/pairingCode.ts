/** Eleven digits stand in groups of 4, 4 and 3; anything else stays as the hub sent it. */
export function formatPairingCode(code: string): string {
  const digits = code.replace(/\D/g, '')
  return digits.length === 11 ? digits.replace(/^(.{4})(.{4})/, '$1-$2-') : code
}
