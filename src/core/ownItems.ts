import { saysSame, withOwnChanges } from './ownChanges'

interface Item {
  id: string
}
type List<T> = readonly T[]

/**
 * What `withOwnChanges` does for a record, for a list of them. Whether an item is there, and in which
 * order they stand, count like fields: what was added, removed or moved here goes out; of the rest,
 * what a colleague did stays. One that he removed comes back only if it was changed here. `merge` lays
 * one's own changes of a single item over it.
 */
export function withOwnItems<T extends Item>(
  now: List<T>,
  before: List<T>,
  mine: List<T>,
  tried: List<List<T>> = [],
  merge: typeof withOwnChanges<T> = withOwnChanges,
): T[] {
  const byId = (list: List<T>) => new Map(list.map((item) => [item.id, item]))
  const [held, own] = [byId(now), byId(mine)]
  const shown = [before, ...tried].map(byId)

  return arranged(now, before, mine, tried).flatMap((id) => {
    const [theirs, changed] = [held.get(id), own.get(id)]
    const [begun, ...tries] = shown.flatMap((list) => list.get(id) ?? [])
    if (theirs && changed) return merge(theirs, begun ?? ({} as T), changed, tries)
    if (theirs) return begun ? [] : theirs
    const isRemoved = shown.every((list) => list.has(id)) && saysSame(begun, changed)
    return isRemoved ? [] : changed!
  })
}

/**
 * The same for entries without ids. What `nameOf` reads in them tells them apart; of the same ones, the
 * second is another.
 */
export function withOwnEntries<T extends object>(
  now: List<T>,
  before: List<T>,
  mine: List<T>,
  tried: List<List<T>>,
  nameOf: (entry: T) => string,
): T[] {
  const named = (list: List<T>) => {
    const ids = new Set<string>()
    return list.map((entry) => {
      let id = nameOf(entry)
      while (ids.has(id)) id += ' again'
      ids.add(id)
      return { id, entry }
    })
  }
  const merged = withOwnItems(named(now), named(before), named(mine), tried.map(named))
  return merged.map(({ entry }) => entry)
}

/** What `withOwnChanges` does, for a record with such a list in the field `key`. */
export const byEntry =
  <K extends string, T extends object>(key: K, nameOf: (entry: T) => string) =>
  <F extends Record<K, List<T>>>(now: F, before: F, mine: F, tried: List<F> = []): F => ({
    ...withOwnChanges(now, before, mine, tried),
    [key]: withOwnEntries(
      now[key],
      before[key],
      mine[key],
      tried.map((form) => form[key]),
      nameOf,
    ),
  })

/**
 * The ids of both lists, in one's own order or theirs. What only the other list has comes before what
 * follows it there.
 */
function arranged<T extends Item>(
  now: List<T>,
  before: List<T>,
  mine: List<T>,
  tried: List<List<T>>,
): string[] {
  const idsIn = (list: List<T>, other: List<T>) => {
    const ids = new Set(other.map(({ id }) => id))
    return list.flatMap(({ id }) => (ids.has(id) ? id : []))
  }
  const isSameOrder = (one: List<T>, other: List<T>) =>
    saysSame(idsIn(one, other), idsIn(other, one))
  const isTheirs =
    isSameOrder(now, mine) ||
    (isSameOrder(before, mine) && ![before, ...tried].some((list) => isSameOrder(now, list)))

  const [base, further] = isTheirs ? [now, mine] : [mine, now]
  const ids = base.map(({ id }) => id)
  let next = ids.length
  for (const { id } of further.toReversed()) {
    const place = ids.indexOf(id)
    if (place < 0) ids.splice(next, 0, id)
    else next = place
  }
  return ids
}

/**
 * A list as the hub tells it, under the ids by which its items are known here: a hub may name all of
 * them anew whenever it stores them, and one whose answer got lost named the new ones unheard. An item
 * with an unknown id is the one that said the same (`says`) in a list that was `seen`, the latest first;
 * each is found once.
 */
export function withKnownIds<T extends Item>(
  now: List<T>,
  seen: List<List<T>>,
  says: (held: T, known: T) => boolean,
): T[] {
  const known = seen.flat()
  const found = new Set(now.map(({ id }) => id))
  return now.map((item) => {
    if (known.some(({ id }) => id === item.id)) return item
    const same = known.find((other) => !found.has(other.id) && says(item, other))
    if (!same) return item
    found.add(same.id)
    return { ...item, id: same.id }
  })
}
