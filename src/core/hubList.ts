/*
 * Hubs differ in age and their records in care: one that is broken must not empty a screen. Every
 * list that a hub answers is read here.
 */

type Key<T> = string & keyof T

/**
 * The records of an answered list. What is no record, or has no `id` by which it could be told from
 * others, is left out. A field that is missing, or of another kind than its default, gets the
 * default; a number that came as text, and a text that came as number, are taken for what they say.
 */
export function hubList<T extends object>(
  answer: unknown,
  id: Key<T> | null,
  defaults: Partial<T> = {},
): T[] {
  return (recordsIn(answer) as T[])
    .filter((record) => !id || isId(record[id]))
    .map((record) => withDefaults(record, defaults))
}

/** The records of an answered list as the hub sent them. */
export function recordsIn(answer: unknown): Record<string, unknown>[] {
  if (!Array.isArray(answer)) throw new TypeError('Unexpected response from the hub')
  return answer.filter(isRecord)
}

/** The records in a part of an answer, which may lack some, or all of them. */
export const recordsOf = <T extends object>(list: unknown): T[] =>
  Array.isArray(list) ? (list.filter(isRecord) as T[]) : []

/** What `hubList` does for a single record, such as an event brings. */
export function withDefaults<T extends object>(record: T, defaults: Partial<T>): T {
  const read = { ...record }
  for (const name of Object.keys(defaults) as Key<T>[]) {
    read[name] = fitting(record[name], defaults[name]) as T[Key<T>]
  }
  return read
}

export const isRecord = (item: unknown): item is Record<string, unknown> =>
  typeof item === 'object' && item !== null && !Array.isArray(item)

const isId = (value: unknown) => (typeof value === 'string' && value !== '') || isNumber(value)

export const isNumber = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value)

function fitting(value: unknown, fallback: unknown): unknown {
  if (Array.isArray(fallback)) return Array.isArray(value) ? value : [...fallback]
  if (isRecord(fallback)) return isRecord(value) ? value : { ...fallback }
  if (typeof fallback === 'string' && isNumber(value)) return String(value)
  if (typeof fallback === 'number') {
    const number = typeof value === 'string' && value.trim() ? Number(value) : value
    return isNumber(number) ? number : fallback
  }
  if (fallback === null || fallback === undefined) return value ?? fallback
  return typeof value === typeof fallback ? value : fallback
}
