/*
 * The browser's storage can fail, for example in private browsing or when the disk is full. The app
 * then works with what it has in memory.
 */

/** Storage that survives a reload, but not the closing of the browser tab. */
export const tabStorage = () => sessionStorage

export function readStored(key: string, storage = () => localStorage): string | null {
  try {
    return storage().getItem(key)
  } catch {
    return null
  }
}

/** Stores a value, or removes it if the value is null. Returns whether that worked. */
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

/**
 * Reads a stored list or record. Returns the fallback if the entry isn't valid JSON, or has an
 * unexpected shape.
 */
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
