import { onScopeDispose, shallowReactive } from 'vue'
import { runScene } from '@/automation/scenes/runScene'
import type { Scene } from '@/devices/model/types'
import { useToast } from '@/shell/useToast'
import { reasonOf } from '@/ui/useActions'

/**
 * For how long a scene still counts as running after the hub has started it: lamps fade, and blinds
 * take time to move.
 */
const SETTLE_MS = 2000

/**
 * Runs scenes, and shows a failure as a toast. `runningIds` has the ids of the running scenes. A
 * running scene can't be started a second time.
 */
export function useSceneRuns() {
  const runningIds = shallowReactive(new Set<string>())
  const timers = new Set<ReturnType<typeof setTimeout>>()
  onScopeDispose(() => timers.forEach(clearTimeout))

  async function run(scene: Pick<Scene, 'id' | 'sceneName'>) {
    const { id } = scene
    if (runningIds.has(id)) return
    runningIds.add(id)
    try {
      await runScene(scene)
      const timer = setTimeout(() => {
        timers.delete(timer)
        runningIds.delete(id)
      }, SETTLE_MS)
      timers.add(timer)
    } catch (error) {
      console.error('Error executing scene:', error)
      useToast().error(reasonOf(error))
      runningIds.delete(id)
    }
  }

  return { runningIds, run }
}
