import { publicServices } from '@/core/publicServices'
import { closeMicrophone, openMicrophone, whyNoMicrophone } from '@/media/audio/microphone'
import { takeFloor } from './floor'

/*
 * The one place that holds a peer connection and an open microphone for a call. How offers, answers
 * and candidates travel is its user's business.
 */

/** Two devices at home find each other without: these are for whoever calls from elsewhere. */
export const callIceServers = publicServices.iceServers

export interface Description {
  type: RTCSdpType
  sdp?: string
}

export interface VoiceLinkOptions {
  /** Sends the camera's picture, too. */
  video?: boolean
  /** A way to this device, for the other side. */
  onCandidate: (candidate: RTCIceCandidateInit) => void
  /** One stream with all that the other side sends; told again when more was added to it. */
  onStream?: (stream: MediaStream) => void
  onConnected?: () => void
  /** The other side is gone for good. The link has closed itself by then. */
  onLost: () => void
}

export type VoiceLink = ReturnType<typeof createVoiceLink>

/**
 * Nothing is opened before `open`, `offer` or `answer`. After `close`, which may come at any time,
 * whatever was still on its way is let go of, and what was asked for answers undefined.
 */
export function createVoiceLink(options: VoiceLinkOptions) {
  let peer: RTCPeerConnection | undefined
  let microphone: MediaStream | undefined
  let opening: Promise<RTCPeerConnection> | undefined
  let heard: MediaStream | undefined
  let isClosed = false
  let isHeld = false
  /** What this side has turned off by itself. */
  const off = new Set<string>()
  let leaveFloor = () => {}
  let remoteIsKnown = () => {}
  const remoteKnown = new Promise<void>((resolve) => (remoteIsKnown = resolve))

  async function begin(): Promise<RTCPeerConnection> {
    if (isClosed) throw new Error('The call has ended')
    const { video = false } = options
    isHeld = false
    // Before the microphone is open: people speak as soon as they have answered.
    leaveFloor = takeFloor((held) => {
      isHeld = held
      switchTracks()
    })
    const stream = await openMicrophone({ audio: true, video }).catch((error: unknown) => {
      leaveFloor()
      const wanted = video ? 'microphone and camera' : undefined
      throw new Error(whyNoMicrophone(error, wanted), { cause: error })
    })
    microphone = stream
    if (isClosed) {
      closeMicrophone(stream)
      throw new Error('The call has ended')
    }
    switchTracks()
    peer = new RTCPeerConnection({ iceServers: callIceServers })
    peer.onicecandidate = ({ candidate }) => candidate && options.onCandidate(candidate)
    peer.ontrack = ({ streams: [sent], track }) => {
      const stream = (heard ??= new MediaStream())
      for (const one of sent?.getTracks() ?? [track]) stream.addTrack(one)
      switchTracks()
      options.onStream?.(stream)
    }
    peer.onconnectionstatechange = follow
    for (const track of stream.getTracks()) peer.addTrack(track, stream)
    return peer
  }

  function switchTracks() {
    for (const track of microphone?.getTracks() ?? []) {
      track.enabled = !isHeld && !off.has(track.kind)
    }
    for (const track of heard?.getTracks() ?? []) track.enabled = !isHeld
  }

  function follow() {
    const state = peer?.connectionState
    if (state === 'connected') options.onConnected?.()
    if (state !== 'failed' && state !== 'closed') return
    close()
    options.onLost()
  }

  /** Whoever refused the microphone can think better of it. */
  const opened = () =>
    (opening ??= begin().catch((error: unknown) => {
      opening = undefined
      throw error
    }))

  /** What fails only because the link was closed meanwhile is no failure. */
  async function unlessClosed<T>(
    step: (peer: RTCPeerConnection) => T | Promise<T>,
  ): Promise<T | undefined> {
    try {
      const result = await step(await opened())
      return isClosed ? undefined : result
    } catch (error) {
      if (isClosed) return undefined
      throw error
    }
  }

  async function describe(peer: RTCPeerConnection, made: RTCSessionDescriptionInit) {
    await peer.setLocalDescription(made)
    const { type, sdp } = peer.localDescription!
    return { type, sdp } satisfies Description
  }

  async function takeRemote(peer: RTCPeerConnection, remote: Description) {
    await peer.setRemoteDescription(remote)
    remoteIsKnown()
  }

  function close() {
    isClosed = true
    if (peer) peer.onconnectionstatechange = peer.onicecandidate = peer.ontrack = null
    peer?.close()
    closeMicrophone(microphone)
    closeMicrophone(heard)
    leaveFloor()
  }

  return {
    /** Opens the microphone, for those who do so before there is an offer. */
    open: () => unlessClosed(() => {}),
    isOpen: () => peer !== undefined && !isClosed,
    offer: () => unlessClosed(async (peer) => describe(peer, await peer.createOffer())),
    /** Takes an offer, the first or a later one, and makes the answer to it. */
    answer: (offer: Description) =>
      unlessClosed(async (peer) => {
        await takeRemote(peer, offer)
        return describe(peer, await peer.createAnswer())
      }),
    /** The other side's answer to this side's offer. */
    async takeAnswer(answer: Description) {
      if (peer) await unlessClosed((peer) => takeRemote(peer, answer))
    },
    /** Candidates may come at any time: they wait until they can be used. */
    async addCandidate(candidate: RTCIceCandidateInit) {
      await remoteKnown
      await unlessClosed((peer) => peer.addIceCandidate(candidate))
    },
    /** Turns what this device sends off or on again; answers whether it is off. */
    toggle(kind: 'audio' | 'video'): boolean {
      if (!microphone?.getTracks().some((track) => track.kind === kind)) return false
      if (!off.delete(kind)) off.add(kind)
      switchTracks()
      return off.has(kind)
    },
    close,
  }
}
