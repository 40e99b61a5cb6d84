import { shallowReactive } from 'vue'
import { createVoiceLink, type SessionDescription, type VoiceLink } from '../voiceLink'
import type { CallType, PeopleCall } from './types'

/**
 * A call that isn't connected after this time is ended, because the event for its end may have been
 * missed.
 */
const CONNECT_WITHIN_MS = 120_000

export interface LocalCall {
  /** Null until the hub has given an outgoing call its id. */
  record: PeopleCall | null
  status: 'calling' | 'ringing' | 'active'
  readonly isOutgoing: boolean
  /** The name of the called user or panel, shown as long as `record` has no name. */
  targetName: string | null
  /**
   * True once this device's offer or answer was sent. Before that, the other side can't use this
   * device's ICE candidates, so they are kept in `candidates`.
   */
  canSendCandidates: boolean
  /** The timestamp at which the call was answered. */
  answeredAt: number
  pendingOffer: SessionDescription | null
  remoteStream: MediaStream | null
  isMuted: boolean
  isVideoOff: boolean
  /** ICE candidates of this device that weren't sent yet. */
  readonly candidates: RTCIceCandidateInit[]
  readonly link: VoiceLink
  /** Closes the microphone and the connection. */
  release: () => void
}

interface LocalCallOptions {
  type: CallType
  record?: PeopleCall
  targetName?: string | null
  pendingOffer?: SessionDescription | null
  onCandidate: (call: LocalCall) => void
  onLost: (call: LocalCall) => void
}

export function createLocalCall(options: LocalCallOptions): LocalCall {
  const { type, record = null, targetName = null, pendingOffer = null } = options
  const link = createVoiceLink({
    video: type === 'video',
    onCandidate(candidate) {
      call.candidates.push(candidate)
      options.onCandidate(call)
    },
    onStream: (stream) => (call.remoteStream = stream),
    onConnected: () => clearTimeout(connectTimeout),
    onLost: () => options.onLost(call),
  })
  const connectTimeout = setTimeout(() => options.onLost(call), CONNECT_WITHIN_MS)
  const call: LocalCall = shallowReactive({
    record,
    status: record ? 'ringing' : 'calling',
    isOutgoing: !record,
    targetName,
    canSendCandidates: false,
    answeredAt: 0,
    pendingOffer,
    remoteStream: null,
    isMuted: false,
    isVideoOff: false,
    candidates: [],
    link,
    release() {
      clearTimeout(connectTimeout)
      link.close()
    },
  })
  return call
}
