import { publicServices } from '@/core/publicServices'
import { closeMicrophone, openMicrophone, microphoneErrorText } from '@/media/audio/microphone'
import { startTalk } from './talks'

/*
 * The microphone and the WebRTC connection of calls between users and wall panels. The stores of
 * these calls send the offers, answers and candidates. Calls at the door are in `IntercomPlayer`.
 */

/**
 * STUN servers, for calls between different networks. Two devices in the same home find each other
 * without a server.
 */
export const callIceServers = publicServices.iceServers

export interface SessionDescription {
  type: RTCSdpType
  sdp?: string
}

export interface VoiceLinkOptions {
  /** Also sends the camera's picture, if there is a camera. */
  video?: boolean
  /** Called for each ICE candidate of this device. Send it to the other side. */
  onCandidate: (candidate: RTCIceCandidateInit) => void
  /**
   * Called when the other side adds a track. `stream` is the same object each time, with all tracks
   * so far.
   */
  onStream?: (stream: MediaStream) => void
  onConnected?: () => void
  /** Called when the connection is lost for good. The link has closed itself by then. */
  onLost: () => void
}

export type VoiceLink = ReturnType<typeof createVoiceLink>

/**
 * Creates the connection for one call. The microphone stays closed until `open`, `offer` or
 * `answer` is called.
 * `close` may be called at any time. If `open`, `offer` or `answer` is still running then, it
 * resolves to undefined, and the microphone is closed as soon as the browser has opened it.
 */
export function createVoiceLink(options: VoiceLinkOptions) {
  let peer: RTCPeerConnection | undefined
  let microphone: MediaStream | undefined
  let connectionPromise: Promise<RTCPeerConnection> | undefined
  let remoteStream: MediaStream | undefined
  let isClosed = false
  let isOnHold = false
  /** The kinds of tracks that the user has turned off: audio, video or both. */
  const mutedKinds = new Set<string>()
  let endTalk = () => {}
  let resolveRemoteReady = () => {}
  const remoteReady = new Promise<void>((resolve) => (resolveRemoteReady = resolve))

  async function openConnection(): Promise<RTCPeerConnection> {
    if (isClosed) throw new Error('The call has ended')
    const { video = false } = options
    isOnHold = false
    // Put other calls on hold before the microphone is open, because users speak as soon as they
    // have answered.
    endTalk = startTalk((onHold) => {
      isOnHold = onHold
      updateTracks()
    })
    const stream = await openDevices(video).catch((error: unknown) => {
      endTalk()
      throw new Error(microphoneErrorText(error), { cause: error })
    })
    microphone = stream
    if (isClosed) {
      closeMicrophone(stream)
      throw new Error('The call has ended')
    }
    updateTracks()
    peer = new RTCPeerConnection({ iceServers: callIceServers })
    peer.onicecandidate = ({ candidate }) => candidate && options.onCandidate(candidate)
    peer.ontrack = ({ streams: [sentStream], track }) => {
      const stream = (remoteStream ??= new MediaStream())
      for (const sentTrack of sentStream?.getTracks() ?? [track]) stream.addTrack(sentTrack)
      updateTracks()
      options.onStream?.(stream)
    }
    peer.onconnectionstatechange = onConnectionState
    for (const track of stream.getTracks()) peer.addTrack(track, stream)
    return peer
  }

  async function openDevices(video: boolean): Promise<MediaStream> {
    try {
      return await openMicrophone({ audio: true, video })
    } catch (error) {
      // Without a camera, the call is possible all the same: the other side only needs the sound.
      if (!video || isClosed) throw error
      return openMicrophone({ audio: true })
    }
  }

  function updateTracks() {
    for (const track of microphone?.getTracks() ?? []) {
      track.enabled = !isOnHold && !mutedKinds.has(track.kind)
    }
    for (const track of remoteStream?.getTracks() ?? []) track.enabled = !isOnHold
  }

  function onConnectionState() {
    const state = peer?.connectionState
    if (state === 'connected') options.onConnected?.()
    if (state !== 'failed' && state !== 'closed') return
    close()
    options.onLost()
  }

  /**
   * Opens the connection, or returns the open one. After a failure it can be called again, because
   * the user may allow the microphone at the second attempt.
   */
  const openOnce = () =>
    (connectionPromise ??= openConnection().catch((error: unknown) => {
      connectionPromise = undefined
      throw error
    }))

  /**
   * Runs `step` with the open connection. If the link is closed meanwhile, returns undefined
   * instead of throwing.
   */
  async function unlessClosed<T>(
    step: (peer: RTCPeerConnection) => T | Promise<T>,
  ): Promise<T | undefined> {
    try {
      const result = await step(await openOnce())
      return isClosed ? undefined : result
    } catch (error) {
      if (isClosed) return undefined
      throw error
    }
  }

  async function applyLocalDescription(
    peer: RTCPeerConnection,
    description: RTCSessionDescriptionInit,
  ) {
    await peer.setLocalDescription(description)
    const { type, sdp } = peer.localDescription!
    return { type, sdp } satisfies SessionDescription
  }

  async function applyRemoteDescription(peer: RTCPeerConnection, description: SessionDescription) {
    await peer.setRemoteDescription(description)
    resolveRemoteReady()
  }

  function close() {
    isClosed = true
    if (peer) peer.onconnectionstatechange = peer.onicecandidate = peer.ontrack = null
    peer?.close()
    closeMicrophone(microphone)
    closeMicrophone(remoteStream)
    endTalk()
  }

  return {
    /**
     * Opens the microphone. Only needed if the user answers before the other side's offer has
     * arrived, because `answer` opens it too.
     */
    open: () => unlessClosed(() => {}),
    isOpen: () => peer !== undefined && !isClosed,
    offer: () =>
      unlessClosed(async (peer) => applyLocalDescription(peer, await peer.createOffer())),
    /** Returns the answer to an offer. The other side can send further offers during the call. */
    answer: (offer: SessionDescription) =>
      unlessClosed(async (peer) => {
        await applyRemoteDescription(peer, offer)
        return applyLocalDescription(peer, await peer.createAnswer())
      }),
    /** Takes the other side's answer to the offer that this device has made. */
    async takeAnswer(answer: SessionDescription) {
      if (peer) await unlessClosed((peer) => applyRemoteDescription(peer, answer))
    },
    /**
     * Adds an ICE candidate of the other side. If the other side's offer or answer hasn't arrived
     * yet, this waits for it, because the browser refuses earlier candidates.
     */
    async addCandidate(candidate: RTCIceCandidateInit) {
      await remoteReady
      await unlessClosed((peer) => peer.addIceCandidate(candidate))
    },
    /** Turns the microphone or camera off or on again. Returns true if it is off now. */
    toggle(kind: 'audio' | 'video'): boolean {
      if (!microphone?.getTracks().some((track) => track.kind === kind)) return false
      if (!mutedKinds.delete(kind)) mutedKinds.add(kind)
      updateTracks()
      return mutedKinds.has(kind)
    },
    close,
  }
}
