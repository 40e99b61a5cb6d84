import type { LocalCall } from './localCall'
import type { CallPerson } from './types'

const UNKNOWN = 'Unknown'

type CallNames = Pick<LocalCall, 'record' | 'isOutgoing' | 'targetName'>

export const otherParticipant = ({ record, isOutgoing }: CallNames): CallPerson | null =>
  (isOutgoing ? record?.callee : record?.caller) ?? null

/**
 * Returns the name of the other side. For a wall panel this is `targetName`, because the hub only
 * sends records of users.
 */
export function nameOfCall(call: CallNames): string {
  const { fullName, username } = otherParticipant(call) ?? {}
  return fullName || username || call.targetName || call.record?.calleeId || UNKNOWN
}

/** Returns the initials of the first and the last word, so that the family name is included. */
export function callInitials(name: string): string {
  const words = name.split(' ').filter(Boolean)
  if (words.length === 0 || name === UNKNOWN) return '?'
  const initialWords = words.length > 1 ? [words[0]!, words.at(-1)!] : words
  return initialWords
    .map((word) => [...word][0])
    .join('')
    .toUpperCase()
}
