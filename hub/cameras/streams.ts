import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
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
import { viewOf } from '../home/drawings/cameras'
import type { Hub } from '../hub'
import { HubError } from '../http'
import { withoutLocalNames } from '../sdp'

/* The hub's stream server: it answers WHEP offers and plays each viewer a film of its own. */

const FRAMES_A_SECOND = 12
const CLOCK = 90_000
const PACKET_BYTES = 1100
/** How long an address that was given out can be used. */
const ADDRESS_MS = 60_000
const SILENCE_MS = 10_000

interface Viewer {
  camera: Camera
  lastHeard: number
  showNextFrame: () => void
}

export function cameraStreams(hub: Hub) {
  const addresses = new Map<string, Camera>()
  const viewers = new Map<RTCPeerConnection, Viewer>()

  // Players bring no credential: whoever was told the address may watch.
  hub.open.post('/webrtc', async (call) => {
    const camera = addresses.get(call.req.query('src') ?? '')
    if (!camera) throw new HubError(404, 'There is no such stream')
    if (!camera.connected) throw new HubError(503, 'The camera sends nothing')
    const peer = new RTCPeerConnection({
      iceServers: [],
      // The browser looks for the way by itself: it hides where it is to be found.
      iceLite: true,
      codecs: { video: [useVP8()], audio: [useOPUS()] },
    })
    const video = new MediaStreamTrack({ kind: 'video' })
    const stream = new MediaStream([video])
    const sender = peer.addTrack(video, stream)
    if (camera.hasAudio) peer.addTrack(new MediaStreamTrack({ kind: 'audio' }), stream)
    const viewer = { camera, lastHeard: Date.now(), showNextFrame: playTo(sender, video, camera) }
    viewers.set(peer, viewer)
    sender.onRtcp.subscribe(() => (viewer.lastHeard = Date.now()))

    const offer = withoutLocalNames(await call.req.text())
    await peer.setRemoteDescription({ type: 'offer', sdp: offer })
    await peer.setLocalDescription(await peer.createAnswer())
    return call.text(peer.localDescription!.sdp, 201, { 'Content-Type': 'application/sdp' })
  })

  function part(peer: RTCPeerConnection) {
    viewers.delete(peer)
    void peer.close()
  }

  hub.every(1000 / FRAMES_A_SECOND, () => {
    for (const [peer, { camera, lastHeard, showNextFrame }] of viewers) {
      // Players leave without a word.
      if (!camera.connected || Date.now() - lastHeard > SILENCE_MS) part(peer)
      else if (peer.connectionState === 'connected') showNextFrame()
    }
  })
  hub.onStop(() => [...viewers.keys()].forEach(part))

  return {
    /** The address of a camera's stream, good for a while. */
    openTo(camera: Camera): string {
      const key = randomUUID()
      addresses.set(key, camera)
      hub.after(ADDRESS_MS, () => addresses.delete(key))
      return `/api/webrtc?src=${key}`
    },
  }
}

/** Answers what sends the next frame. */
function playTo(sender: RTCRtpSender, track: MediaStreamTrack, camera: Camera): () => void {
  const start = Date.now()
  let film: Buffer[] = []
  let wasPrivate: boolean | undefined
  let next = 0
  let sequenceNumber = 0
  // A viewer who missed the beginning can't make anything of the rest.
  sender.onPictureLossIndication.subscribe(() => (next = 0))

  return () => {
    const isPrivate = camera.privacyBlurActive === true
    if (isPrivate !== wasPrivate || next === film.length) {
      film = readFilm(viewOf(camera.cameraId) + (isPrivate ? '-private' : ''))
      wasPrivate = isPrivate
      next = 0
    }
    const frame = film[next++]!
    const timestamp = Math.round(((Date.now() - start) / 1000) * CLOCK)
    for (let at = 0; at < frame.length; at += PACKET_BYTES) {
      // The first byte tells where a frame begins.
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

const films = new Map<string, Buffer[]>()

/** The frames of a recording in `assets/`; the first one stands by itself. */
function readFilm(name: string): Buffer[] {
  const known = films.get(name)
  if (known) return known
  const file = readFileSync(new URL(`../assets/${name}.ivf`, import.meta.url))
  const frames: Buffer[] = []
  for (let at = 32; at < file.length;) {
    const end = at + 12 + file.readUInt32LE(at)
    frames.push(file.subarray(at + 12, end))
    at = end
  }
  films.set(name, frames)
  return frames
}
