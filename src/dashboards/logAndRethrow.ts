/**
 * Logs a failure and throws it again, so that the caller can report it and keep what the user
 * typed.
 */
export async function logAndRethrow<T>(message: string, run: () => Promise<T>): Promise<T> {
  try {
    return await run()
  } catch (reason) {
    console.error(message, reason)
    throw reason
  }
}
