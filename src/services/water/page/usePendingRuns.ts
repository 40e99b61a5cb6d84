import { until } from '@vueuse/core'
import { shallowReactive } from 'vue'

/** Stop waiting after this time, because the hub may never report. */
const TIMEOUT_MS = 10_000

/**
 * Remembers which zones the user has started or stopped, until the hub reports that it has
 * happened.
 */
export function usePendingRuns(isRunning: (zoneId: string) => boolean) {
  const presses = shallowReactive(new Map<string, object>())

  async function waitForRun(zoneId: string, running: boolean) {
    const press = {}
    presses.set(zoneId, press)
    await until(() => isRunning(zoneId)).toBe(running, { timeout: TIMEOUT_MS })
    if (presses.get(zoneId) === press) presses.delete(zoneId)
  }

  return {
    isPending: (zoneId: string) => presses.has(zoneId),
    waitForRun,
    /** Call this if the hub has refused the request. */
    stopWaiting: (zoneId: string) => presses.delete(zoneId),
  }
}
