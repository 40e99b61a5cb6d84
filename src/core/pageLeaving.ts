const GRACE_MS = 3000

let leftAt = Number.NEGATIVE_INFINITY
// Tests of the stores run without a page.
globalThis.addEventListener?.('beforeunload', () => (leftAt = Date.now()))

/**
 * True while the page is being left or loaded anew. The browser then breaks off what is under way,
 * which says nothing about the hub or the sign-in.
 */
export const isPageLeaving = () => Date.now() - leftAt < GRACE_MS
