import { until } from '@vueuse/core'
import { shallowReactive } from 'vue'

/** A hub that hasn't reported by then may never do. */
const PATIENCE_MS = 10_000

/** The zones that were told to run or to stop, until the hub reports that they do. */
export function useAwaitedRuns(isRunning: (zoneId: string) => boolean) {
  const presses = shallowReactive(new Map<string, object>())

  async function awaitRun(zoneId: string, running: boolean) {
    const press = {}
    presses.set(zoneId, press)
    await until(() => isRunning(zoneId)).toBe(running, { timeout: PATIENCE_MS })
    if (presses.get(zoneId) === press) presses.delete(zoneId)
  }

  return {
    isAwaited: (zoneId: string) => presses.has(zoneId),
    awaitRun,
    /** The hub refused. */
    giveUp: (zoneId: string) => presses.delete(zoneId),
  }
}
