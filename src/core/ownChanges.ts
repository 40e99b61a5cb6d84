import { isRecord } from './hubList'

type Fields = Record<string, unknown>

const isSame = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b)

/**
 * What somebody changed of a record, laid over what the hub holds now, so that saving it whole leaves
 * alone what a colleague has saved meanwhile. Where both changed one field, it is the later one's. The
 * fields of records within it are merged alike; a list is one field.
 *
 * `before` is the record as it was filled in, `mine` as it is now.
 */
export function withOwnChanges<T extends object>(now: T, before: T, mine: T): T {
  const [held, old] = [now, before] as unknown as [Fields, Fields]
  const merged = { ...held }
  for (const [key, value] of Object.entries(mine)) {
    if (isSame(value, old[key])) continue
    const isDeeper = [value, old[key], held[key]].every(isRecord)
    merged[key] = isDeeper
      ? withOwnChanges(held[key] as object, old[key] as object, value as object)
      : value
  }
  for (const key of Object.keys(old)) if (!(key in mine)) delete merged[key]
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
): F {
  const inForm = (record: object) =>
    Object.fromEntries(Object.entries(record).filter(([name]) => name in mine)) as F
  return now ? withOwnChanges(inForm(now), inForm(before), mine) : mine
}
