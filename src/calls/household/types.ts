import type { SessionDescription } from '../voiceLink'

export interface CallPerson {
  fullName?: string | null
  username?: string | null
  avatarImageId?: string | null
}

export type CallType = 'audio' | 'video'

/** The hub's record of a call between two users, or from a user to a wall panel. */
export interface PeopleCall {
  id: string
  callerId: string
  calleeId: string
  caller?: CallPerson | null
  /** Missing if a wall panel is called. */
  callee?: CallPerson | null
  type: CallType
}

export type CallSignal =
  | { type: 'offer' | 'answer'; data: SessionDescription }
  | { type: 'ice-candidate'; data: RTCIceCandidateInit }
