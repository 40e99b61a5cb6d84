import { saysSame, withOwnChanges } from '@/core/ownChanges'

interface Identified {
  id: string
}

/**
 * What somebody changed of a list, item by item, laid over the list that the hub holds now. What a
 * colleague removed comes back only if it was changed here, and his order stays unless it was, too.
 */
export function withOwnItems<T extends Identified>(
  now: readonly T[],
  before: readonly T[],
  mine: readonly T[],
): T[] {
  const [held, old, own] = [now, before, mine].map(
    (list) => new Map(list.map((item) => [item.id, item])),
  ) as [Map<string, T>, Map<string, T>, Map<string, T>]
  const idsIn = (list: readonly T[], other: Map<string, T>) =>
    list.flatMap(({ id }) => (other.has(id) ? id : []))
  const isArranged = !saysSame(idsIn(mine, old), idsIn(before, own))
  const ids = new Set([...(isArranged ? own : held).keys(), ...own.keys(), ...held.keys()])

  return [...ids].flatMap((id) => {
    const [theirs, begun, changed] = [held.get(id), old.get(id), own.get(id)]
    if (theirs && changed) return withOwnChanges<T>(theirs, begun ?? ({} as T), changed)
    if (changed) return begun && saysSame(begun, changed) ? [] : changed
    return begun ? [] : theirs!
  })
}
