import { shallowReactive } from 'vue'
import { createVoiceLink, type Description, type VoiceLink } from '../voiceLink'
import type { CallType, PeopleCall } from './types'

/** What never led to a connection ends by itself: its end may have been told while nobody heard. */
const CONNECT_WITHIN_MS = 120_000

export interface HeldCall {
  /** None until the hub has given an outgoing call its id. */
  record: PeopleCall | null
  status: 'calling' | 'ringing' | 'active'
  readonly isOutgoing: boolean
  /** The name to be shown while no record says who it is. */
  targetName: string | null
  /** The other side has this side's offer or answer, and can make use of candidates. */
  isAsked: boolean
  /** Since when people talk. */
  since: number
  pendingOffer: Description | null
  remoteStream: MediaStream | null
  isMuted: boolean
  isVideoOff: boolean
  /** Ways to this device that the other side can't be told yet. */
  readonly candidates: RTCIceCandidateInit[]
  readonly link: VoiceLink
  /** Lets go of the microphone and the connection. */
  release: () => void
}

interface Options {
  type: CallType
  record?: PeopleCall
  targetName?: string | null
  pendingOffer?: Description | null
  onCandidate: (call: HeldCall) => void
  onLost: (call: HeldCall) => void
}

export function holdCall(options: Options): HeldCall {
  const { type, record = null, targetName = null, pendingOffer = null } = options
  const link = createVoiceLink({
    video: type === 'video',
    onCandidate(candidate) {
      call.candidates.push(candidate)
      options.onCandidate(call)
    },
    onStream: (stream) => (call.remoteStream = stream),
    onConnected: () => clearTimeout(limit),
    onLost: () => options.onLost(call),
  })
  const limit = setTimeout(() => options.onLost(call), CONNECT_WITHIN_MS)
  const call: HeldCall = shallowReactive({
    record,
    status: record ? 'ringing' : 'calling',
    isOutgoing: !record,
    targetName,
    isAsked: false,
    since: 0,
    pendingOffer,
    remoteStream: null,
    isMuted: false,
    isVideoOff: false,
    candidates: [],
    link,
    release() {
      clearTimeout(limit)
      link.close()
    },
  })
  return call
}
