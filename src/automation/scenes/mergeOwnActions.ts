import { mergeOwnEntries } from '@/core/mergeOwnItems'
import type { SceneAction } from './types'

/**
 * Merges the actions that the user edited into those that the hub has now, so that saving them
 * doesn't undo another user's changes. Two actions count as the same one if they have the same type
 * and the same device value. `oldActions` is the list as it was when the user began to edit it.
 * `attemptedActions` are the lists that earlier saves have sent. They include failed saves, because
 * the hub may have stored their actions anyway.
 */
export const mergeOwnActions = (
  hubActions: readonly SceneAction[],
  oldActions: readonly SceneAction[],
  ownActions: readonly SceneAction[],
  attemptedActions: readonly (readonly SceneAction[])[] = [],
): SceneAction[] =>
  mergeOwnEntries(
    withoutSortOrder(hubActions),
    withoutSortOrder(oldActions),
    withoutSortOrder(ownActions),
    attemptedActions.map(withoutSortOrder),
    ({ actionType, config }) => `${actionType} ${config.valueId ?? JSON.stringify(config)}`,
  ).map((action, sortOrder) => ({ ...action, sortOrder }))

const withoutSortOrder = (actions: readonly SceneAction[]) =>
  actions.map(({ sortOrder: _, ...action }) => action)
