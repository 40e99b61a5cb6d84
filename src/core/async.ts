/**
 * Runs a function only once at a time. Callers that arrive while it is running get the same
 * promise, so that a double click sends one request. After `drop()`, the next call starts a new run
 * even if the old one hasn't finished.
 */
export function singleFlight<A extends unknown[], T>(run: (...args: A) => Promise<T>) {
  let pendingRun: Promise<T> | null = null
  const runShared = (...args: A): Promise<T> => {
    if (pendingRun) return pendingRun
    const newRun = run(...args).finally(() => {
      if (pendingRun === newRun) pendingRun = null
    })
    pendingRun = newRun
    return newRun
  }
  runShared.drop = () => {
    pendingRun = null
  }
  return runShared
}

/**
 * Tells whether a response belongs to the newest request: `const isLatest = latest()` before the
 * request, `if (!isLatest()) return` after it. `latest.drop()` makes all responses that are still
 * on their way outdated.
 */
export function latestWins() {
  let newestNumber = 0
  const begin = () => {
    const ownNumber = ++newestNumber
    return () => ownNumber === newestNumber
  }
  begin.drop = () => {
    newestNumber++
  }
  return begin
}

/**
 * Runs `work` for each item, at most `limit` at a time. Use it if the number of requests depends on
 * the size of the home, so that a large home doesn't send hundreds at once.
 */
export async function eachLimited<T>(
  items: readonly T[],
  limit: number,
  work: (item: T) => Promise<void>,
): Promise<void> {
  const queue = items.values()
  const runner = async () => {
    for (const item of queue) await work(item)
  }
  await Promise.all(Array.from({ length: Math.min(limit, items.length) }, runner))
}

/**
 * Returns a function that runs `work`, but at most `limit` calls at the same time. Further calls
 * wait for their turn. Use it if separate components make the calls. For a list of items, use
 * `eachLimited`.
 */
export function limitConcurrency(limit: number) {
  const queue: (() => void)[] = []
  let running = 0
  return async <T>(work: () => Promise<T>): Promise<T> => {
    if (running < limit) running++
    else await new Promise<void>((resolve) => queue.push(resolve))
    try {
      return await work()
    } finally {
      const next = queue.shift()
      if (next) next()
      else running--
    }
  }
}

/**
 * Passes items to `handleBatch` in batches, with at least `pause` milliseconds between two batches.
 * Items that arrive during the pause are collected until its end, or until `flush()` is called. An
 * item that arrives after the pause is passed on at once.
 */
export function createBatcher<T>(
  pause: number | (() => number),
  handleBatch: (items: T[]) => void,
) {
  let waitingItems: T[] = []
  let lastFlush = -Infinity
  let timer: ReturnType<typeof setTimeout> | undefined

  function flush() {
    clearTimeout(timer)
    timer = undefined
    lastFlush = performance.now()
    const items = waitingItems
    waitingItems = []
    if (items.length > 0) handleBatch(items)
  }

  return {
    add(item: T) {
      waitingItems.push(item)
      const remainingPause =
        lastFlush + (typeof pause === 'number' ? pause : pause()) - performance.now()
      if (remainingPause <= 0) flush()
      else timer ??= setTimeout(flush, remainingPause)
    },
    flush,
  }
}

/** Returns the result of `work`, or undefined if it takes longer than `ms`. */
export async function withTimeout<T>(ms: number, work: Promise<T>): Promise<T | undefined> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const limit = new Promise<undefined>((resolve) => {
    timer = setTimeout(() => resolve(undefined), ms)
  })
  try {
    return await Promise.race([work, limit])
  } finally {
    clearTimeout(timer)
  }
}

/**
 * Longer than any request or timer that is checked with `hasSlept`. So if more time than this has
 * passed, the device has slept.
 */
const ASLEEP_MS = 120_000

/**
 * True if this device has slept since the timestamp `since`. Timers and requests stand still during
 * sleep and continue afterwards. Without this check, a door that the user tapped in the morning
 * could open in the evening.
 */
export const hasSlept = (since: number): boolean => Date.now() - since > ASLEEP_MS
