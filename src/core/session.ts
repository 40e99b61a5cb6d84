import { ref } from 'vue'
import { isEntering } from './entry'
import { register } from './hubEvents'

/*
 * The one place that hears when the user or the hub changed. A store that holds a person's or a
 * home's data empties itself in `onSessionEnd`; what has to be loaded for every new user is
 * started from `onSessionStart`.
 */

const endHandlers = new Set<() => void>()
const startHandlers = new Set<() => void>()
const returnHandlers = new Set<() => void>()

/** How often a page that lost its home at the start looks for it. */
const RETURN_MS = 10_000

export const onSessionEnd = (handler: () => void) => register(endHandlers, handler)
export const onSessionStart = (handler: () => void) => register(startHandlers, handler)
/** Hears when a sign-in goes on by itself, whose home was away. */
export const onSessionReturn = (handler: () => void) => register(returnHandlers, handler)

/** This sign-in is kept, and goes on when the home answers. */
export const HOME_AWAY = 'connect.homeAway'

/** What tells people why they are signed out: a text of ours, or the hub's own words. */
export type EndReason = 'auth.sessionExpired' | typeof HOME_AWAY | { words: string }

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

/**
 * After a power cut a tablet is there before its hub, a phone is opened where it reaches nothing, and
 * nobody wants to sign in again for that: they go on when the home answers. Whoever has signed in or
 * out meanwhile, or turned to another home, waits no longer.
 */
export async function returnWithHome(
  isMine: () => boolean,
  hasAnswered: () => Promise<boolean>,
  goOn: () => void,
) {
  const isSame = sameSession()
  const isWaiting = () => endedBy.value === HOME_AWAY && isMine()
  // Somebody who is just signing in may be another person.
  const mayGoOn = async () => (await hasAnswered()) && !isEntering()
  do await new Promise((resolve) => setTimeout(resolve, RETURN_MS))
  while (isWaiting() && !(await mayGoOn()))
  if (isWaiting()) {
    goOn()
    run(returnHandlers)
  } else if (!isSame()) return
  endedBy.value = null
}

function run(handlers: Set<() => void>) {
  for (const handler of [...handlers]) {
    try {
      handler()
    } catch (error) {
      console.error('[Session] A listener failed:', error)
    }
  }
}
