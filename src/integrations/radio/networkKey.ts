/** 16 bytes that nobody can guess, as networks take them: 32 hexadecimal digits. */
export function randomKey(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(16))
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
}

/** What keeps a key of so many digits from being one; none is as good as a whole one. */
export const hexRefusal = (key: string, digits: number): string =>
  key === '' || (key.length === digits && /^[\da-f]+$/i.test(key))
    ? ''
    : `This must be ${digits} hexadecimal digits (0–9, a–f), or empty`
