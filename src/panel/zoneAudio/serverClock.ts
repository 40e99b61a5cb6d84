import { singleFlight, within } from '@/core/async'
import { useSocketStore } from '@/core/useSocketStore'

const EXCHANGES = 8
const PATIENCE_MS = 2000

let offset = 0

/** Finer than the date, and without its leaps when the device sets its clock. */
const localNow = () => performance.timeOrigin + performance.now()

/** The hub's time in milliseconds, as well as this device knows it. */
export const serverNow = () => localNow() + offset

interface Sample {
  /** How far the hub is ahead, when its answer took as long as the question. */
  ahead: number
  delay: number
}

/** Compares the clocks of hub and device. Without an answer what was known before still stands. */
export const syncServerClock = singleFlight(async () => {
  const samples: Sample[] = []
  while (samples.length < EXCHANGES) {
    const sample = await within(PATIENCE_MS, exchange())
    if (!sample) break
    samples.push(sample)
  }
  const quickest = Math.min(...samples.map(({ delay }) => delay))
  const telling = samples
    // What was held up, was so on one way only: it would tell half of that as a difference.
    .filter(({ delay }) => delay <= 2 * quickest + 1)
    .map(({ ahead }) => ahead)
    .sort((one, other) => one - other)
  const middle = telling[telling.length >> 1]
  if (middle === undefined) return
  offset = middle
  console.debug(`[ClockSync] offset=${offset.toFixed(1)} ms`)
})

function exchange(): Promise<Sample | undefined> {
  return new Promise((resolve) => {
    const t0 = localNow()
    const hear = (answer?: { serverTime?: unknown }) => {
      const delay = localNow() - t0
      const ahead = Number(answer?.serverTime) - (t0 + delay / 2)
      resolve(Number.isFinite(ahead) ? { ahead, delay } : undefined)
    }
    if (!useSocketStore().emit('clock:ping', { t0 }, hear)) resolve(undefined)
  })
}
