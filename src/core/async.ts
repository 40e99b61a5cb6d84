/**
 * Shares one run between callers that arrive while it is under way, so that a double press sends
 * one request. After `drop()` the next caller starts anew, whatever is still on its way.
 */
export function singleFlight<A extends unknown[], T>(run: (...args: A) => Promise<T>) {
  let pending: Promise<T> | null = null
  const share = (...args: A): Promise<T> => {
    if (pending) return pending
    const mine = run(...args).finally(() => {
      if (pending === mine) pending = null
    })
    pending = mine
    return mine
  }
  share.drop = () => {
    pending = null
  }
  return share
}

/**
 * Tells a late answer from the newest one: `const isLatest = latest()` before the request,
 * `if (!isLatest()) return` after it. `latest.drop()` disowns whatever is still on its way.
 */
export function latestWins() {
  let current = 0
  const begin = () => {
    const mine = ++current
    return () => mine === current
  }
  begin.drop = () => {
    current++
  }
  return begin
}

/** Runs `work` over `items`, at most `limit` at a time: for requests that grow with the home. */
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

/** For callers that don't know of each other: `limit` of them work at a time, the rest wait. */
export function inTurn(limit: number) {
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
 * Hands on what arrives: something single at once, a flood in steps with a pause between them.
 * `flush()` doesn't wait for the next step.
 */
export function inSteps<T>(pause: number | (() => number), take: (items: T[]) => void) {
  let waiting: T[] = []
  let last = -Infinity
  let timer: ReturnType<typeof setTimeout> | undefined

  function flush() {
    clearTimeout(timer)
    timer = undefined
    last = performance.now()
    const items = waiting
    waiting = []
    if (items.length > 0) take(items)
  }

  return {
    add(item: T) {
      waiting.push(item)
      const wait = last + (typeof pause === 'number' ? pause : pause()) - performance.now()
      if (wait <= 0) flush()
      else timer ??= setTimeout(flush, wait)
    },
    flush,
  }
}

/** What `work` answers, or nothing when it takes longer than `ms`. */
export async function within<T>(ms: number, work: Promise<T>): Promise<T | undefined> {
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

/** Nothing that people wait for takes so long. */
const ASLEEP_MS = 120_000

/**
 * Whether this device has been put away since: then it stood still, and goes on where it was. What
 * somebody asked for in the morning must not open a door in the evening.
 */
export const hasSlept = (since: number): boolean => Date.now() - since > ASLEEP_MS
