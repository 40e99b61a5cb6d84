import { mergeOwnEntries } from '@/core/mergeOwnItems'
import type { SceneAction } from './types'

/**
 * Merges the actions that the user edited into those that the hub has now, so that saving them
 * doesn't undo another user's changes. Two actions count as the same one if they have the same type
 * and the same device value. `before` is the list as it was when the user began to edit it. `tried`
 * are the lists that earlier, failed saves have sent.
 */
export const mergeOwnActions = (
  now: readonly SceneAction[],
  before: readonly SceneAction[],
  mine: readonly SceneAction[],
  tried: readonly (readonly SceneAction[])[] = [],
): SceneAction[] =>
  mergeOwnEntries(
    withoutSortOrder(now),
    withoutSortOrder(before),
    withoutSortOrder(mine),
    tried.map(withoutSortOrder),
    ({ actionType, config }) => `${actionType} ${config.valueId ?? JSON.stringify(config)}`,
  ).map((action, sortOrder) => ({ ...action, sortOrder }))

const withoutSortOrder = (actions: readonly SceneAction[]) =>
  actions.map(({ sortOrder: _, ...action }) => action)
