import { MediaStream, MediaStreamTrack, RTCPeerConnection, useOPUS, useVP8 } from 'werift'
import type { SessionDescription } from '@/calls/voiceLink'
import type { Hub } from '../hub'
import { withoutLocalNames } from '../sdp'

const ECHO_MS = 800

/**
 * Answers a call in place of a user or wall panel that isn't connected. The callers hear their own
 * voice as an echo.
 */
export async function answerWithEcho(hub: Hub, offer: SessionDescription, onLost: () => void) {
  const peer = new RTCPeerConnection({
    iceServers: [],
    // With ICE-lite, the hub waits for the browser to connect. The hub can't open the connection,
    // because browsers hide their address behind a `.local` name.
    iceLite: true,
    codecs: { audio: [useOPUS()], video: [useVP8()] },
  })
  peer.connectionStateChange.subscribe((state) => {
    if (state === 'failed' || state === 'closed') onLost()
  })
  const voice = new MediaStreamTrack({ kind: 'audio' })
  peer.addTrack(voice, new MediaStream([voice]))
  peer.onTrack.subscribe((track) => {
    if (track.kind !== 'audio') return
    track.onReceiveRtp.subscribe((packet) =>
      hub.after(ECHO_MS, () => {
        if (peer.connectionState === 'connected') voice.writeRtp(packet)
      }),
    )
  })
  await peer.setRemoteDescription({ type: 'offer', sdp: withoutLocalNames(offer.sdp ?? '') })
  await peer.setLocalDescription(await peer.createAnswer())
  const answer: SessionDescription = { type: 'answer', sdp: peer.localDescription!.sdp }
  return { answer, close: () => void peer.close() }
}
