import { isSameValue, mergeOwnChanges } from './mergeOwnChanges'

interface Item {
  id: string
}
type List<T> = readonly T[]

/**
 * Merges the user's changes of a list into the hub's current list: items that this user has added,
 * removed or moved. Everything else stays as other users have left it. An item that another user
 * has deleted comes back only if this user has changed it. `merge` merges the changes of a single
 * item. See `mergeOwnChanges` for the other arguments.
 */
export function mergeOwnItems<T extends Item>(
  now: List<T>,
  before: List<T>,
  mine: List<T>,
  tried: List<List<T>> = [],
  merge: typeof mergeOwnChanges<T> = mergeOwnChanges,
): T[] {
  const byId = (list: List<T>) => new Map(list.map((item) => [item.id, item]))
  const [held, own] = [byId(now), byId(mine)]
  const shown = [before, ...tried].map(byId)

  return mergeOrder(now, before, mine, tried).flatMap((id) => {
    const [theirs, changed] = [held.get(id), own.get(id)]
    const [begun, ...tries] = shown.flatMap((list) => list.get(id) ?? [])
    if (theirs && changed) return merge(theirs, begun ?? ({} as T), changed, tries)
    if (theirs) return begun ? [] : theirs
    const isRemoved = shown.every((list) => list.has(id)) && isSameValue(begun, changed)
    return isRemoved ? [] : changed!
  })
}

/**
 * Does the same as `mergeOwnItems` for entries without ids. `nameOf` returns a text that identifies
 * an entry. Entries with the same text are told apart by their order.
 */
export function mergeOwnEntries<T extends object>(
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
  const merged = mergeOwnItems(named(now), named(before), named(mine), tried.map(named))
  return merged.map(({ entry }) => entry)
}

/**
 * Returns a function like `mergeOwnChanges` that merges the list in the field `key` entry by entry.
 * Pass it to `useRecordForm` as `merge`.
 */
export const mergeByEntry =
  <K extends string, T extends object>(key: K, nameOf: (entry: T) => string) =>
  <F extends Record<K, List<T>>>(now: F, before: F, mine: F, tried: List<F> = []): F => ({
    ...mergeOwnChanges(now, before, mine, tried),
    [key]: mergeOwnEntries(
      now[key],
      before[key],
      mine[key],
      tried.map((form) => form[key]),
      nameOf,
    ),
  })

/**
 * Returns the ids of both lists in one order: that of the user's list if the user has moved items,
 * otherwise that of the hub's list. An id that is only in the other list is inserted before the id
 * that follows it there.
 */
function mergeOrder<T extends Item>(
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
    isSameValue(idsIn(one, other), idsIn(other, one))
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
 * Replaces ids that the hub has changed by the ones that are known here. Some hubs give all items
 * new ids whenever they store a list, and if the response got lost, the client has never seen them.
 * An item with an unknown id gets the id of a known item with the same content. `seen` has
 * the lists with known items, the newest first, and `says` compares two items.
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
