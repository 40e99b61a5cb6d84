/*
 * Checks how `mergeOwnActions` combines the hub's present actions, those the user started from and
 * the user's own. The lists are written as small objects whose key order becomes `sortOrder`, so
 * each comparison covers the order as well as values and delays.
 */
import { expect, test } from 'vitest'
import { mergeOwnActions } from './mergeOwnActions'
import type { SceneAction } from './types'

/**
 * Builds actions from an object such as `{ lamp: 1, blind: [50, 2000] }`: one that sets the value
 * `lamp` to 1, and one that sets `blind` to 50 with a delay of 2000 ms.
 */
const actionsOf = (wishes: Record<string, number | [number, number]>): SceneAction[] =>
  Object.entries(wishes).map(([valueId, wish], sortOrder) => {
    const [targetValue, delayMs] = Array.isArray(wish) ? wish : [wish, 0]
    return { actionType: 'set_device_value', config: { valueId, targetValue }, delayMs, sortOrder }
  })

const before = { lamp: 1, blind: 2, fan: 3, heating: 4 }

// Each row has the hub's actions, the user's actions and what the result differs in from `before`.
test.each([
  [
    'another user’s changes are kept',
    { ...before, lamp: 9 },
    { ...before, fan: 8 },
    { lamp: 9, fan: 8 },
  ],
  [
    'if two users changed the same value, the last save wins',
    { ...before, lamp: 9 },
    { ...before, lamp: 8 },
    { lamp: 8 },
  ],
  [
    'a delay that another user has set is kept',
    { ...before, lamp: [1, 500] },
    { ...before, lamp: 8 },
    { lamp: [8, 500] },
  ],
] as const)('%s', (_, now, mine, differing) =>
  expect(mergeOwnActions(actionsOf(now as never), actionsOf(before), actionsOf(mine))).toEqual(
    actionsOf({ ...before, ...differing } as never),
  ),
)

// The other user removed `blind` and `fan` and added `door`; this user removed `lamp`, changed
// `blind` from 2 to 7 and added `radio`. `blind` survives because of the change, while `lamp` and
// `fan` were changed by nobody and go.
test('both users’ additions and removals are merged, and an action that one removed and the other changed is kept', () => {
  const now = actionsOf({ heating: 4, lamp: 1, door: 5 })
  const mine = actionsOf({ blind: 7, fan: 3, heating: 4, radio: 6 })
  expect(mergeOwnActions(now, actionsOf(before), mine)).toEqual(
    actionsOf({ blind: 7, heating: 4, door: 5, radio: 6 }),
  )
})

test('without changes by another user, the actions keep the order in the form', () => {
  const mine = actionsOf({ fan: 3, lamp: 1 })
  expect(mergeOwnActions(actionsOf(before), actionsOf(before), mine)).toEqual(mine)
})

test('a delay that the hub sends as text is sent back as a number', () => {
  // `toEqual` tells '0' from 0, so the delays of unchanged actions must be converted too.
  const now = actionsOf(before).map((action) => ({ ...action, delayMs: '0' as unknown as number }))
  const mine = actionsOf({ ...before, lamp: 8 })
  expect(mergeOwnActions(now, actionsOf(before), mine)).toEqual(mine)
})
