import { onScopeDispose, shallowReactive } from 'vue'
import { runScene } from '@/automation/scenes/runScene'
import type { Scene } from '@/devices/model/types'
import { useToast } from '@/shell/useToast'
import { reasonOf } from '@/ui/useActions'

/** How long a scene that was run stays marked: lamps fade, blinds are on their way. */
const SETTLE_MS = 2000

/** Runs scenes, each one at a time, and tells a refusal. `running` holds the ids of those that are under way. */
export function useSceneRuns() {
  const running = shallowReactive(new Set<string>())
  const timers = new Set<ReturnType<typeof setTimeout>>()
  onScopeDispose(() => timers.forEach(clearTimeout))

  async function run(scene: Pick<Scene, 'id' | 'sceneName'>) {
    const { id } = scene
    if (running.has(id)) return
    running.add(id)
    try {
      await runScene(scene)
      const timer = setTimeout(() => {
        timers.delete(timer)
        running.delete(id)
      }, SETTLE_MS)
      timers.add(timer)
    } catch (error) {
      console.error('Error executing scene:', error)
      useToast().error(reasonOf(error))
      running.delete(id)
    }
  }

  return { running, run }
}
