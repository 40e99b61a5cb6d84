import { withOwnEntries } from '@/core/ownItems'
import type { SceneAction } from './types'

/**
 * What somebody changed of a scene's actions, laid over the list that the hub holds now. Actions are told
 * apart by what they do to what.
 */
export const withOwnActions = (
  now: readonly SceneAction[],
  before: readonly SceneAction[],
  mine: readonly SceneAction[],
  tried: readonly (readonly SceneAction[])[] = [],
): SceneAction[] =>
  withOwnEntries(
    unplaced(now),
    unplaced(before),
    unplaced(mine),
    tried.map(unplaced),
    ({ actionType, config }) => `${actionType} ${config.valueId ?? JSON.stringify(config)}`,
  ).map((action, sortOrder) => ({ ...action, sortOrder }))

const unplaced = (actions: readonly SceneAction[]) =>
  actions.map(({ sortOrder: _, ...action }) => action)
