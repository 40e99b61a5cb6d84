import type { Description } from '../voiceLink'

export interface CallPerson {
  fullName?: string | null
  username?: string | null
  avatarImageId?: string | null
}

export type CallType = 'audio' | 'video'

/** A call between two people, or from a person to a wall panel, as the hub describes it. */
export interface PeopleCall {
  id: string
  callerId: string
  calleeId: string
  caller?: CallPerson | null
  /** None for a wall panel. */
  callee?: CallPerson | null
  type: CallType
}

export type CallSignal =
  | { type: 'offer' | 'answer'; data: Description }
  | { type: 'ice-candidate'; data: RTCIceCandidateInit }
