import { ref } from 'vue'
import { isSigningIn } from './signInAttempt'
import { addHandler } from './hubEvents'

/*
 * Everything that has to happen when another user signs in, or the app changes to another hub. A
 * store that holds data of a user or a home empties itself in `onSessionEnd`. Data that each new
 * user needs is loaded in `onSessionStart`.
 */

const endHandlers = new Set<() => void>()
const startHandlers = new Set<() => void>()
const resumeHandlers = new Set<() => void>()

/** The interval at which the app checks whether the home can be reached again. */
const RETURN_MS = 10_000

export const onSessionEnd = (handler: () => void) => addHandler(endHandlers, handler)
export const onSessionStart = (handler: () => void) => addHandler(startHandlers, handler)
/**
 * Called when the home can be reached again, and the user is signed in again without doing
 * anything.
 */
export const onSessionResume = (handler: () => void) => addHandler(resumeHandlers, handler)

/**
 * The home can't be reached. The tokens are kept, and the session goes on when the home responds
 * again.
 */
export const HUB_UNREACHABLE = 'connect.homeAway'

/** Why the user was signed out: the key of a text, or the hub's own message. */
export type SignOutReason = 'auth.sessionExpired' | typeof HUB_UNREACHABLE | { words: string }

/** Why the last session has ended. Null if the user has signed out. */
export const signOutReason = ref<SignOutReason | null>(null)

let ended = 0

/**
 * Detects whether the user or the hub has changed during a request, so that a late response is
 * dropped: `const isSameSession = sameSession()` before the request, `if (!isSameSession()) return`
 * after it.
 */
export function sameSession() {
  const begun = ended
  return () => begun === ended
}

export function endSession(reason: SignOutReason | null = null) {
  ended++
  signOutReason.value = reason
  run(endHandlers)
}
export const startSession = () => run(startHandlers)

/**
 * Waits until the home can be reached again, and then continues the session. After a power cut, for
 * example, a tablet starts faster than its hub, and the user should not have to sign in again for
 * that. It stops waiting when the user signs in, signs out, or chooses another home.
 *
 * `isMine` returns whether the stored sign-in is still the one to continue,
 * `hasAnswered` whether the home responds, and `goOn` continues the session.
 */
export async function resumeWhenReachable(
  isMine: () => boolean,
  hasAnswered: () => Promise<boolean>,
  goOn: () => void,
) {
  const isSame = sameSession()
  const isWaiting = () => signOutReason.value === HUB_UNREACHABLE && isMine()
  // Don't interrupt somebody who is signing in right now: it may be another user.
  const mayGoOn = async () => (await hasAnswered()) && !isSigningIn()
  do await new Promise((resolve) => setTimeout(resolve, RETURN_MS))
  while (isWaiting() && !(await mayGoOn()))
  if (isWaiting()) {
    goOn()
    run(resumeHandlers)
  } else if (!isSame()) return
  signOutReason.value = null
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
