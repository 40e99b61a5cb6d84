/** What Matter allows: eight digits, of which the highest number is left out. */
const HIGHEST = 99_999_998
const trivial = new Set([12_345_678, 87_654_321])

/** Whoever stands in front of the house may try: numbers that everybody would guess are refused. */
export const isPasscode = (code: unknown): code is number =>
  Number.isInteger(code) &&
  Number(code) >= 1 &&
  Number(code) <= HIGHEST &&
  Number(code) % 11_111_111 !== 0 &&
  !trivial.has(Number(code))

/** A passcode that no other bridge has but by chance. */
export function newPasscode(): number {
  const words = new Uint32Array(1)
  /** Beyond the last whole range, some numbers would come up more often. */
  const limit = 2 ** 32 - (2 ** 32 % (HIGHEST + 1))
  for (;;) {
    const [word] = crypto.getRandomValues(words)
    const code = word! % (HIGHEST + 1)
    if (word! < limit && isPasscode(code)) return code
  }
}
