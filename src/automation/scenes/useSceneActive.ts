import { computed, shallowRef, watch } from 'vue'
import { inTurn, latestWins } from '@/core/async'
import { onHubConnect, onHubEvent } from '@/core/hubEvents'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'
import { isReached, readSceneActions, targetsOf, type SceneTarget } from './sceneActions'

/** A page can show a tile for each of fifty scenes, and each asks what its scene sets. */
const inItsTurn = inTurn(4)

/**
 * Whether the home is as a scene says. The hub is asked once what the scene sets, and again when
 * that changes; the rest follows from the devices' values. Null asks for nothing.
 */
export function useSceneActive(sceneId: () => string | null) {
  const entities = useEntitiesStore()
  const targets = shallowRef<SceneTarget[]>([])
  const latest = latestWins()

  async function load() {
    const id = sceneId()
    const isLatest = latest()
    const actions = id ? await inItsTurn(() => readSceneActions(id)).catch(() => []) : []
    if (isLatest()) targets.value = targetsOf(actions)
  }
  watch(sceneId, load, { immediate: true })
  onHubEvent<{ sceneId?: string } | null>('scene:actions:updated', (change) => {
    if (change?.sceneId === sceneId()) void load()
  })
  // What changed while nothing was heard.
  onHubConnect(() => void load())

  return computed(
    () =>
      targets.value.length > 0 &&
      targets.value.every(({ valueId, targetValue }) => {
        const value = entities.getValue(valueId)
        return value && isReached(value.currentValue, targetValue)
      }),
  )
}
