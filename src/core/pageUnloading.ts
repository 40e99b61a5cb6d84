const GRACE_MS = 3000

let unloadStartedAt = Number.NEGATIVE_INFINITY
// Listen for both events, because Safari on the iPhone sends only `pagehide`. The `?.` is for tests
// that run without a window.
for (const event of ['beforeunload', 'pagehide']) {
  globalThis.addEventListener?.(event, () => (unloadStartedAt = Date.now()))
}

/**
 * True while the user leaves or reloads the page. The browser then cancels all requests, so their
 * failure says nothing about the hub or the sign-in.
 */
export const isPageUnloading = (graceMs = GRACE_MS) => Date.now() - unloadStartedAt < graceMs
