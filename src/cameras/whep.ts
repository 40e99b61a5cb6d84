import { onScopeDispose, readonly, ref } from 'vue'
import { apiPath } from '@/core/apiPath'
import { hubFileUrl } from '@/core/hubFileUrl'
import { publicServices } from '@/core/publicServices'
import { apiJson } from '@/core/transport'
import { closeMicrophone } from '@/media/audio/microphone'

export interface StreamSource {
  whepUrl: string
  iceServers?: RTCIceServer[]
}

interface StreamEndpoints {
  registered?: boolean
  endpoints?: Partial<StreamSource>
}

/**
 * The ICE servers to use if the hub names none. They are only needed when the app is outside the
 * home's network.
 */
export const defaultIceServers = publicServices.iceServers.slice(0, 1)

const GATHERING_MS = 2000
const RECONNECT_DELAY_MS = 500

export async function findStream(cameraId: string | number): Promise<StreamSource> {
  const path = apiPath`/cameras/${cameraId}/go2rtc/endpoints`
  const answer = await apiJson<StreamEndpoints | null>(path)
  const { whepUrl, iceServers } = answer?.endpoints ?? {}
  if (!answer?.registered || !whepUrl) throw new Error('Camera not registered with go2rtc')
  return { whepUrl, iceServers }
}

/** One attempt to connect, with everything that has to be closed after it. */
interface Attempt {
  peer?: RTCPeerConnection
  microphone?: MediaStream
  abort: AbortController
}

/**
 * Receives one live stream by the WHEP protocol: it sends an offer with its ICE candidates, and the
 * stream server responds with an answer. The connection is closed when the component is unmounted.
 * Responses that arrive later are ignored.
 */
export function useWhepStream(options: {
  source: () => Promise<StreamSource>
  /**
   * Opens the microphone, for doorphones. The microphone is closed together with the connection. To
   * keep the microphone off at first, return an empty stream. `enableMicrophone` later calls this
   * function again, and adds the user's voice to the same connection.
   */
  openMicrophone?: () => Promise<MediaStream | undefined>
  /** Called for each track, with a stream of all tracks so far. */
  onStream: (stream: MediaStream) => void
  onConnected?: () => void
  onDisconnected?: () => void
  onError?: (message: string) => void
  logTag: string
}) {
  const connecting = ref(false)
  const connected = ref(false)
  const error = ref<string | null>(null)

  /** The current attempt. A new attempt aborts the one before. */
  let attempt: Attempt | null = null
  let reconnectTimer: ReturnType<typeof setTimeout> | undefined

  function release() {
    clearTimeout(reconnectTimer)
    attempt?.abort.abort()
    attempt?.peer?.close()
    closeMicrophone(attempt?.microphone)
    attempt = null
    connecting.value = false
    connected.value = false
  }

  function fail(message: string) {
    release()
    error.value = message
    options.onError?.(message)
  }

  /** Returns whether the connection was negotiated. The picture arrives a moment later. */
  async function connect(): Promise<boolean> {
    if (connecting.value || connected.value) return connected.value
    release()
    const newAttempt: Attempt = { abort: new AbortController() }
    const { signal } = newAttempt.abort
    attempt = newAttempt
    connecting.value = true
    error.value = null
    try {
      const { whepUrl, iceServers } = await options.source()
      signal.throwIfAborted()
      newAttempt.microphone = await options.openMicrophone?.()
      // If the connection was closed while the browser asked the user to allow the microphone,
      // close the microphone again.
      if (signal.aborted) closeMicrophone(newAttempt.microphone)
      signal.throwIfAborted()
      newAttempt.peer = openPeer(iceServers ?? defaultIceServers, newAttempt.microphone)
      await negotiate(newAttempt.peer, whepUrl, signal)
      return true
    } catch (reason) {
      if (signal.aborted) return false
      console.error(`[${options.logTag}] Connection failed:`, reason)
      fail((reason as Error).message || 'Connection failed')
      return false
    }
  }

  function openPeer(iceServers: RTCIceServer[], microphone?: MediaStream) {
    const peer = new RTCPeerConnection({ iceServers, iceCandidatePoolSize: 10 })
    peer.addTransceiver('video', { direction: 'recvonly' })
    const voice = microphone?.getAudioTracks()[0]
    if (voice) peer.addTransceiver(voice, { direction: 'sendrecv', streams: [microphone] })
    else peer.addTransceiver('audio', { direction: microphone ? 'sendrecv' : 'recvonly' })
    // Don't use the event's own streams: some stream servers send picture and sound as two streams,
    // and others name none.
    const stream = new MediaStream()
    peer.ontrack = ({ track }) => {
      stream.addTrack(track)
      options.onStream(stream)
    }
    peer.onconnectionstatechange = () => {
      const state = peer.connectionState
      if (state === 'connected') {
        connected.value = true
        connecting.value = false
        error.value = null
        options.onConnected?.()
      } else if (state === 'disconnected') {
        connected.value = false
        options.onDisconnected?.()
      } else if (state === 'failed') fail('Connection failed')
    }
    return peer
  }

  /** Opens the microphone if it was kept off when the stream began. */
  async function enableMicrophone() {
    const currentAttempt = attempt
    // Without a peer, there is no connection to which the user's voice could be added. If `connect`
    // is still running, it opens the microphone itself.
    if (!currentAttempt?.peer) return
    const microphone = await options.openMicrophone?.()
    if (currentAttempt !== attempt) return closeMicrophone(microphone)
    currentAttempt.microphone = microphone
    const [, audioTransceiver] = currentAttempt.peer.getTransceivers()
    await audioTransceiver!.sender.replaceTrack(microphone?.getAudioTracks()[0] ?? null)
  }

  /** Returns the number of frames received, or undefined if the browser doesn't report it. */
  async function countFrames(): Promise<number | undefined> {
    const [videoTransceiver] = attempt?.peer?.getTransceivers() ?? []
    for (const report of (await videoTransceiver?.receiver.getStats())?.values() ?? []) {
      if (report.type === 'inbound-rtp') return report.framesDecoded
    }
  }

  function disconnect() {
    release()
    error.value = null
  }

  function reconnect() {
    disconnect()
    // Show that the player is connecting during the delay too. Otherwise, the button "Connect"
    // would appear for half a second.
    connecting.value = true
    reconnectTimer = setTimeout(() => {
      connecting.value = false
      void connect()
    }, RECONNECT_DELAY_MS)
  }

  onScopeDispose(disconnect)

  return {
    connecting: readonly(connecting),
    connected: readonly(connected),
    error,
    connect,
    disconnect,
    reconnect,
    enableMicrophone,
    countFrames,
  }
}

async function negotiate(peer: RTCPeerConnection, whepUrl: string, signal: AbortSignal) {
  const address = hubFileUrl(whepUrl)
  if (!address) throw new Error('The hub sent no valid stream address')
  await peer.setLocalDescription(await peer.createOffer())
  await waitForCandidates(peer, signal)
  // This request goes directly to the stream server, so it must not contain the hub's credential.
  const response = await fetch(address, {
    method: 'POST',
    headers: { 'Content-Type': 'application/sdp' },
    body: peer.localDescription!.sdp,
    credentials: 'omit',
    signal,
  })
  if (!response.ok) throw new Error(`WHEP request failed: ${response.status}`)
  const sdp = await response.text()
  signal.throwIfAborted()
  await peer.setRemoteDescription({ type: 'answer', sdp })
}

/**
 * Waits until all ICE candidates are found, but no longer than two seconds. Candidates that are
 * found after that are never sent to the stream server.
 */
function waitForCandidates(peer: RTCPeerConnection, signal: AbortSignal): Promise<void> {
  if (peer.iceGatheringState === 'complete') return Promise.resolve()
  return new Promise((resolve) => {
    const done = () => {
      clearTimeout(timer)
      peer.onicegatheringstatechange = null
      resolve()
    }
    const timer = setTimeout(done, GATHERING_MS)
    signal.addEventListener('abort', done, { once: true })
    peer.onicegatheringstatechange = () => peer.iceGatheringState === 'complete' && done()
  })
}
