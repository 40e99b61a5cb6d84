/** Returns a random network key: 16 bytes, written as 32 hexadecimal digits. */
export function randomKey(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(16))
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
}

/** Returns why a key is invalid, or an empty text. An empty key is valid. */
export const hexKeyError = (key: string, digits: number): string =>
  key === '' || (key.length === digits && /^[\da-f]+$/i.test(key))
    ? ''
    : `This must be ${digits} hexadecimal digits (0–9, a–f), or empty`
