import { defineAsyncComponent, readonly, ref, type Component } from 'vue'
import { withTimeout } from './async'

const HEAD_START_MS = 1000
/** If the hub hasn't responded after this time, `afterFirstScreen` doesn't wait any longer. */
const RESPONSE_LIMIT_MS = 5_000

let firstScreen = Promise.resolve()
const isReady = ref(true)
const pendingRequests = new Set<Promise<unknown>>()

/**
 * Call this when the app starts. Everything that awaits `afterFirstScreen` is then held back until
 * the first screen is drawn. Without this call, as in tests, nothing waits.
 */
export function beginFirstScreen() {
  isReady.value = false
  // If the app took long to start, the device is slow. It then needs more time for the first
  // screen, too.
  const headStart = Math.max(HEAD_START_MS, 2 * performance.now())
  firstScreen = pause(headStart)
    .then(() => withTimeout(RESPONSE_LIMIT_MS, whenRequestsEnd()))
    .then(() => {
      isReady.value = true
    })
}

/**
 * Waits until all requests of the first screen have ended and their data is drawn. Newly drawn
 * parts can send further requests, so these are awaited, too.
 */
async function whenRequestsEnd() {
  do {
    await Promise.allSettled(pendingRequests)
    await whenIdle()
  } while (pendingRequests.size > 0)
}

/**
 * Makes `afterFirstScreen` wait for this request, too. Has no effect once the first screen is
 * complete.
 */
export function trackFirstScreenRequest<T>(request: Promise<T>): Promise<T> {
  if (isReady.value) return request
  pendingRequests.add(request)
  const removeRequest = () => pendingRequests.delete(request)
  request.then(removeRequest, removeRequest)
  return request
}

const pause = (ms: number) => new Promise<void>((resolve) => window.setTimeout(resolve, ms))

// Safari has no `requestIdleCallback` before version 18.
const whenIdle = () =>
  'requestIdleCallback' in window
    ? new Promise<unknown>((resolve) => requestIdleCallback(resolve, { timeout: 2000 }))
    : pause(0)

/**
 * Resolves when the first screen is complete. Await it before loading anything that isn't needed in
 * the first second, so that slow tablets can draw the screen first.
 */
export const afterFirstScreen = () => firstScreen

/** True when the first screen is complete. For templates. */
export const isFirstScreenReady = readonly(isReady)

/** Returns a component that is loaded only when the first screen is complete. */
export const deferredComponent = <T extends Component>(load: () => Promise<{ default: T }>) =>
  defineAsyncComponent(() => afterFirstScreen().then(load))
