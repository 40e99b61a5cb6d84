import { isRecord } from './parseRecords'
import { isHubUnavailable } from './transport'

type Fields = Record<string, unknown>

const isNothing = (value: unknown) =>
  value === null || value === undefined || (typeof value === 'string' && !value.trim())

/**
 * Converts a value so that it can be compared. Hubs may send numbers as texts, trim texts when they
 * store them, and leave out empty fields or send them as null or ''.
 */
function normalized(value: unknown): unknown {
  if (isNothing(value)) return null
  if (typeof value === 'number') return String(value)
  if (typeof value === 'string') return value.trim()
  if (Array.isArray(value)) return value.map(normalized)
  if (!isRecord(value)) return value
  const told = Object.entries(value).filter(([, field]) => !isNothing(field))
  return told
    .sort(([one], [other]) => (one < other ? -1 : 1))
    .map(([key, field]) => [key, normalized(field)])
}
export const isSameValue = (a: unknown, b: unknown) =>
  JSON.stringify(normalized(a)) === JSON.stringify(normalized(b))

/** True if `record` has all fields of `other`, with the same values. It may have more fields. */
export const matchesFields = (record: object, other: object) =>
  Object.entries(other).every(([key, value]) => isSameValue((record as Fields)[key], value))

/**
 * True if the hub's value is the one that the form showed. In a list, the hub may have added an id
 * and other fields to new entries.
 */
function isStoredValue(held: unknown, shown: unknown): boolean {
  if (!Array.isArray(held) || !Array.isArray(shown)) return isSameValue(held, shown)
  const isNamed = (entry: unknown, index: number) =>
    isRecord(entry) && isNothing(entry.id) && !isNothing(held[index]?.id)
  return (
    held.length === shown.length &&
    shown.every((entry, index) =>
      (isNamed(entry, index) ? matchesFields : isSameValue)(held[index], entry),
    )
  )
}

/** True if the hub's record has the values of all fields of a form. */
export const matchesForm = (held: object, form: object) =>
  Object.entries(form).every(([key, value]) => isStoredValue((held as Fields)[key], value))

/** Returns a deep copy. It also works for reactive objects. */
export const copyOf = <T extends object>(record: T) => JSON.parse(JSON.stringify(record)) as T

/** The type of `mergeOwnChanges`, and of functions that can be passed in its place. */
export type Merge<T> = (now: T, before: T, mine: T, tried?: readonly T[]) => T

/**
 * Merges the user's changes into the hub's current record. The result can be saved as a whole
 * without undoing what another user has saved meanwhile. If both changed the same field, this
 * user's value wins. Nested records are merged field by field, but a list counts as one field.
 *
 * `now` is the hub's current record, `before` the record with which the form was filled, and
 * `mine` the form's present content. `tried` holds the form's content at each failed save: the
 * hub may have stored it although the response got lost. Such values are not mistaken for another
 * user's changes.
 */
export function mergeOwnChanges<T extends object>(
  now: T,
  before: T,
  mine: T,
  tried: readonly T[] = [],
): T {
  const [held, old, own] = [now, before, mine] as unknown as [Fields, Fields, Fields]
  const shown = [before, ...tried] as unknown as Fields[]
  const merged = { ...held }
  for (const [key, value] of Object.entries(own)) {
    const isOurs = shown.some((form) => isStoredValue(held[key], form[key]))
    if (!isOurs && [value, old[key], held[key]].every(isRecord)) {
      const within = shown.slice(1).map((form) => form[key])
      merged[key] = mergeOwnChanges(
        held[key] as object,
        old[key] as object,
        value as object,
        within.filter(isRecord),
      )
    } else if (isOurs || !isSameValue(value, old[key])) merged[key] = value
  }
  for (const key of Object.keys(held)) {
    const wasOurs = (form: Fields) => key in form && isSameValue(held[key], form[key])
    if (!(key in own) && (key in old || shown.some(wasOurs))) delete merged[key]
  }
  return merged as T
}

/**
 * Does the same as `mergeOwnChanges` for the fields that are in `mine`. If the record was
 * deleted, `now` is undefined. Then `mine` is returned as it is, and the hub rejects the
 * save.
 */
export function mergeOwnFields<F extends object>(
  now: object | undefined,
  before: object,
  mine: F,
  tried: readonly F[] = [],
): F {
  const inForm = (record: object) =>
    Object.fromEntries(Object.entries(record).filter(([name]) => name in mine)) as F
  return now ? mergeOwnChanges(inForm(now), inForm(before), mine, tried) : mine
}

/**
 * Loads the hub's current record right before a save. If the hub refuses to return it, the result
 * is undefined: the save is still worth a try, as if no other user had changed anything. If the hub
 * doesn't respond, it throws.
 */
export async function readBeforeSave<T>(read: () => Promise<T>): Promise<T | undefined> {
  try {
    return await read()
  } catch (error) {
    if (isHubUnavailable(error)) throw error
    console.warn('The hub does not tell what it holds before a save:', error)
    return undefined
  }
}

/**
 * Does the same as `readBeforeSave` for one record of a list. Returns undefined if the record was
 * deleted.
 */
export const readFromList = async <T extends { id: string }>(
  read: () => Promise<T[]>,
  id: string,
) => (await readBeforeSave(read))?.find((record) => record.id === id)

/**
 * Fills a form from a hub's response that may lack some fields, because hubs return fewer of them
 * for a single record than in a list. Missing fields keep their values from `known`.
 *
 * Only `normalize` knows under which names the hub sends the fields. So each field of the response
 * is passed through it alone, to find out which field of the form it fills.
 */
export function formFromResponse<T extends object, F extends object>(
  answer: object | null,
  normalize: (sent: object) => T,
  formOf: (record: T) => F,
  known: F,
): F {
  const nothing = normalize({}) as Fields
  const told = Object.keys(answer ?? {}).flatMap((name) =>
    Object.entries(normalize({ [name]: 'told' })).flatMap(([field, value]) =>
      isSameValue(value, nothing[field]) ? [] : field,
    ),
  )
  const form = Object.entries(formOf(normalize(answer ?? {})))
  return { ...known, ...Object.fromEntries(form.filter(([field]) => told.includes(field))) }
}
