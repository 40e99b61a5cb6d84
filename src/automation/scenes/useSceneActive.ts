import { computed, shallowRef, watch } from 'vue'
import { limitConcurrency, latestWins } from '@/core/async'
import { onHubConnect, onHubEvent } from '@/core/hubEvents'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'
import { isTargetReached, readSceneActions, targetsOf, type SceneTarget } from './sceneActions'

/**
 * Limits the requests: a page can show fifty tiles, and each of them requests its scene's actions.
 */
const limitRequests = limitConcurrency(4)

/**
 * True while all devices have the values that the scene sets. The scene's actions are loaded once,
 * and again when they change. Without a scene id it is false, and nothing is loaded.
 */
export function useSceneActive(sceneId: () => string | null) {
  const entities = useEntitiesStore()
  const targets = shallowRef<SceneTarget[]>([])
  const latest = latestWins()

  async function load() {
    const id = sceneId()
    const isLatest = latest()
    const actions = id ? await limitRequests(() => readSceneActions(id)).catch(() => []) : []
    if (isLatest()) targets.value = targetsOf(actions)
  }
  watch(sceneId, load, { immediate: true })
  onHubEvent<{ sceneId?: string } | null>('scene:actions:updated', (change) => {
    if (change?.sceneId === sceneId()) void load()
  })
  // The actions may have changed while the connection was down.
  onHubConnect(() => void load())

  return computed(
    () =>
      targets.value.length > 0 &&
      targets.value.every(({ valueId, targetValue }) => {
        const value = entities.getValue(valueId)
        return value && isTargetReached(value.currentValue, targetValue)
      }),
  )
}
