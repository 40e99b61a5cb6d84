import type { HeldCall } from './heldCall'
import type { CallPerson } from './types'

const UNKNOWN = 'Unknown'

type Named = Pick<HeldCall, 'record' | 'isOutgoing' | 'targetName'>

export const otherParticipant = ({ record, isOutgoing }: Named): CallPerson | null =>
  (isOutgoing ? record?.callee : record?.caller) ?? null

/** Who is at the other end. A wall panel has no record of a person. */
export function nameOfCall(call: Named): string {
  const { fullName, username } = otherParticipant(call) ?? {}
  return fullName || username || call.targetName || call.record?.calleeId || UNKNOWN
}

/** Initials of the first and the last word: whoever calls is known by the family name, too. */
export function callInitials(name: string): string {
  const words = name.split(' ').filter(Boolean)
  if (words.length === 0 || name === UNKNOWN) return '?'
  const shown = words.length > 1 ? [words[0]!, words.at(-1)!] : words
  return shown
    .map((word) => [...word][0])
    .join('')
    .toUpperCase()
}
