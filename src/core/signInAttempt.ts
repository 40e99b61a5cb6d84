import { ref } from 'vue'

/*
 * Requests that sign in, register or pair. Only the newest of them can sign in the user. If a hub
 * is slow, the user can choose another one, and the late response of the first hub must then be
 * ignored.
 */

/** The newest request, or null if its response is no longer wanted. */
let newestRequest: Promise<unknown> | null = null

/** True if somebody has signed in since the page was loaded. It may be another user than before. */
export const hasSignedIn = ref(false)

/** Thrown in place of a response that the user doesn't wait for any more. */
export class SignInAborted extends Error {
  constructor() {
    super('The page was left before the response arrived')
  }
}

/**
 * Awaits a request that signs in, registers or pairs. Throws `SignInAborted` if the user has left
 * the screen or started another such request meanwhile.
 */
export async function unlessAborted<T>(answer: Promise<T>): Promise<T> {
  newestRequest = answer
  await answer.catch(() => {})
  if (newestRequest !== answer) throw new SignInAborted()
  newestRequest = null
  const response = await answer
  hasSignedIn.value = true
  return response
}

/**
 * Ignores the response to the newest request. Call this when the user leaves the screen or dialog
 * that has sent the request.
 */
export const abortSignIn = () => void (newestRequest = null)

export const isSigningIn = () => newestRequest !== null
