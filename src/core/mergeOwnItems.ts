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
  current: List<T>,
  original: List<T>,
  edited: List<T>,
  attempts: List<List<T>> = [],
  merge: typeof mergeOwnChanges<T> = mergeOwnChanges,
): T[] {
  const byId = (list: List<T>) => new Map(list.map((item) => [item.id, item]))
  const [currentById, editedById] = [byId(current), byId(edited)]
  const versionsById = [original, ...attempts].map(byId)

  return mergeOrder(current, original, edited, attempts).flatMap((id) => {
    const [currentItem, editedItem] = [currentById.get(id), editedById.get(id)]
    const [originalItem, ...attemptedItems] = versionsById.flatMap((list) => list.get(id) ?? [])
    if (currentItem && editedItem)
      return merge(currentItem, originalItem ?? ({} as T), editedItem, attemptedItems)
    if (currentItem) return originalItem ? [] : currentItem
    const isRemoved =
      versionsById.every((list) => list.has(id)) && isSameValue(originalItem, editedItem)
    return isRemoved ? [] : editedItem!
  })
}

/**
 * Does the same as `mergeOwnItems` for entries without ids. `nameOf` returns a text that identifies
 * an entry. With `canBeRenamed`, an entry whose text has changed is recognised by its place in the
 * list, unless the list has become shorter: then the entries after a deleted one have moved up.
 */
export function mergeOwnEntries<T extends object>(
  current: List<T>,
  original: List<T>,
  edited: List<T>,
  attempts: List<List<T>>,
  nameOf: (entry: T) => string,
  canBeRenamed = false,
): T[] {
  const originalIds = idsOf(original, nameOf)
  const withIds = (list: List<T>) => {
    const ids = idsOf(list, nameOf)
    const usesPlaces = canBeRenamed && list.length >= original.length
    return list.map((entry, index) => {
      const [id, originalId] = [ids[index]!, originalIds[index]]
      const isRenamed =
        originalId !== undefined && !ids.includes(originalId) && !originalIds.includes(id)
      return { id: usesPlaces && isRenamed ? originalId : id, entry }
    })
  }
  const merged = mergeOwnItems(
    withIds(current),
    withIds(original),
    withIds(edited),
    attempts.map(withIds),
  )
  return merged.map(({ entry }) => entry)
}

/** Returns an id for each entry. Entries with the same text are told apart by their order. */
function idsOf<T>(list: List<T>, nameOf: (entry: T) => string): string[] {
  const ids: string[] = []
  for (const entry of list) {
    let id = nameOf(entry)
    while (ids.includes(id)) id += ' again'
    ids.push(id)
  }
  return ids
}

/**
 * Returns a function like `mergeOwnChanges` that merges the list in the field `key` entry by entry.
 * Pass it to `useRecordForm` as `merge`. `nameOf` returns what identifies an entry, such as its
 * time. Users may change it.
 */
export const mergeByEntry =
  <K extends string, T extends object>(key: K, nameOf: (entry: T) => string) =>
  <F extends Record<K, List<T>>>(
    current: F,
    original: F,
    edited: F,
    attempts: List<F> = [],
  ): F => ({
    ...mergeOwnChanges(current, original, edited, attempts),
    [key]: mergeOwnEntries(
      current[key],
      original[key],
      edited[key],
      attempts.map((form) => form[key]),
      nameOf,
      true,
    ),
  })

/**
 * Returns the ids of the hub's list and the user's list in a common order: the user's if the user
 * has moved items, otherwise the hub's. An id that is missing in the list with this order is
 * inserted before the id that follows it in the other list.
 */
function mergeOrder<T extends Item>(
  current: List<T>,
  original: List<T>,
  edited: List<T>,
  attempts: List<List<T>>,
): string[] {
  const idsIn = (list: List<T>, other: List<T>) => {
    const ids = new Set(other.map(({ id }) => id))
    return list.flatMap(({ id }) => (ids.has(id) ? id : []))
  }
  const isSameOrder = (one: List<T>, other: List<T>) =>
    isSameValue(idsIn(one, other), idsIn(other, one))
  const usesHubOrder =
    isSameOrder(current, edited) ||
    (isSameOrder(original, edited) &&
      ![original, ...attempts].some((list) => isSameOrder(current, list)))

  const [orderedList, otherList] = usesHubOrder ? [current, edited] : [edited, current]
  const ids = orderedList.map(({ id }) => id)
  let next = ids.length
  for (const { id } of otherList.toReversed()) {
    const index = ids.indexOf(id)
    if (index < 0) ids.splice(next, 0, id)
    else next = index
  }
  return ids
}

/**
 * Gives the items of the hub's list the ids that the client knows. Some hubs give all items new ids
 * whenever they store a list, and the client doesn't get the new ids if the response is lost. So an
 * item with an unknown id gets the id of a known item with the same content. `knownLists` has the
 * lists with known items, the newest first, and `hasSameContent` compares two items.
 */
export function withKnownIds<T extends Item>(
  current: List<T>,
  knownLists: List<List<T>>,
  hasSameContent: (item: T, knownItem: T) => boolean,
): T[] {
  const knownItems = knownLists.flat()
  const usedIds = new Set(current.map(({ id }) => id))
  return current.map((item) => {
    if (knownItems.some(({ id }) => id === item.id)) return item
    const match = knownItems.find((other) => !usedIds.has(other.id) && hasSameContent(item, other))
    if (!match) return item
    usedIds.add(match.id)
    return { ...item, id: match.id }
  })
}
