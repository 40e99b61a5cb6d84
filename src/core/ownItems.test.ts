/*
 * Checks the merge of whole lists by id, the merge of entries that are identified by a text, and
 * the search for known ids. Each case writes its lists as short texts, which `list` parses and
 * `textOf` prints again. The hub's list comes first, then the list as it was filled in, then the
 * one to be saved.
 */
import { describe, expect, it, test } from 'vitest'
import { byEntry, withKnownIds, withOwnItems } from './ownItems'

/** Creates a list from a text: `a b=2` is an item `a`, and an item `b` whose content is 2. */
const list = (text: string) =>
  text.split(' ').flatMap((item) => {
    const [id, says = ''] = item.split('=')
    return id ? { id, says } : []
  })
/**
 * Prints an empty content without `=`, so a result looks just like the text that `list` would
 * read.
 */
const textOf = (items: ReturnType<typeof list>) =>
  items.map(({ id, says }) => (says ? `${id}=${says}` : id)).join(' ')

describe('a list that is saved whole holds', () => {
  // With two lost saves, `b=2` and `a b=3 x`, the hub holds `b=2 x`. `a` is restored, because the
  // first of them had removed it. The hub's `b=2` comes from that same save, so it is no
  // colleague's change and gives way to the plain `b`. `x` was in the second save but is gone
  // here, so it is removed.
  it.each([
    // [what, now, before, mine, tried, saved]
    ['what a colleague added, where it stands', 'x a y b z', 'a b', 'a b=2', [], 'x a y b=2 z'],
    ['what was added here, where it stands', 'a b', 'a b', 'x a y b z', [], 'x a y b z'],
    ['both, the later one’s at the end', 'a x', 'a', 'a y', [], 'a x y'],
    ['nothing that either removed', 'a c', 'a b c', 'b c', [], 'c'],
    ['what a colleague removed, if it was changed here', 'a c', 'a b c', 'a b=2 c', [], 'a b=2 c'],
    ['a colleague’s order and changes', 'c=2 b a', 'a b c', 'a b c', [], 'c=2 b a'],
    ['one’s own order, if it was changed', 'c b a', 'a b c', 'b a c', [], 'b a c'],

    ['what was added once, after a lost save', 'a x', 'a', 'a x', ['a x'], 'a x'],
    ['it no more, if it was removed since', 'a x', 'a', 'a', ['a x'], 'a'],
    ['it as it is now', 'a x=2', 'a', 'a x=3', ['a x=2'], 'a x=3'],
    ['it where it is now', 'a b x', 'a b', 'x a b', ['a b x'], 'x a b'],
    ['what a lost save had removed', 'a', 'a b', 'a b', ['a'], 'a b'],
    ['what a lost save had changed, as it was', 'a=2', 'a', 'a', ['a=2'], 'a'],
    ['the order from before a lost save', 'b a', 'a b', 'a b', ['b a'], 'a b'],
    ['what each of two lost saves had', 'b=2 x', 'a b', 'a b', ['b=2', 'a b=3 x'], 'a b'],
    ['a colleague’s work after a lost save', 'c=3 y b', 'a b c', 'a b c=2', ['a b c=2'], 'c=2 y b'],
  ])('%s', (_, now, before, mine, tried, saved) =>
    expect(textOf(withOwnItems(list(now), list(before), list(mine), tried.map(list)))).toBe(saved),
  )
})

test('an item that the hub names anew is known by what it says, once', () => {
  // The order matters: the latest list is searched first, and `b` says something different in
  // each.
  const seen = [list('a=1 new=1 b=3'), list('a=1 b=2')]
  const known = (now: string) =>
    textOf(withKnownIds(list(now), seen, (one, other) => one.says === other.says))
  // `u` can't become `a`, which the hub's list already has, so it becomes `new`. That leaves no
  // match for `v`.
  expect(known('a=1 u=1 v=1')).toBe('a=1 new=1 v=1')
  expect(known('u=1 v=1 w=2 x=4')).toBe('a=1 new=1 b=2 x=4')
  expect(known('b=9 w=3')).toBe('b=9 w=3')
})

// Equal times are numbered by their order: the second `23` gets an id of its own. As the hub's
// list and the one saved here both have it, they share that entry, and the result has two of them
// instead of three.
test.each([
  // [what, now, before, mine, saved]
  ['one that a colleague deleted stays away', '', '23', '23 7', '7'],
  ['of two new ones, none is lost', '23 6', '23', '23 7', '23 6 7'],
  ['one that both changed is the later one’s', '23=a', '23', '23=b', '23=b'],
  ['the same one twice is two', '23 23', '23', '23 23 7', '23 23 7'],
])('times of a record that two people change: %s', (_, now, before, mine, saved) => {
  // `at` alone identifies an entry, so `23=a` and `23=b` are one entry with two contents.
  const merge = byEntry('times', ({ at }: { at: string }) => at)
  const zone = (text: string, name = 'House') => ({
    name,
    times: list(text).map(({ id, says }) => ({ at: id, says })),
  })
  expect(merge(zone(now, 'Villa'), zone(before), zone(mine))).toEqual(zone(saved, 'Villa'))
})
