/*
 * Checks how `withOwnActions` combines three lists of scene actions: the hub's current one, the
 * one from before the edit and the edited one. `list` builds them from short objects, and the
 * order of the keys becomes the order of the actions. Expected results are built the same way, so
 * `toEqual` also checks that the merged actions are numbered from 0 without gaps.
 */
import { expect, test } from 'vitest'
import { withOwnActions } from './ownActions'
import type { SceneAction } from './types'

/**
 * Builds actions from an object: each key is the id of a value, with the value to set or a pair of
 * that and a delay.
 */
const list = (wishes: Record<string, number | [number, number]>): SceneAction[] =>
  Object.entries(wishes).map(([valueId, wish], sortOrder) => {
    const [targetValue, delayMs] = Array.isArray(wish) ? wish : [wish, 0]
    return { actionType: 'set_device_value', config: { valueId, targetValue }, delayMs, sortOrder }
  })

const before = { lamp: 1, blind: 2, fan: 3, heating: 4 }

// In the last case both sides changed the same action, but different fields of it: the hub's delay
// of 500 and the user's value of 8 are both kept.
test.each([
  [
    'a colleague’s changes stay',
    { ...before, lamp: 9 },
    { ...before, fan: 8 },
    { lamp: 9, fan: 8 },
  ],
  [
    'one that both changed is the later one’s',
    { ...before, lamp: 9 },
    { ...before, lamp: 8 },
    { lamp: 8 },
  ],
  [
    'a delay that was given meanwhile stays',
    { ...before, lamp: [1, 500] },
    { ...before, lamp: 8 },
    { lamp: [8, 500] },
  ],
] as const)('%s', (_, now, mine, differing) =>
  expect(withOwnActions(list(now as never), list(before), list(mine))).toEqual(
    list({ ...before, ...differing } as never),
  ),
)

test('what either took out is gone, what either put in is there, what was changed comes back', () => {
  // Compared with `before`, the hub has lost blind and fan and gained door. The user has removed
  // lamp, added radio and set blind from 2 to 7, so blind returns, while the unchanged fan stays
  // away.
  const now = list({ heating: 4, lamp: 1, door: 5 })
  const mine = list({ blind: 7, fan: 3, heating: 4, radio: 6 })
  expect(withOwnActions(now, list(before), mine)).toEqual(
    list({ blind: 7, heating: 4, door: 5, radio: 6 }),
  )
})

test('an untouched list is saved as it was arranged', () => {
  const mine = list({ fan: 3, lamp: 1 })
  expect(withOwnActions(list(before), list(before), mine)).toEqual(mine)
})

test('a hub that writes its numbers as texts gets them back as numbers', () => {
  const now = list(before).map((action) => ({ ...action, delayMs: '0' as unknown as number }))
  const mine = list({ ...before, lamp: 8 })
  expect(withOwnActions(now, list(before), mine)).toEqual(mine)
})
