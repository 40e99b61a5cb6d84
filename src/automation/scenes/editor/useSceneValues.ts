import { computed } from 'vue'
import { apiPath } from '@/core/apiPath'
import { readBeforeSave, isSameValue } from '@/core/mergeOwnChanges'
import { apiSend } from '@/core/transport'
import { useHubRecord } from '@/core/useHubRecord'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'
import { confirmDialog } from '@/ui/confirmDialog'
import { mergeOwnActions } from '../mergeOwnActions'
import { readSceneActions } from '../sceneActions'
import type { SceneAction } from '../types'
import { useValueTables } from './useValueTables'
import { actionsFromRows, createValueRows, actionsWithoutRow } from './valueRows'

/**
 * Loads the actions of a scene, fills the tables in which the user edits them, and saves them.
 * While `isShown` is false, no table is created.
 */
export function useSceneValues(
  sceneId: string,
  roomId: () => string | null,
  isShown: () => boolean,
) {
  const entities = useEntitiesStore()
  /**
   * The scene's actions before the user's changes. The tables are created only after the actions
   * are loaded, otherwise saving would overwrite actions that the user never saw.
   */
  const sceneActions = useHubRecord({
    initial: { actions: [] as SceneAction[] },
    load: async () => ({ actions: await readSceneActions(sceneId) }),
  })
  const { table, rows } = useValueTables(
    () => (isShown() && sceneActions.loaded ? roomId() : null),
    () => sceneActions.record.actions,
  )
  /**
   * The actions of every attempt to save. The hub may have stored them even if the request failed.
   * `mergeOwnActions` needs them to tell this user's changes from those of others.
   */
  const attemptedActions: SceneAction[][] = []
  /** The tables' content at the last successful save. */
  let lastSaved: SceneAction[] | undefined
  /** True if the user has chosen to keep the actions that the table doesn't list. */
  let keepsOtherActions = false

  /**
   * Returns a function that saves the changes of the tables, or does nothing if there are none.
   * Returns undefined if the user cancelled the dialog of `confirmOtherActions`.
   */
  async function prepareSave(): Promise<(() => Promise<void>) | undefined> {
    const initialActions = sceneActions.record.actions
    const newActions = actionsFromRows(rows(), initialActions)
    const savedActions =
      attemptedActions.length === 0 ? actionsFromRows([], initialActions) : lastSaved
    if (savedActions && isSameValue(newActions, savedActions)) return async () => {}
    const actionsToSave = await confirmOtherActions(newActions)
    if (!actionsToSave) return undefined
    return async () => {
      lastSaved = undefined
      await save(initialActions, actionsToSave)
      lastSaved = newActions
    }
  }

  /**
   * The table lists only the values of one room. If the scene has other actions as well, asks the
   * user whether to keep or remove them. Returns the actions to save, or undefined if the user
   * cancels.
   */
  async function confirmOtherActions(actions: SceneAction[]): Promise<SceneAction[] | undefined> {
    const shownRoomId = roomId()
    const otherActions = shownRoomId
      ? actionsWithoutRow(createValueRows(entities.devices, shownRoomId, actions), actions)
      : []
    keepsOtherActions = false
    if (otherActions.length === 0) return actions
    const [noun, them] = otherActions.length === 1 ? ['action', 'it'] : ['actions', 'them']
    let isRemoved = false
    const isKept = await confirmDialog({
      title: `Keep ${otherActions.length} other ${noun}?`,
      message: `This scene has ${otherActions.length} ${noun} that the Actions tab doesn't list, such as those of other rooms.`,
      confirmLabel: `Keep ${them}`,
      extraButton: { label: `Remove ${them}`, onSelect: () => (isRemoved = true) },
    })
    if (isRemoved) return actions.filter((action) => !otherActions.includes(action))
    keepsOtherActions = isKept
    return isKept ? actions : undefined
  }

  async function save(oldActions: SceneAction[], actions: SceneAction[]) {
    const hubActions = (await readBeforeSave(() => readSceneActions(sceneId))) ?? oldActions
    const mergedActions = mergeOwnActions(hubActions, oldActions, actions, attemptedActions)
    attemptedActions.push(actions)
    await apiSend('PUT', apiPath`/scenes/${sceneId}/actions`, mergedActions)
  }

  return {
    sceneActions,
    table,
    /**
     * False while there is nothing to edit, because the table is still loading or the room has no
     * values that a scene can set.
     */
    isReady: computed(() => Boolean(table.value?.rows.length) && !table.value!.isLoading),
    /** True if the user has changed values in the tables. */
    hasChanges: computed(() => {
      const { actions } = sceneActions.record
      return !isSameValue(actionsFromRows(rows(), actions), actionsFromRows([], actions))
    }),
    prepareSave,
    keepsOtherActions: () => keepsOtherActions,
  }
}
