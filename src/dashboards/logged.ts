/** Logs a failure and leaves it to the caller, who still holds what was typed. */
export async function logged<T>(message: string, run: () => Promise<T>): Promise<T> {
  try {
    return await run()
  } catch (reason) {
    console.error(message, reason)
    throw reason
  }
}
