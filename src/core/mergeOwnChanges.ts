import { isRecord } from './parseRecords'
import { isHubUnavailable } from './transport'

type Fields = Record<string, unknown>

const isEmpty = (value: unknown) =>
  value === null || value === undefined || (typeof value === 'string' && !value.trim())

/**
 * Converts a value so that it can be compared. Hubs may send numbers as texts, trim texts when they
 * store them, and leave out empty fields or send them as null or ''.
 */
function toComparable(value: unknown): unknown {
  if (isEmpty(value)) return null
  if (typeof value === 'number') return String(value)
  if (typeof value === 'string') return value.trim()
  if (Array.isArray(value)) return value.map(toComparable)
  if (!isRecord(value)) return value
  const filledFields = Object.entries(value).filter(([, field]) => !isEmpty(field))
  return filledFields
    .sort(([one], [other]) => (one < other ? -1 : 1))
    .map(([key, field]) => [key, toComparable(field)])
}
export const isSameValue = (a: unknown, b: unknown) =>
  JSON.stringify(toComparable(a)) === JSON.stringify(toComparable(b))

/** True if `record` has all fields of `other`, with the same values. It may have more fields. */
export const matchesFields = (record: object, other: object) =>
  Object.entries(other).every(([key, value]) => isSameValue((record as Fields)[key], value))

/**
 * True if the hub's value is the same as the form's. In a list, new entries may have an id and
 * further fields that only the hub has added.
 */
function isStoredValue(storedValue: unknown, formValue: unknown): boolean {
  if (!Array.isArray(storedValue) || !Array.isArray(formValue))
    return isSameValue(storedValue, formValue)
  const hasNewId = (entry: unknown, index: number) =>
    isRecord(entry) && isEmpty(entry.id) && !isEmpty(storedValue[index]?.id)
  return (
    storedValue.length === formValue.length &&
    formValue.every((entry, index) =>
      (hasNewId(entry, index) ? matchesFields : isSameValue)(storedValue[index], entry),
    )
  )
}

/** True if all fields of the form have the same values in the hub's record. */
export const matchesForm = (stored: object, form: object) =>
  Object.entries(form).every(([key, value]) => isStoredValue((stored as Fields)[key], value))

/** Returns a deep copy. `structuredClone` would throw for Vue's reactive objects. */
export const copyOf = <T extends object>(record: T) => JSON.parse(JSON.stringify(record)) as T

/** The type of `mergeOwnChanges`, and of functions that can be passed in its place. */
export type Merge<T> = (current: T, original: T, edited: T, attempts?: readonly T[]) => T

/**
 * Merges the user's changes into the hub's current record. The result can be saved as a whole
 * without undoing what another user has saved meanwhile. If both changed the same field, this
 * user's value wins. Nested records are merged field by field, but a list counts as one field.
 *
 * `current` is the hub's current record, `original` the record with which the form was filled, and
 * `edited` the form's present content. `attempts` holds the form's content at each failed save: the
 * hub may have stored it although the response got lost. Such values are not mistaken for another
 * user's changes.
 */
export function mergeOwnChanges<T extends object>(
  current: T,
  original: T,
  edited: T,
  attempts: readonly T[] = [],
): T {
  const [currentFields, originalFields, editedFields] = [current, original, edited] as unknown as [
    Fields,
    Fields,
    Fields,
  ]
  const ownVersions = [original, ...attempts] as unknown as Fields[]
  const merged = { ...currentFields }
  for (const [key, value] of Object.entries(editedFields)) {
    const isOwnValue = ownVersions.some((form) => isStoredValue(currentFields[key], form[key]))
    if (!isOwnValue && [value, originalFields[key], currentFields[key]].every(isRecord)) {
      const nestedAttempts = ownVersions.slice(1).map((form) => form[key])
      merged[key] = mergeOwnChanges(
        currentFields[key] as object,
        originalFields[key] as object,
        value as object,
        nestedAttempts.filter(isRecord),
      )
    } else if (isOwnValue || !isSameValue(value, originalFields[key])) merged[key] = value
  }
  for (const key of Object.keys(currentFields)) {
    const hadOwnValue = (form: Fields) => key in form && isSameValue(currentFields[key], form[key])
    if (!(key in editedFields) && (key in originalFields || ownVersions.some(hadOwnValue)))
      delete merged[key]
  }
  return merged as T
}

/**
 * Like `mergeOwnChanges`, but the result has only the fields that are in `edited`. If the record
 * was deleted, `current` is undefined. Then `edited` is returned unchanged, and the hub rejects the
 * save.
 */
export function mergeOwnFields<F extends object>(
  current: object | undefined,
  original: object,
  edited: F,
  attempts: readonly F[] = [],
): F {
  const formFieldsOf = (record: object) =>
    Object.fromEntries(Object.entries(record).filter(([name]) => name in edited)) as F
  return current
    ? mergeOwnChanges(formFieldsOf(current), formFieldsOf(original), edited, attempts)
    : edited
}

/**
 * Loads the hub's current record right before a save. Returns undefined if the hub refuses to
 * return the record. The caller can then still try to save, as if no other user had changed
 * anything. Throws if the hub doesn't respond.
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
 * Fills a form from a hub's response that may lack some fields, because hubs return fewer fields
 * for a single record than in a list. Missing fields keep their values from `knownForm`.
 *
 * Only `normalize` knows under which names the hub sends the fields. So each field of the response
 * is passed to `normalize` separately, to find out which field of the form it fills.
 */
export function formFromResponse<T extends object, F extends object>(
  answer: object | null,
  normalize: (sent: object) => T,
  formOf: (record: T) => F,
  knownForm: F,
): F {
  const emptyRecord = normalize({}) as Fields
  const sentFields = Object.keys(answer ?? {}).flatMap((name) =>
    Object.entries(normalize({ [name]: 'told' })).flatMap(([field, value]) =>
      isSameValue(value, emptyRecord[field]) ? [] : field,
    ),
  )
  const form = Object.entries(formOf(normalize(answer ?? {})))
  return {
    ...knownForm,
    ...Object.fromEntries(form.filter(([field]) => sentFields.includes(field))),
  }
}
