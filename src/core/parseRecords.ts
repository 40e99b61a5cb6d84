/*
 * Hubs of different versions may send incomplete or broken records. All lists from the hub are
 * parsed here, so that one broken record doesn't empty a screen.
 */

type Key<T> = string & keyof T

/**
 * Parses a response into a list of records. `id` is the name of the field that identifies a record.
 * Entries without a valid id are left out, unless `id` is null. Fields that are missing or have the
 * wrong type get their default. Numbers that came as text, and texts that came as numbers, are
 * converted. Throws if the response isn't a list.
 */
export function parseRecords<T extends object>(
  answer: unknown,
  id: Key<T> | null,
  defaults: Partial<T> = {},
): T[] {
  return (requireRecords(answer) as T[])
    .filter((record) => !id || isId(record[id]))
    .map((record) => fillDefaults(record, defaults))
}

/** Returns the records of a response as the hub sent them. Throws if the response isn't a list. */
export function requireRecords(answer: unknown): Record<string, unknown>[] {
  if (!Array.isArray(answer)) throw new TypeError('Unexpected response from the hub')
  return answer.filter(isRecord)
}

/**
 * Returns the records of a list that is only a part of the response. If the list is missing,
 * returns an empty one.
 */
export const recordsOrEmpty = <T extends object>(list: unknown): T[] =>
  Array.isArray(list) ? (list.filter(isRecord) as T[]) : []

/**
 * Fills in the defaults of a single record, such as one from an event, in the same way as
 * `parseRecords`.
 */
export function fillDefaults<T extends object>(record: T, defaults: Partial<T>): T {
  const filledRecord = { ...record }
  for (const name of Object.keys(defaults) as Key<T>[]) {
    filledRecord[name] = convertOrDefault(record[name], defaults[name]) as T[Key<T>]
  }
  return filledRecord
}

/**
 * Returns a form's fields without those that were empty in the hub's record and still are. The hub
 * may have left them out of its response, and would delete what it has stored in them.
 */
export const omitStillEmpty = <T extends object>(fields: T, stored: object) =>
  Object.fromEntries(
    Object.entries(fields).filter(([name, value]) => value || stored[name as keyof object]),
  ) as Partial<T>

export const isRecord = (item: unknown): item is Record<string, unknown> =>
  typeof item === 'object' && item !== null && !Array.isArray(item)

const isId = (value: unknown) => (typeof value === 'string' && value !== '') || isNumber(value)

export const isNumber = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value)

function convertOrDefault(value: unknown, fallback: unknown): unknown {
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
