/*
 * Checks how a user's edited list is merged into the list that the hub holds by now: items with
 * ids, entries without ids, and items to which the hub has given new ids. `list` turns a short
 * text into items and `textOf` turns a result back into text, so that a case fits in one row. The
 * merges take their lists in the order hub, opened form, user; lost saves come after these.
 */
import { describe, expect, it, test } from 'vitest'
import { mergeByEntry, withKnownIds, mergeOwnItems } from './mergeOwnItems'

/** Creates a list from a text: `a b=2` is an item `a`, and an item `b` whose content is 2. */
const list = (text: string) =>
  text.split(' ').flatMap((item) => {
    // An item without `=` splits into one part, so `says` falls back to an empty text. An empty
    // text still splits into one item, but that has no id and is dropped, so `''` gives an empty
    // list.
    const [id, says = ''] = item.split('=')
    return id ? { id, says } : []
  })
const textOf = (items: ReturnType<typeof list>) =>
  items.map(({ id, says }) => (says ? `${id}=${says}` : id)).join(' ')

describe('the merged list contains', () => {
  // In the last row, `a` is missing on the hub and the user never changed it, so it stays deleted.
  // `y` is in none of the user's lists, so it is another user's and stays. The hub has `c` before
  // `b`, which is neither the order of the opened form nor that of the lost save, so the hub's
  // order wins. `c` becomes 2, because the user changed it from its content in the opened form.
  it.each([
    // [description, hub's list, list when the form was opened, user's list, lost saves, merged
    // list]
    ['what another user added, at its place', 'x a y b z', 'a b', 'a b=2', [], 'x a y b=2 z'],
    ['what this user added, at its place', 'a b', 'a b', 'x a y b z', [], 'x a y b z'],
    ['what both users added, this user’s at the end', 'a x', 'a', 'a y', [], 'a x y'],
    ['nothing that one of them removed', 'a c', 'a b c', 'b c', [], 'c'],
    [
      'what another user removed, if this user changed it',
      'a c',
      'a b c',
      'a b=2 c',
      [],
      'a b=2 c',
    ],
    ['another user’s order and changes', 'c=2 b a', 'a b c', 'a b c', [], 'c=2 b a'],
    ['this user’s order, if this user changed it', 'c b a', 'a b c', 'b a c', [], 'b a c'],

    ['a new item only once, after a lost save', 'a x', 'a', 'a x', ['a x'], 'a x'],
    ['no item of a lost save that was removed since', 'a x', 'a', 'a', ['a x'], 'a'],
    ['an item of a lost save with its newest content', 'a x=2', 'a', 'a x=3', ['a x=2'], 'a x=3'],
    ['an item of a lost save at its newest place', 'a b x', 'a b', 'x a b', ['a b x'], 'x a b'],
    [
      'an item that a lost save had removed and this user restored',
      'a',
      'a b',
      'a b',
      ['a'],
      'a b',
    ],
    [
      'an item without the change of a lost save that this user took back',
      'a=2',
      'a',
      'a',
      ['a=2'],
      'a',
    ],
    [
      'the old order, if this user took back that of a lost save',
      'b a',
      'a b',
      'a b',
      ['b a'],
      'a b',
    ],
    [
      'nothing of two lost saves that this user took back',
      'b=2 x',
      'a b',
      'a b',
      ['b=2', 'a b=3 x'],
      'a b',
    ],
    [
      'another user’s changes after a lost save',
      'c=3 y b',
      'a b c',
      'a b c=2',
      ['a b c=2'],
      'c=2 y b',
    ],
  ])('%s', (_, now, before, mine, tried, saved) =>
    expect(textOf(mergeOwnItems(list(now), list(before), list(mine), tried.map(list)))).toBe(saved),
  )
})

test('an item with a new id from the hub is recognised by its content, each only once', () => {
  const seen = [list('a=1 new=1 b=3'), list('a=1 b=2')]
  const known = (now: string) =>
    textOf(withKnownIds(list(now), seen, (one, other) => one.says === other.says))
  expect(known('a=1 u=1 v=1')).toBe('a=1 new=1 v=1')
  // `w=2` doesn't match the newer `b=3`, but the search goes on into the older list and finds
  // `b=2` there.
  expect(known('u=1 v=1 w=2 x=4')).toBe('a=1 new=1 b=2 x=4')
  // `w=3` has the content of the known `b=3`, but the hub's list already uses the id `b`, so `w`
  // keeps its own.
  expect(known('b=9 w=3')).toBe('b=9 w=3')
})

// The time serves as the id, and an entry with a changed time can be recognised by its place. With
// `22 7` on the hub and `23 7` in the opened form, `22` stands where `23` was and gets its id, so
// the user's `23=b` is merged into `22=b`. With `7 22`, the `22` stands where `7` was, but `7`
// still exists, so `22` counts as new.
test.each([
  // [description, hub's times, times when the form was opened, user's times, merged times]
  ['an entry that another user deleted stays deleted', '', '23', '23 7', '7'],
  ['new entries of both users are kept', '23 6', '23', '23 7', '23 6 7'],
  ['an entry that both changed has this user’s value', '23=a', '23', '23=b', '23=b'],
  ['two equal entries stay two', '23 23', '23', '23 23 7', '23 23 7'],
  ['an entry whose time both changed has this user’s time', '22 7', '23 7', '21=b 7', '21=b 7'],
  ['an entry that another user moved keeps this user’s value', '22 7', '23 7', '23=b 7', '22=b 7'],
  ['a new entry in place of a deleted one is a new one', '7 22', '23 7', '23 7=b', '7=b 22'],
  ['a shorter list has no moved entries', '22', '23 7', '23 7 5', '22 5'],
])('two users change the times of a record: %s', (_, now, before, mine, saved) => {
  const merge = mergeByEntry('times', ({ at }: { at: string }) => at)
  const zone = (text: string, name = 'House') => ({
    name,
    times: list(text).map(({ id, says }) => ({ at: id, says })),
  })
  // Only the hub's record is named `Villa`, so this also checks that merging the times leaves
  // another user's change of the name alone.
  expect(merge(zone(now, 'Villa'), zone(before), zone(mine))).toEqual(zone(saved, 'Villa'))
})
