const GRACE_MS = 3000

let leftAt = Number.NEGATIVE_INFINITY
// Browsers on an iPhone know only the second. Tests of the stores run without a page.
for (const event of ['beforeunload', 'pagehide']) {
  globalThis.addEventListener?.(event, () => (leftAt = Date.now()))
}

/**
 * True while the page is being left or loaded anew. The browser then breaks off what is under way,
 * which says nothing about the hub or the sign-in.
 */
export const isPageLeaving = (graceMs = GRACE_MS) => Date.now() - leftAt < graceMs
