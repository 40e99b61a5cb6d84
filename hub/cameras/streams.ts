import { randomUUID } from 'node:crypto'
import {
  MediaStream,
  MediaStreamTrack,
  RTCPeerConnection,
  type RTCRtpSender,
  RtpHeader,
  RtpPacket,
  useOPUS,
  useVP8,
} from 'werift'
import type { Camera } from '@/cameras/types'
import { readRecording } from '../assets/ivf'
import { viewOf } from '../home/drawings/cameras'
import type { Hub } from '../hub'
import { HubError, type RequestContext } from '../http'
import { withoutLocalNames } from '../sdp'

/*
 * The stream server. Clients connect to it by WebRTC (WHEP), and each viewer gets its own playback
 * of the camera's film.
 */

const FRAMES_PER_SECOND = 12
const VIDEO_CLOCK_RATE = 90_000
const PACKET_BYTES = 1100
const VOICE_CLOCK_RATE = 48_000
/**
 * How long the address of a stream can be used. It has to outlast a call with the doorphone,
 * because a client that loses its connection during the call reconnects with the same address.
 */
const ADDRESS_LIFETIME_MS = 10 * 60_000
const VIEWER_TIMEOUT_MS = 10_000

interface Viewer {
  camera: Camera
  lastHeard: number
  showNextFrame: () => void
  sendVoice: () => void
}

export function cameraStreams(hub: Hub) {
  const addresses = new Map<string, Camera>()
  const viewers = new Map<RTCPeerConnection, Viewer>()
  /**
   * Ids of the cameras in front of which a visitor is standing. Their streams show the visitor and
   * contain a voice.
   */
  const visitedCameras = new Set<string>()

  // Players can't send a sign-in token, so only the random `src` in the address protects the
  // stream.
  hub.publicApi.post('/webrtc', async (call) => {
    const camera = addresses.get(call.req.query('src') ?? '')
    if (!camera) throw new HubError(404, 'There is no such stream')
    if (!camera.connected) throw new HubError(503, 'The camera sends nothing')
    const peer = new RTCPeerConnection({
      iceServers: [],
      // With ICE-lite, the hub waits for the browser to connect. The hub can't open the connection,
      // because browsers hide their address behind a `.local` name.
      iceLite: true,
      codecs: { video: [useVP8()], audio: [useOPUS()] },
    })
    const video = new MediaStreamTrack({ kind: 'video' })
    const audio = new MediaStreamTrack({ kind: 'audio' })
    const stream = new MediaStream([video])
    const sender = peer.addTrack(video, stream)
    // Sends the sound of the camera. During a call with the doorphone, the client also sends the
    // user's voice over this track, but the hub ignores the voice.
    if (camera.hasAudio) peer.addTrack(audio, stream)
    const isVisited = () => visitedCameras.has(camera.cameraId)
    const filmName = () =>
      viewOf(camera.cameraId, isVisited()) + (camera.privacyBlurActive ? '-private' : '')
    const viewer = {
      camera,
      lastHeard: Date.now(),
      showNextFrame: createVideoSender(sender, video, filmName),
      sendVoice: createVoiceSender(audio, isVisited),
    }
    viewers.set(peer, viewer)
    sender.onRtcp.subscribe(() => (viewer.lastHeard = Date.now()))

    const offer = withoutLocalNames(await call.req.text())
    await peer.setRemoteDescription({ type: 'offer', sdp: offer })
    await peer.setLocalDescription(await peer.createAnswer())
    return call.text(peer.localDescription!.sdp, 201, { 'Content-Type': 'application/sdp' })
  })

  function removeViewer(peer: RTCPeerConnection) {
    viewers.delete(peer)
    void peer.close()
  }

  hub.every(1000 / FRAMES_PER_SECOND, () => {
    for (const [peer, { camera, lastHeard, showNextFrame, sendVoice }] of viewers) {
      // Players don't report when they close. So a viewer is removed when it has sent no RTCP
      // packet for `VIEWER_TIMEOUT_MS`.
      if (!camera.connected || Date.now() - lastHeard > VIEWER_TIMEOUT_MS) removeViewer(peer)
      else if (peer.connectionState === 'connected' && !hub.faults.freezeCameras) {
        showNextFrame()
        sendVoice()
      }
    }
  })
  hub.onStop(() => [...viewers.keys()].forEach(removeViewer))

  return {
    visited: visitedCameras,
    /** Returns an address at which the camera's stream can be opened for `ADDRESS_LIFETIME_MS`. */
    addressFor(call: RequestContext, camera: Camera): string {
      const key = randomUUID()
      addresses.set(key, camera)
      hub.after(ADDRESS_LIFETIME_MS, () => addresses.delete(key))
      return `${new URL(call.req.url).origin}/api/webrtc?src=${key}`
    },
  }
}

/** Returns a function that sends the next frame of the film. */
function createVideoSender(
  sender: RTCRtpSender,
  track: MediaStreamTrack,
  getFilmName: () => string,
): () => void {
  const start = Date.now()
  let frames: Buffer[] = []
  let currentFilm = ''
  let nextFrame = 0
  let sequenceNumber = 0
  // A viewer that has lost a frame needs a key frame to continue. Only the first frame of a film is
  // a key frame, so the film starts again.
  sender.onPictureLossIndication.subscribe(() => (nextFrame = 0))

  return () => {
    if (getFilmName() !== currentFilm || nextFrame === frames.length) {
      currentFilm = getFilmName()
      frames = readRecording(currentFilm).frames
      nextFrame = 0
    }
    const frame = frames[nextFrame++]!
    const timestamp = Math.round(((Date.now() - start) / 1000) * VIDEO_CLOCK_RATE)
    for (let at = 0; at < frame.length; at += PACKET_BYTES) {
      // The first byte is the VP8 payload descriptor. 0x10 marks the start of a frame.
      const payload = Buffer.concat([
        Buffer.from([at === 0 ? 0x10 : 0]),
        frame.subarray(at, at + PACKET_BYTES),
      ])
      const marker = at + PACKET_BYTES >= frame.length
      sequenceNumber = (sequenceNumber + 1) % 0x10000
      track.writeRtp(new RtpPacket(new RtpHeader({ sequenceNumber, timestamp, marker }), payload))
    }
  }
}

/**
 * Returns a function that sends the part of the visitor's speech that is due. Each visit starts
 * with the first word.
 */
function createVoiceSender(track: MediaStreamTrack, isVisited: () => boolean): () => void {
  const start = Date.now()
  const { frames: voiceFrames, frameMs } = readRecording('front-door-voice')
  let sentFrames = 0
  let nextFrame = 0
  let sequenceNumber = 0

  return () => {
    const dueFrames = Math.floor((Date.now() - start) / frameMs)
    if (!isVisited()) {
      sentFrames = dueFrames
      nextFrame = 0
    }
    for (; sentFrames < dueFrames; sentFrames++) {
      const timestamp = (sentFrames * frameMs * VOICE_CLOCK_RATE) / 1000
      sequenceNumber = (sequenceNumber + 1) % 0x10000
      const header = new RtpHeader({ sequenceNumber, timestamp })
      track.writeRtp(new RtpPacket(header, voiceFrames[nextFrame++ % voiceFrames.length]!))
    }
  }
}
