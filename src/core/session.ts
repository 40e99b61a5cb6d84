import { ref } from 'vue'
import { register } from './hubEvents'

/*
 * The one place that hears when the user or the hub changed. A store that holds a person's or a
 * home's data empties itself in `onSessionEnd`; what has to be loaded for every new user is
 * started from `onSessionStart`.
 */

const endHandlers = new Set<() => void>()
const startHandlers = new Set<() => void>()

export const onSessionEnd = (handler: () => void) => register(endHandlers, handler)
export const onSessionStart = (handler: () => void) => register(startHandlers, handler)

/** The text that tells people why they are signed out. */
export type EndReason = 'auth.sessionExpired' | 'errors.unavailable'

/** Null for whoever signed out himself. */
export const endedBy = ref<EndReason | null>(null)

let ended = 0

/**
 * For what must not reach the next hub, or happen in the next person's name: `const isSame =
 * sameSession()` before something is waited for, `if (!isSame()) return` after it.
 */
export function sameSession() {
  const begun = ended
  return () => begun === ended
}

export function endSession(reason: EndReason | null = null) {
  ended++
  endedBy.value = reason
  run(endHandlers)
}
export const startSession = () => run(startHandlers)

function run(handlers: Set<() => void>) {
  for (const handler of [...handlers]) {
    try {
      handler()
    } catch (error) {
      console.error('[Session] A listener failed:', error)
    }
  }
}
