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
const RETRY_INTERVAL_MS = 10_000

export const onSessionEnd = (handler: () => void) => addHandler(endHandlers, handler)
export const onSessionStart = (handler: () => void) => addHandler(startHandlers, handler)
/**
 * Called when the home can be reached again, and the user is signed in again without doing
 * anything.
 */
export const onSessionResume = (handler: () => void) => addHandler(resumeHandlers, handler)

/**
 * The reason if the home can't be reached. The tokens are then kept, and the session continues when
 * the home responds again.
 */
export const HUB_UNREACHABLE = 'connect.homeAway'

/** Why the user was signed out: the key of a text, or the hub's own message. */
export type SignOutReason = 'auth.sessionExpired' | typeof HUB_UNREACHABLE | { message: string }

/** Why the last session has ended. Null if the user has signed out. */
export const signOutReason = ref<SignOutReason | null>(null)

let endedSessions = 0

/**
 * Detects whether the user or the hub has changed during a request, so that a late response is
 * dropped: `const isSameSession = sameSession()` before the request, `if (!isSameSession()) return`
 * after it.
 */
export function sameSession() {
  const endedBefore = endedSessions
  return () => endedBefore === endedSessions
}

export function endSession(reason: SignOutReason | null = null) {
  endedSessions++
  signOutReason.value = reason
  callHandlers(endHandlers)
}
export const startSession = () => callHandlers(startHandlers)

/**
 * Waits until the home can be reached again, and then continues the session. After a power cut, for
 * example, a tablet starts faster than its hub, and the user should not have to sign in again for
 * that. It stops waiting when the user signs in, signs out, or chooses another home.
 *
 * `isSignInUnchanged` returns whether the stored sign-in is still the one to continue,
 * `isHomeReachable` whether the home responds, and `continueSession` continues the session.
 */
export async function resumeWhenReachable(
  isSignInUnchanged: () => boolean,
  isHomeReachable: () => Promise<boolean>,
  continueSession: () => void,
) {
  const isSameSession = sameSession()
  const isWaiting = () => signOutReason.value === HUB_UNREACHABLE && isSignInUnchanged()
  // Don't continue the old session while a sign-in is in progress, because another user may be
  // signing in.
  const canContinue = async () => (await isHomeReachable()) && !isSigningIn()
  do await new Promise((resolve) => setTimeout(resolve, RETRY_INTERVAL_MS))
  while (isWaiting() && !(await canContinue()))
  if (isWaiting()) {
    continueSession()
    callHandlers(resumeHandlers)
  } else if (!isSameSession()) return
  signOutReason.value = null
}

function callHandlers(handlers: Set<() => void>) {
  for (const handler of [...handlers]) {
    try {
      handler()
    } catch (error) {
      console.error('[Session] A listener failed:', error)
    }
  }
}
