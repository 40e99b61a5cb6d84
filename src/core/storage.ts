/*
 * Storage can refuse (private browsing, a full disk, a locked-down kiosk). The program then goes on
 * with what it holds in memory.
 */

/** What outlasts a reload, but not its tab. */
export const ofThisTab = () => sessionStorage

export function readStored(key: string, storage = () => localStorage): string | null {
  try {
    return storage().getItem(key)
  } catch {
    return null
  }
}

/** Null removes the entry. Answers whether the storage took it. */
export function writeStored(
  key: string,
  value: string | null,
  storage = () => localStorage,
): boolean {
  try {
    if (value === null) storage().removeItem(key)
    else storage().setItem(key, value)
    return true
  } catch {
    return false
  }
}

/** A stored list or record; anything that isn't JSON, or not of the expected shape, is the fallback. */
export function readStoredJson<T>(
  key: string,
  isValid: (value: unknown) => value is T,
  fallback: T,
  storage = () => localStorage,
): T {
  try {
    const value: unknown = JSON.parse(readStored(key, storage) ?? 'null')
    return isValid(value) ? value : fallback
  } catch {
    return fallback
  }
}

export function storedKeys(prefix: string): string[] {
  try {
    return Object.keys(localStorage).filter((key) => key.startsWith(prefix))
  } catch {
    return []
  }
}
