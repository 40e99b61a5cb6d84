import { singleFlight, withTimeout } from '@/core/async'
import { useSocketStore } from '@/core/useSocketStore'

const SAMPLE_COUNT = 8
const TIMEOUT_MS = 2000

let offset = 0

/**
 * The device's time. It is more precise than `Date.now()`, and doesn't jump when the device sets
 * its clock.
 */
const localNow = () => performance.timeOrigin + performance.now()

/**
 * Returns the hub's time in milliseconds. Until `syncServerClock` has measured the difference, this
 * is the device's own time.
 */
export const serverNow = () => localNow() + offset

interface Sample {
  /**
   * By how many milliseconds the hub's clock is ahead, assuming that request and response took the
   * same time.
   */
  offsetMs: number
  delay: number
}

/**
 * Measures the difference between the hub's clock and this device's clock. If the hub doesn't
 * respond, the last result is kept.
 */
export const syncServerClock = singleFlight(async () => {
  const samples: Sample[] = []
  while (samples.length < SAMPLE_COUNT) {
    const sample = await withTimeout(TIMEOUT_MS, takeSample())
    if (!sample) break
    samples.push(sample)
  }
  const shortestDelay = Math.min(...samples.map(({ delay }) => delay))
  const reliableOffsets = samples
    // Leave out slow responses. Usually only one direction was delayed, and half of that delay
    // would look like a difference between the clocks.
    .filter(({ delay }) => delay <= 2 * shortestDelay + 1)
    .map(({ offsetMs }) => offsetMs)
    .sort((one, other) => one - other)
  const medianOffset = reliableOffsets[reliableOffsets.length >> 1]
  if (medianOffset === undefined) return
  offset = medianOffset
  console.debug(`[ClockSync] offset=${offset.toFixed(1)} ms`)
})

function takeSample(): Promise<Sample | undefined> {
  return new Promise((resolve) => {
    const t0 = localNow()
    const handleResponse = (answer?: { serverTime?: unknown }) => {
      const delay = localNow() - t0
      const offsetMs = Number(answer?.serverTime) - (t0 + delay / 2)
      resolve(Number.isFinite(offsetMs) ? { offsetMs, delay } : undefined)
    }
    if (!useSocketStore().emit('clock:ping', { t0 }, handleResponse)) resolve(undefined)
  })
}
