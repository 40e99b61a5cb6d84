/*
 * People sign in, register or pair a device in one way at a time. A slow hub is left for another one,
 * and what it answers then must not turn anybody's home into its own.
 */

/** What was asked last, until it is answered or left. */
let awaited: Promise<unknown> | null = null

/** Raised in place of an answer that nobody waits for any more. */
export class EntryLeft extends Error {
  constructor() {
    super('The page was left before the response arrived')
  }
}

/** Answers what a sign-in, registration or pairing does, unless it was left or another one has begun. */
export async function unlessLeft<T>(answer: Promise<T>): Promise<T> {
  awaited = answer
  await answer.catch(() => {})
  if (awaited !== answer) throw new EntryLeft()
  awaited = null
  return answer
}

/** Screens and dialogs call it when people leave them. */
export const leaveEntry = () => void (awaited = null)

export const isEntering = () => awaited !== null
