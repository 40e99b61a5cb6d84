/** The highest passcode that Matter allows. 99999999 isn't allowed. */
const MAX_PASSCODE = 99_999_998
const guessablePasscodes = new Set([12_345_678, 87_654_321])

/**
 * Returns whether Matter allows this passcode. Numbers like 11111111 and 12345678 aren't allowed,
 * because anybody near the house could guess them.
 */
export const isPasscode = (code: unknown): code is number =>
  Number.isInteger(code) &&
  Number(code) >= 1 &&
  Number(code) <= MAX_PASSCODE &&
  Number(code) % 11_111_111 !== 0 &&
  !guessablePasscodes.has(Number(code))

/** Returns a random passcode, because each bridge should have its own. */
export function newPasscode(): number {
  const words = new Uint32Array(1)
  /**
   * Random numbers from this limit on are skipped. Otherwise, some passcodes would be more likely
   * than others.
   */
  const limit = 2 ** 32 - (2 ** 32 % (MAX_PASSCODE + 1))
  for (;;) {
    const [word] = crypto.getRandomValues(words)
    const code = word! % (MAX_PASSCODE + 1)
    if (word! < limit && isPasscode(code)) return code
  }
}
