/**
 * The relay's data channels, in the order in which they are created. Only `request` keeps its
 * messages in order.
 */
export const relayChannels = [
  'request',
  'status',
  'upload',
  'download',
  'camera_image_push',
] as const
export type RelayChannel = (typeof relayChannels)[number]

interface PeerEvents {
  onCandidate: (candidate: RTCIceCandidateInit) => void
  /** The connection's state changed, or a channel opened or closed. */
  onChange: () => void
  onMessage: (channel: string, message: unknown) => void
}

export type RelayPeer = ReturnType<typeof createRelayPeer>

/** A WebRTC connection to a hub, with its data channels. After `close`, it emits no more events. */
export function createRelayPeer(iceServers: RTCIceServer[], events: PeerEvents) {
  const connection = new RTCPeerConnection({ iceServers })
  const channels = new Map<string, RTCDataChannel>()
  /**
   * ICE candidates that arrived before the hub's WebRTC answer. They can only be added after it.
   */
  let early: RTCIceCandidateInit[] = []
  let closed = false

  connection.onicecandidate = ({ candidate }) => {
    if (candidate && !closed) events.onCandidate(candidate.toJSON())
  }
  connection.onconnectionstatechange = changed
  connection.ondatachannel = ({ channel }) => adopt(channel)
  for (const label of relayChannels) {
    adopt(connection.createDataChannel(label, { ordered: label === 'request' }))
  }

  function changed() {
    if (!closed) events.onChange()
  }

  function adopt(channel: RTCDataChannel) {
    const { label } = channel
    channel.onopen = () => {
      console.log(`[WebRTC] Data channel ${label} opened`)
      channels.set(label, channel)
      changed()
    }
    channel.onclose = () => {
      console.log(`[WebRTC] Data channel ${label} closed`)
      if (channels.get(label) === channel) channels.delete(label)
      changed()
    }
    channel.onerror = ({ error }) => {
      if (!closed) console.error(`[WebRTC] Data channel ${label} error:`, error)
    }
    channel.onmessage = ({ data }) => {
      if (!closed) hear(label, data)
    }
  }

  function hear(label: string, data: unknown) {
    let message: unknown
    try {
      message = JSON.parse(String(data))
    } catch (error) {
      console.error('[WebRTC] Failed to parse data channel message:', error)
      return
    }
    events.onMessage(label, message)
  }

  async function createOffer(): Promise<RTCSessionDescriptionInit> {
    await connection.setLocalDescription(await connection.createOffer())
    const { type, sdp } = connection.localDescription!
    return { type, sdp }
  }

  async function takeAnswer(answer: RTCSessionDescriptionInit) {
    await connection.setRemoteDescription(answer)
    const waiting = early
    early = []
    for (const candidate of waiting) await connection.addIceCandidate(candidate)
  }

  async function addCandidate(candidate: RTCIceCandidateInit) {
    if (connection.remoteDescription) await connection.addIceCandidate(candidate)
    else early.push(candidate)
  }

  const isOpen = (label: RelayChannel) => channels.get(label)?.readyState === 'open'

  return {
    createOffer,
    takeAnswer,
    addCandidate,
    isOpen,
    state: () => connection.connectionState,
    send: (label: RelayChannel, message: object) =>
      channels.get(label)?.send(JSON.stringify(message)),
    close() {
      closed = true
      channels.clear()
      connection.close()
    },
  }
}
