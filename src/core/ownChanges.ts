import { isRecord } from './hubList'
import { isUnanswered } from './transport'

type Fields = Record<string, unknown>

const isNothing = (value: unknown) =>
  value === null || value === undefined || (typeof value === 'string' && !value.trim())

/**
 * Returns a value in the one form in which it is compared: hubs send numbers as texts, store texts
 * without the blanks at their ends, and have many ways to send an empty value.
 */
function meaning(value: unknown): unknown {
  if (isNothing(value)) return null
  if (typeof value === 'number') return String(value)
  if (typeof value === 'string') return value.trim()
  if (Array.isArray(value)) return value.map(meaning)
  if (!isRecord(value)) return value
  const told = Object.entries(value).filter(([, field]) => !isNothing(field))
  return told
    .sort(([one], [other]) => (one < other ? -1 : 1))
    .map(([key, field]) => [key, meaning(field)])
}
export const saysSame = (a: unknown, b: unknown) =>
  JSON.stringify(meaning(a)) === JSON.stringify(meaning(b))

/** Whether a record says all that another one does; it may say more. */
export const saysAllOf = (record: object, other: object) =>
  Object.entries(other).every(([key, value]) => saysSame((record as Fields)[key], value))

/** Whether the hub holds what a form showed. It names what was new in a list, and may add more to it. */
function holds(held: unknown, shown: unknown): boolean {
  if (!Array.isArray(held) || !Array.isArray(shown)) return saysSame(held, shown)
  const isNamed = (entry: unknown, index: number) =>
    isRecord(entry) && isNothing(entry.id) && !isNothing(held[index]?.id)
  return (
    held.length === shown.length &&
    shown.every((entry, index) =>
      (isNamed(entry, index) ? saysAllOf : saysSame)(held[index], entry),
    )
  )
}

/** The same for all that a form shows. */
export const holdsForm = (held: object, form: object) =>
  Object.entries(form).every(([key, value]) => holds((held as Fields)[key], value))

/** A copy that shares nothing, also of what is reactive. */
export const copyOf = <T extends object>(record: T) => JSON.parse(JSON.stringify(record)) as T

/** How somebody's changes join what the hub holds now. */
export type Merge<T> = (now: T, before: T, mine: T, tried?: readonly T[]) => T

/**
 * What somebody changed of a record, laid over what the hub holds now, so that saving it whole leaves
 * alone what a colleague has saved meanwhile. Where both changed one field, it is the later one's. The
 * fields of records within it are merged alike; a list is one field. What nobody else has changed goes
 * out as the form has it, in whatever way the hub writes it now.
 *
 * `before` is the record as it was filled in, `mine` as it is now. `tried` is how it looked at each
 * save that hasn't succeeded: the hub may have stored one and lost its answer, so what it holds of them
 * is no colleague's, and what was taken back since goes out, too.
 */
export function withOwnChanges<T extends object>(
  now: T,
  before: T,
  mine: T,
  tried: readonly T[] = [],
): T {
  const [held, old, own] = [now, before, mine] as unknown as [Fields, Fields, Fields]
  const shown = [before, ...tried] as unknown as Fields[]
  const merged = { ...held }
  for (const [key, value] of Object.entries(own)) {
    const isOurs = shown.some((form) => holds(held[key], form[key]))
    if (!isOurs && [value, old[key], held[key]].every(isRecord)) {
      const within = shown.slice(1).map((form) => form[key])
      merged[key] = withOwnChanges(
        held[key] as object,
        old[key] as object,
        value as object,
        within.filter(isRecord),
      )
    } else if (isOurs || !saysSame(value, old[key])) merged[key] = value
  }
  for (const key of Object.keys(held)) {
    const wasOurs = (form: Fields) => key in form && saysSame(held[key], form[key])
    if (!(key in own) && (key in old || shown.some(wasOurs))) delete merged[key]
  }
  return merged as T
}

/**
 * The same for some of a record's fields, each sent as the record has it. Where `now` is missing, the
 * record is gone, which is the hub's to tell.
 */
export function withOwnFields<F extends object>(
  now: object | undefined,
  before: object,
  mine: F,
  tried: readonly F[] = [],
): F {
  const inForm = (record: object) =>
    Object.fromEntries(Object.entries(record).filter(([name]) => name in mine)) as F
  return now ? withOwnChanges(inForm(now), inForm(before), mine, tried) : mine
}

/**
 * What the hub holds right before a save. One that refuses to tell may still take the save: it is then
 * asked, as if nobody else had changed anything.
 */
export async function heldNow<T>(read: () => Promise<T>): Promise<T | undefined> {
  try {
    return await read()
  } catch (error) {
    if (isUnanswered(error)) throw error
    console.warn('The hub does not tell what it holds before a save:', error)
    return undefined
  }
}

/** The same for one record of a list, where it may be gone, too. */
export const heldIn = async <T extends { id: string }>(read: () => Promise<T[]>, id: string) =>
  (await heldNow(read))?.find((record) => record.id === id)

/**
 * A form filled from a hub's answer. What the answer doesn't name stays as it was `known`: a record that
 * is asked for alone may tell less of itself than in its list. Under which names it tells a field, only
 * the normalizer knows.
 */
export function asTold<T extends object, F extends object>(
  answer: object | null,
  normalize: (sent: object) => T,
  formOf: (record: T) => F,
  known: F,
): F {
  const nothing = normalize({}) as Fields
  const told = Object.keys(answer ?? {}).flatMap((name) =>
    Object.entries(normalize({ [name]: 'told' })).flatMap(([field, value]) =>
      saysSame(value, nothing[field]) ? [] : field,
    ),
  )
  const form = Object.entries(formOf(normalize(answer ?? {})))
  return { ...known, ...Object.fromEntries(form.filter(([field]) => told.includes(field))) }
}
