import { withOwnItems } from '@/core/ownItems'
import type { SceneAction } from './types'

/** What somebody changed of a scene's actions, laid over the list that the hub holds now. */
export const withOwnActions = (
  now: readonly SceneAction[],
  before: readonly SceneAction[],
  mine: readonly SceneAction[],
  tried: readonly (readonly SceneAction[])[] = [],
): SceneAction[] =>
  withOwnItems(identified(now), identified(before), identified(mine), tried.map(identified)).map(
    ({ action }, sortOrder) => ({ ...action, sortOrder }),
  )

/** Actions are told apart by what they do to what; of the same ones, the second is another. */
function identified(actions: readonly SceneAction[]) {
  const ids = new Set<string>()
  return actions.map(({ sortOrder: _, ...action }) => {
    let id = `${action.actionType} ${action.config.valueId ?? JSON.stringify(action.config)}`
    while (ids.has(id)) id += ' again'
    ids.add(id)
    return { id, action }
  })
}
