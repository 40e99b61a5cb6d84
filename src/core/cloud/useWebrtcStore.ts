import { until } from '@vueuse/core'
import { defineStore } from 'pinia'
import { io, type Socket } from 'socket.io-client'
import { ref } from 'vue'
import { fetchWithin, isTurnedAway } from '../accounts'
import { latestWins } from '../async'
import { handedIn } from '../handedIn'
import { dispatchHubEvent, setHubLink } from '../hubEvents'
import { getRuntimeConfig, isCloudMode } from '../runtimeConfig'
import { onReturn } from '../onReturn'
import { endSession, onSessionEnd, startSession } from '../session'
import { ApiError, apiJson, parseJsonResponse } from '../transport'
import { useAuthStore } from '../useAuthStore'
import type { User } from '../user'
import { fetchViaWebrtc } from './fetchViaWebrtc'
import { createExchange, userIdOf, type RelayRequest, type RelayResponse } from './relayFrames'
import { createRelayPeer, relayChannels, type RelayChannel, type RelayPeer } from './relayPeer'

/** How long a request waits for a relay that is still opening. */
const OPENING_LIMIT_MS = 15_000
/** A relay that was lost is opened anew: soon, then at growing intervals. */
const REOPEN_AFTER = { first: 2_000, longest: 60_000 }
/** Paces a sender that awaits each chunk. */
const CHUNK_PAUSE_MS = 10

interface RelaySession {
  sessionToken: string
  iceServers: RTCIceServer[]
}

type ChunkHandler = (chunk: unknown) => void

/** The relay: a direct connection to one hub of the cloud account, which the cloud helps to open. */
export const useWebrtcStore = defineStore('webrtc', () => {
  const connected = ref(false)
  const connecting = ref(false)
  const hubId = ref<string | null>(null)
  const takesRequests = ref(false)

  let signalling: Socket | null = null
  let peer: RelayPeer | null = null
  let isReady = false
  let reopening: number | undefined
  let pause = REOPEN_AFTER.first
  /** The hub whose home the other stores hold. */
  let home: string | null = null
  const attempt = latestWins()
  const exchange = createExchange((request) => peer?.send('request', request))
  const chunkHandlers: Record<string, ChunkHandler[]> = { upload: [], download: [] }

  /** Begins to open the relay; `whenOpen` tells when it is up. */
  async function connectToHub(id: string, token: string): Promise<void> {
    if (connecting.value || connected.value) {
      console.log('[WebRTC] Already connecting or connected')
      return
    }
    disconnect()
    if (home !== id) endSession()
    home = id
    hubId.value = id
    connecting.value = true
    const isLatest = attempt()
    // Read now: another hub can be chosen during the request, and must not get the cloud account's token.
    const { wsUrl } = getRuntimeConfig()
    try {
      const session = await createSession(id, token)
      if (isLatest()) openSignalling(wsUrl, id, token, session)
    } catch (error) {
      if (!isLatest()) return
      console.error('[WebRTC] Failed to connect to hub:', error)
      connecting.value = false
      throw error
    }
  }

  function openSignalling(
    wsUrl: string,
    id: string,
    token: string,
    { sessionToken, iceServers }: RelaySession,
  ) {
    const socket = io(wsUrl, {
      auth: { token },
      transports: ['websocket'],
      forceNew: true,
    })
    signalling = socket
    socket.on('connect', () => {
      socket.emit('client:register', { userId: userIdOf(token), sessionToken })
    })
    // Comes again after a drop: the network may be another one, so the peer is made anew.
    socket.on('client:registered', () => {
      openPeer(socket, id, iceServers).catch(signallingFailed)
    })
    socket.on('webrtc:answer', ({ answer }: { answer: RTCSessionDescriptionInit }) => {
      peer?.takeAnswer(answer).catch(signallingFailed)
    })
    socket.on('webrtc:ice-candidate', ({ candidate }: { candidate?: RTCIceCandidateInit }) => {
      if (candidate) peer?.addCandidate(candidate).catch(logSignalling)
    })
    socket.on('connect_error', signallingFailed)
  }

  function signallingFailed(error: unknown) {
    logSignalling(error)
    connecting.value = false
  }

  async function openPeer(socket: Socket, id: string, iceServers: RTCIceServer[]) {
    connecting.value = true
    // A hub that has yet to return itself misses the offer, and nothing tells.
    if (peer) reopenLater()
    closePeer()
    const current = createRelayPeer(iceServers, {
      onCandidate: (candidate) => socket.emit('webrtc:ice-candidate', { hubId: id, candidate }),
      onChange: () => follow(current),
      onMessage: hear,
    })
    peer = current
    socket.emit('webrtc:offer', { hubId: id, offer: await current.createOffer() })
  }

  function follow(current: RelayPeer) {
    const canAsk = current.isOpen('request')
    const state = current.state()
    // The hub hung up, or is out of reach: what is left of the connection leads nowhere.
    if ((takesRequests.value && !canAsk) || state === 'failed') {
      closePeer()
      connecting.value = false
      return reopenLater()
    }
    connected.value = state === 'connected'
    if (!['new', 'connecting'].includes(state)) connecting.value = false
    takesRequests.value = connected.value && canAsk
    setReady(connected.value && relayChannels.every(current.isOpen))
  }

  /** A hub that restarts ends the relay, and nobody touches a page that hangs on a wall. */
  function reopenLater() {
    window.clearTimeout(reopening)
    reopening = window.setTimeout(reopen, pause)
    pause = Math.min(pause * 2, REOPEN_AFTER.longest)
  }

  /** Whoever is back within reception, or needs the home right now, doesn't wait for the next try. */
  function reopenNow() {
    pause = REOPEN_AFTER.first
    if (!connected.value && !connecting.value) void reopen()
  }
  onReturn(reopenNow)
  for (const sign of ['online', 'pointerdown', 'click']) {
    // Before what was tapped asks for anything.
    globalThis.addEventListener?.(sign, reopenNow, { capture: true, passive: true })
  }

  async function reopen() {
    const id = hubId.value
    const token = useAuthStore().cloudAccessToken
    // Outside cloud mode the configured addresses are those of a hub.
    if (!id || !token || !isCloudMode()) return
    await connectToHub(id, token).catch(turnedAway)
    if ((await whenOpen()) || hubId.value !== id) return
    connecting.value = false
    reopenLater()
  }

  async function turnedAway(error: unknown) {
    if (!isTurnedAway(error)) return
    // The account's sign-in has run out: only a new one leads back to the home.
    if (error.status === 401) await useAuthStore().fetchCloudUser()
    if (![403, 404].includes(error.status)) return
    // The home is this person's no longer. The guard leads him on.
    disconnect()
    endSession()
  }

  function setReady(ready: boolean) {
    if (ready === isReady) return
    isReady = ready
    if (ready) {
      pause = REOPEN_AFTER.first
      console.log('[WebRTC] All data channels open and ready')
      void readPerson(peer)
      startSession()
    }
    setHubLink('relay', ready)
  }

  /** The hub knows this person by an account of its own, and the screens go by its role. */
  async function readPerson(current: RelayPeer | null) {
    try {
      const person = await apiJson<User | null>('/auth/me')
      if (peer === current) useAuthStore().user = person
    } catch (error) {
      console.warn('[WebRTC] The hub did not say who is signed in:', error)
    }
  }

  function hear(channel: string, message: unknown) {
    if (channel === 'request') exchange.hear(message as RelayResponse)
    else if (channel === 'status') hearStatus(message)
    else if (channel === 'camera_image_push') announce('hub:camera', message)
    else if (chunkHandlers[channel]) chunkHandlers[channel].forEach((handler) => handler(message))
    else console.warn(`[WebRTC] Unknown channel: ${channel}`)
  }

  async function sendRequest(request: Omit<RelayRequest, 'id'>, slow?: boolean) {
    if (!peer?.isOpen('request')) throw new Error('Request channel not available')
    return exchange.ask(request, slow)
  }

  async function sendChunk(channel: RelayChannel, chunk: object): Promise<void> {
    if (!peer?.isOpen(channel)) throw new Error(`${channel} channel not available`)
    peer.send(channel, chunk)
    await new Promise((resolve) => setTimeout(resolve, CHUNK_PAUSE_MS))
  }

  /** Whether requests can travel. While the relay opens, the answer waits for that, with a limit. */
  async function whenOpen(): Promise<boolean> {
    const isDecided = () => takesRequests.value || !(connecting.value || connected.value)
    if (!isDecided()) await until(isDecided).toBe(true, { timeout: OPENING_LIMIT_MS })
    return takesRequests.value
  }

  onSessionEnd(() => {
    home = null
    const auth = useAuthStore()
    if (isCloudMode() && auth.isCloudAuthenticated) return
    disconnect()
  })

  function closePeer() {
    peer?.close()
    peer = null
    connected.value = false
    takesRequests.value = false
    exchange.abandon('Request channel not available')
    setReady(false)
  }

  function disconnect() {
    attempt.drop()
    window.clearTimeout(reopening)
    closePeer()
    signalling?.close()
    signalling = null
    connecting.value = false
    hubId.value = null
  }

  return {
    connected,
    connecting,
    hubId,
    connectToHub,
    disconnect,
    whenOpen,
    sendRequest,
    sendChunk,
    onUploadChunk: (handler: ChunkHandler) => void chunkHandlers.upload!.push(handler),
    onDownloadChunk: (handler: ChunkHandler) => void chunkHandlers.download!.push(handler),
  }
})

handedIn.relay = {
  whenOpen: () => useWebrtcStore().whenOpen(),
  fetch: (url, options) => fetchViaWebrtc(url, options, useWebrtcStore().sendRequest),
}

async function createSession(hubId: string, token: string): Promise<RelaySession> {
  const url = `${getRuntimeConfig().apiUrl}/webrtc/session`
  const response = await fetchWithin(OPENING_LIMIT_MS, url, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` },
    body: JSON.stringify({ hubId }),
  })
  const answer = await parseJsonResponse(response).catch(() => null)
  const session = answer as Partial<RelaySession> | null
  if (!response.ok || !session?.sessionToken) {
    throw new ApiError('Failed to create WebRTC session', response.status, answer)
  }
  return session as RelaySession
}

/** What the hub reports reaches this client's listeners as if it came over the socket. */
function hearStatus(message: unknown) {
  announce('hub:status', message)
  const { type, data } = (message ?? {}) as { type?: unknown; data?: unknown }
  if (typeof type === 'string') dispatchHubEvent(type, data)
}

const logSignalling = (error: unknown) => console.error('[WebRTC] Signaling error:', error)

const announce = (name: string, detail: unknown) =>
  window.dispatchEvent(new CustomEvent(name, { detail }))
