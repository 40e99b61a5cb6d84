import { computed } from 'vue'
import { apiPath } from '@/core/apiPath'
import { heldNow, saysSame } from '@/core/ownChanges'
import { apiSend } from '@/core/transport'
import { useHubRecord } from '@/core/useHubRecord'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'
import { confirmDialog } from '@/ui/confirmDialog'
import { withOwnActions } from '../ownActions'
import { readSceneActions } from '../sceneActions'
import type { SceneAction } from '../types'
import { useValueTables } from './useValueTables'
import { actionsOf, rowsOf, unlisted } from './valueRows'

/** What a scene sets, from the hub to the tables and back. They show while `isShown`. */
export function useSceneValues(
  sceneId: string,
  roomId: () => string | null,
  isShown: () => boolean,
) {
  const entities = useEntitiesStore()
  /** Until it has been read there is no table, so that nothing is overwritten unseen. */
  const known = useHubRecord({
    initial: { actions: [] as SceneAction[] },
    load: async () => ({ actions: await readSceneActions(sceneId) }),
  })
  const { table, rows } = useValueTables(
    () => (isShown() && known.loaded ? roomId() : null),
    () => known.record.actions,
  )
  /** What was to be saved each time: the hub may have stored it, whatever it answered. */
  const tried: SceneAction[][] = []
  /** What the tables said when the hub took it for certain. */
  let taken: SceneAction[] | undefined

  /**
   * Answers the request that saves what was changed in the tables, which may be nothing; or none, when
   * somebody was asked and thinks better of it.
   */
  async function prepare(): Promise<(() => Promise<void>) | undefined> {
    const begun = known.record.actions
    const chosen = actionsOf(rows(), begun)
    const stored = tried.length === 0 ? actionsOf([], begun) : taken
    if (stored && saysSame(chosen, stored)) return async () => {}
    const kept = await withoutUnwanted(chosen)
    if (!kept) return undefined
    return async () => {
      taken = undefined
      await save(begun, kept)
      taken = chosen
    }
  }

  /** The actions that the room's table doesn't list are kept, unless somebody wants them removed. */
  async function withoutUnwanted(actions: SceneAction[]): Promise<SceneAction[] | undefined> {
    const room = roomId()
    const others = room ? unlisted(rowsOf(entities.devices, room, actions), actions) : []
    if (others.length === 0) return actions
    const [noun, them] = others.length === 1 ? ['action', 'it'] : ['actions', 'them']
    let isRemoved = false
    const isKept = await confirmDialog({
      title: `Keep ${others.length} other ${noun}?`,
      message: `This scene has ${others.length} ${noun} that the Actions tab doesn't list, such as those of other rooms.`,
      confirmLabel: `Keep ${them}`,
      furtherNo: { label: `Remove ${them}`, onSelect: () => (isRemoved = true) },
    })
    if (isRemoved) return actions.filter((action) => !others.includes(action))
    return isKept ? actions : undefined
  }

  async function save(begun: SceneAction[], actions: SceneAction[]) {
    const now = (await heldNow(() => readSceneActions(sceneId))) ?? begun
    const merged = withOwnActions(now, begun, actions, tried)
    tried.push(actions)
    await apiSend('PUT', apiPath`/scenes/${sceneId}/actions`, merged)
  }

  return {
    known,
    table,
    /** An empty table isn't a choice: saving it would empty the scene. */
    isReady: computed(() => Boolean(table.value?.rows.length) && !table.value!.building),
    prepare,
  }
}
