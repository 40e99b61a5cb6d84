import { until } from '@vueuse/core'
import { shallowReactive } from 'vue'

/**
 * After this time, stop waiting for the hub's report that the zone has started or stopped. It may
 * never arrive.
 */
const TIMEOUT_MS = 10_000

/**
 * Remembers which zones the user has started or stopped, until the hub reports that the zone is
 * running or has stopped.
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
    /** Call this if the request to start or stop the zone has failed. */
    stopWaiting: (zoneId: string) => presses.delete(zoneId),
  }
}
