import { until } from '@vueuse/core'
import { defineStore } from 'pinia'
import { io, type Socket } from 'socket.io-client'
import { ref } from 'vue'
import { fetchWithTimeout, userOf } from '../accounts'
import { latestWins } from '../async'
import { transportHooks } from '../transportHooks'
import { dispatchHubEvent, setHubLink } from '../hubEvents'
import { getRuntimeConfig, isCloudMode } from '../runtimeConfig'
import { refreshWhenVisible } from '../refreshWhenVisible'
import { endSession, onSessionEnd, startSession } from '../session'
import {
  ApiError,
  apiJson,
  isHubUnavailable,
  isRefusedByServer,
  parseJsonResponse,
} from '../transport'
import { useAuthStore } from '../useAuthStore'
import { fetchViaWebrtc } from './fetchViaWebrtc'
import { createExchange, userIdOfToken, type RelayRequest, type RelayResponse } from './relayFrames'
import { createRelayPeer, relayChannels, type RelayChannel, type RelayPeer } from './relayPeer'

/** How long a request waits until the relay is open. */
const OPENING_LIMIT_MS = 15_000
/**
 * The delay before a lost relay is opened again, in milliseconds. It begins with `first` and
 * doubles with each attempt, up to `longest`.
 */
const REOPEN_AFTER = { first: 2_000, longest: 60_000 }
/**
 * The pause after each chunk, so that a sender which awaits `sendChunk` doesn't flood the channel.
 */
const CHUNK_PAUSE_MS = 10
/** The delay before the user is requested again, if the hub wasn't ready. */
const USER_RETRY_MS = 3_000

interface RelaySession {
  sessionToken: string
  iceServers: RTCIceServer[]
}

type ChunkHandler = (chunk: unknown) => void

/**
 * The relay: a WebRTC connection to one hub of the cloud account. The cloud service only helps to
 * establish it.
 */
export const useWebrtcStore = defineStore('webrtc', () => {
  const connected = ref(false)
  const connecting = ref(false)
  const hubId = ref<string | null>(null)
  const canSendRequests = ref(false)

  let signalling: Socket | null = null
  let peer: RelayPeer | null = null
  let isReady = false
  let reopenTimer: number | undefined
  let reopenDelay = REOPEN_AFTER.first
  /** The hub whose data the other stores hold at present. */
  let loadedHubId: string | null = null
  const latestAttempt = latestWins()
  const exchange = createExchange((request) => peer?.send('request', request))
  const chunkHandlers: Record<string, ChunkHandler[]> = { upload: [], download: [] }

  /** Starts opening the relay. To wait until it is open, use `whenOpen`. */
  async function connectToHub(id: string, token: string): Promise<void> {
    if (connecting.value || connected.value) {
      console.log('[WebRTC] Already connecting or connected')
      return
    }
    disconnect()
    if (loadedHubId !== id) endSession()
    loadedHubId = id
    hubId.value = id
    connecting.value = true
    const isLatest = latestAttempt()
    // Read the address before the request. If the user chooses a local hub during the request,
    // `wsUrl` becomes that hub's address, and the hub would get the cloud account's token.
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
      socket.emit('client:register', { userId: userIdOfToken(token), sessionToken })
    })
    // This event comes again after a reconnect. The device may be in another network by then, so a
    // new WebRTC connection is made.
    socket.on('client:registered', () => {
      openPeer(socket, id, iceServers).catch(signallingFailed)
    })
    socket.on('webrtc:answer', ({ answer }: { answer: RTCSessionDescriptionInit }) => {
      peer?.acceptAnswer(answer).catch(signallingFailed)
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
    // After a reconnect the hub may still be offline. It then misses this offer, and no event
    // reports that, so try again later.
    if (peer) reopenLater()
    closePeer()
    const newPeer = createRelayPeer(iceServers, {
      onCandidate: (candidate) => socket.emit('webrtc:ice-candidate', { hubId: id, candidate }),
      onChange: () => updateState(newPeer),
      onMessage: handleMessage,
    })
    peer = newPeer
    socket.emit('webrtc:offer', { hubId: id, offer: await newPeer.createOffer() })
  }

  function updateState(changedPeer: RelayPeer) {
    const isRequestChannelOpen = changedPeer.isOpen('request')
    const state = changedPeer.state()
    // The hub has closed the channel or can't be reached. This connection can't recover, so open a
    // new one later.
    if ((canSendRequests.value && !isRequestChannelOpen) || state === 'failed') {
      closePeer()
      connecting.value = false
      return reopenLater()
    }
    connected.value = state === 'connected'
    if (!['new', 'connecting'].includes(state)) connecting.value = false
    canSendRequests.value = connected.value && isRequestChannelOpen
    setReady(connected.value && relayChannels.every(changedPeer.isOpen))
  }

  /**
   * Opens the relay again after a delay. A hub that restarts closes the relay, and on a wall panel
   * there is no user to reload the page.
   */
  function reopenLater() {
    window.clearTimeout(reopenTimer)
    reopenTimer = window.setTimeout(reopen, reopenDelay)
    reopenDelay = Math.min(reopenDelay * 2, REOPEN_AFTER.longest)
  }

  /** Reconnects at once when the device is online again, or when the user touches the page. */
  function reopenNow() {
    reopenDelay = REOPEN_AFTER.first
    if (!connected.value && !connecting.value) void reopen()
  }
  refreshWhenVisible(reopenNow)
  for (const event of ['online', 'pointerdown', 'click']) {
    // With `capture`, the relay begins to reconnect before the click is handled. So a request that
    // the click sends waits for the relay.
    globalThis.addEventListener?.(event, reopenNow, { capture: true, passive: true })
  }

  async function reopen() {
    const id = hubId.value
    const token = useAuthStore().cloudAccessToken
    // Outside cloud mode, the configured addresses are those of a hub, which must not get the cloud
    // account's token.
    if (!id || !token || !isCloudMode()) return
    await connectToHub(id, token).catch(handleRefusal)
    if ((await whenOpen()) || hubId.value !== id) return
    connecting.value = false
    reopenLater()
  }

  async function handleRefusal(error: unknown) {
    if (!isRefusedByServer(error)) return
    // The cloud account's sign-in has expired, so `fetchCloudUser` fails as well and signs the user
    // out.
    if (error.status === 401) await useAuthStore().fetchCloudUser()
    if (![403, 404].includes(error.status)) return
    // The user has no access to this home any more. The guard redirects to the list of homes.
    disconnect()
    endSession()
  }

  function setReady(ready: boolean) {
    if (ready === isReady) return
    isReady = ready
    if (ready) {
      reopenDelay = REOPEN_AFTER.first
      console.log('[WebRTC] All data channels open and ready')
      void loadUser(peer)
      startSession()
    }
    setHubLink('relay', ready)
  }

  /**
   * Loads the account that the user has at this hub. What the screens show depends on the role of
   * this account, not on the cloud account.
   */
  async function loadUser(openedPeer: RelayPeer | null) {
    if (peer !== openedPeer) return
    try {
      const hubUser = userOf(await apiJson('/auth/me'))
      if (peer === openedPeer) useAuthStore().user = hubUser
    } catch (error) {
      console.warn('[WebRTC] The hub did not say who is signed in:', error)
      if (isHubUnavailable(error)) window.setTimeout(() => loadUser(openedPeer), USER_RETRY_MS)
    }
  }

  function handleMessage(channel: string, message: unknown) {
    if (channel === 'request') exchange.handleResponse(message as RelayResponse)
    else if (channel === 'status') handleStatus(message)
    else if (channel === 'camera_image_push') dispatchWindowEvent('hub:camera', message)
    else if (chunkHandlers[channel]) chunkHandlers[channel].forEach((handler) => handler(message))
    else console.warn(`[WebRTC] Unknown channel: ${channel}`)
  }

  async function sendRequest(request: Omit<RelayRequest, 'id'>, slow?: boolean) {
    if (!peer?.isOpen('request')) throw new Error('Request channel not available')
    return exchange.sendAndWait(request, slow)
  }

  async function sendChunk(channel: RelayChannel, chunk: object): Promise<void> {
    if (!peer?.isOpen(channel)) throw new Error(`${channel} channel not available`)
    peer.send(channel, chunk)
    await new Promise((resolve) => setTimeout(resolve, CHUNK_PAUSE_MS))
  }

  /**
   * Returns whether requests can be sent over the relay. If the relay is still opening, waits for
   * up to `OPENING_LIMIT_MS`.
   */
  async function whenOpen(): Promise<boolean> {
    const isDecided = () => canSendRequests.value || !(connecting.value || connected.value)
    if (!isDecided()) await until(isDecided).toBe(true, { timeout: OPENING_LIMIT_MS })
    return canSendRequests.value
  }

  onSessionEnd(() => {
    loadedHubId = null
    const auth = useAuthStore()
    if (isCloudMode() && auth.isCloudAuthenticated) return
    disconnect()
  })

  function closePeer() {
    peer?.close()
    peer = null
    connected.value = false
    canSendRequests.value = false
    exchange.rejectAll('Request channel not available')
    setReady(false)
  }

  function disconnect() {
    latestAttempt.drop()
    window.clearTimeout(reopenTimer)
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

transportHooks.relay = {
  whenOpen: () => useWebrtcStore().whenOpen(),
  fetch: (url, options) => fetchViaWebrtc(url, options, useWebrtcStore().sendRequest),
}

async function createSession(hubId: string, token: string): Promise<RelaySession> {
  const url = `${getRuntimeConfig().apiUrl}/webrtc/session`
  const response = await fetchWithTimeout(OPENING_LIMIT_MS, url, {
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

/**
 * Passes a message of the hub to the handlers of `onHubEvent`, as if it had come over the socket.
 */
function handleStatus(message: unknown) {
  dispatchWindowEvent('hub:status', message)
  const { type, data } = (message ?? {}) as { type?: unknown; data?: unknown }
  if (typeof type === 'string') dispatchHubEvent(type, data)
}

const logSignalling = (error: unknown) => console.error('[WebRTC] Signaling error:', error)

const dispatchWindowEvent = (name: string, detail: unknown) =>
  window.dispatchEvent(new CustomEvent(name, { detail }))
