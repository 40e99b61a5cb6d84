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
  /** Called when the connection's state changes, or when a channel opens or closes. */
  onChange: () => void
  onMessage: (channel: string, message: unknown) => void
}

export type RelayPeer = ReturnType<typeof createRelayPeer>

/** A WebRTC connection to a hub, with its data channels. After `close`, it emits no more events. */
export function createRelayPeer(iceServers: RTCIceServer[], events: PeerEvents) {
  const connection = new RTCPeerConnection({ iceServers })
  const channels = new Map<string, RTCDataChannel>()
  /**
   * ICE candidates that arrived before the hub's WebRTC answer. They are kept here, because the
   * connection accepts candidates only after the answer.
   */
  let earlyCandidates: RTCIceCandidateInit[] = []
  let isClosed = false

  connection.onicecandidate = ({ candidate }) => {
    if (candidate && !isClosed) events.onCandidate(candidate.toJSON())
  }
  connection.onconnectionstatechange = notifyChange
  connection.ondatachannel = ({ channel }) => addChannel(channel)
  for (const label of relayChannels) {
    addChannel(connection.createDataChannel(label, { ordered: label === 'request' }))
  }

  function notifyChange() {
    if (!isClosed) events.onChange()
  }

  function addChannel(channel: RTCDataChannel) {
    const { label } = channel
    channel.onopen = () => {
      console.log(`[WebRTC] Data channel ${label} opened`)
      channels.set(label, channel)
      notifyChange()
    }
    channel.onclose = () => {
      console.log(`[WebRTC] Data channel ${label} closed`)
      if (channels.get(label) === channel) channels.delete(label)
      notifyChange()
    }
    channel.onerror = ({ error }) => {
      if (!isClosed) console.error(`[WebRTC] Data channel ${label} error:`, error)
    }
    channel.onmessage = ({ data }) => {
      if (!isClosed) parseMessage(label, data)
    }
  }

  function parseMessage(label: string, data: unknown) {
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

  async function acceptAnswer(answer: RTCSessionDescriptionInit) {
    await connection.setRemoteDescription(answer)
    const candidates = earlyCandidates
    earlyCandidates = []
    for (const candidate of candidates) await connection.addIceCandidate(candidate)
  }

  async function addCandidate(candidate: RTCIceCandidateInit) {
    if (connection.remoteDescription) await connection.addIceCandidate(candidate)
    else earlyCandidates.push(candidate)
  }

  const isOpen = (label: RelayChannel) => channels.get(label)?.readyState === 'open'

  return {
    createOffer,
    acceptAnswer,
    addCandidate,
    isOpen,
    state: () => connection.connectionState,
    send: (label: RelayChannel, message: object) =>
      channels.get(label)?.send(JSON.stringify(message)),
    close() {
      isClosed = true
      channels.clear()
      connection.close()
    },
  }
}
