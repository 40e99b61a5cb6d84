import { defineStore } from 'pinia'
import { io, type Socket } from 'socket.io-client'
import { ref, shallowRef } from 'vue'
import { createBatcher } from './async'
import { dispatchHubEvent, onHubEvent, setHubLink } from './hubEvents'
import { fetchHubInfo } from './hubInfo'
import { refreshWhenVisible } from './refreshWhenVisible'
import { chosenHub, getRuntimeConfig, hubApiUrl, isNativeApp } from './runtimeConfig'
import { readStored, writeStored } from './storage'

const FINGERPRINT_KEY = 'yavo_device_fp'

/**
 * When many events arrive at once, they are passed on in batches with this pause between them. The
 * screen is then updated once for each batch, not for each event.
 */
const BATCH_PAUSE_MS = 30
const RETRY_AFTER = { first: 1_000, longest: 30_000 }

/** The part of a connection that other modules use. */
export interface HubSocket {
  readonly connected: boolean
  emit: (event: string, ...args: unknown[]) => void
}

/** Describes who owns the token with which a connection signs in. */
export interface TokenHolder {
  isPanel?: boolean
  /**
   * Called with a token that the hub has refused. It checks the token, and renews it if it has
   * expired.
   */
  confirmToken?: (token: string) => Promise<void>
}

export const useSocketStore = defineStore('socket', () => {
  const socket = shallowRef<Socket | null>(null)
  const connected = ref(false)
  let currentToken = ''
  let holder: TokenHolder = {}
  let lastDisconnect = 0
  let retryDelay = RETRY_AFTER.first
  let retryTimer: number | undefined

  function connect(token?: string, tokenHolder: TokenHolder = {}) {
    if (connected.value) {
      console.log('[SocketStore] Socket already connected, skipping')
      return
    }
    disconnect()
    const endpoint = socketEndpoint(location, tokenHolder.isPanel)
    const length = token ? `(${token.length} chars)` : '(none)'
    console.log(`[SocketStore] Connecting to ${endpoint} with token: ${length}`)
    retryDelay = RETRY_AFTER.first
    currentToken = token ?? ''
    holder = tokenHolder
    const deviceId = getOrCreateDeviceFingerprint()
    const newSocket = io(endpoint, {
      // This runs before each attempt to connect, because the token may have been renewed since the
      // previous attempt.
      auth: (answer) =>
        void maySendToken(endpoint).then((isAllowed) =>
          answer({ token: isAllowed ? currentToken : '', deviceId }),
        ),
      transports: ['websocket', 'polling'],
      // Without this option, Socket.IO never tries the second transport.
      tryAllTransports: true,
      forceNew: true,
    })
    socket.value = newSocket
    listenTo(newSocket)
  }

  /**
   * Handles the events of a connection. Once another connection has replaced this one, its events
   * are ignored.
   */
  function listenTo(newSocket: Socket) {
    const isCurrent = () => socket.value === newSocket
    const events = createBatcher<[name: string, ...args: unknown[]]>(BATCH_PAUSE_MS, (list) => {
      if (isCurrent()) for (const event of list) dispatchHubEvent(...event)
    })
    newSocket.onAny((...event: [string, ...unknown[]]) => events.add(event))
    newSocket.on('connect', () => isCurrent() && handleConnect())
    newSocket.on('disconnect', () => {
      events.flush()
      if (!isCurrent()) return
      handleDisconnect()
      if (!newSocket.active) retryLater()
    })
    newSocket.on('connect_error', ({ message }) => {
      if (!isCurrent()) return
      console.error('[SocketStore] ✗ Connection error:', message)
      if (!newSocket.active) retryLater()
    })
  }

  function handleConnect() {
    connected.value = true
    retryDelay = RETRY_AFTER.first
    console.log('[SocketStore] ✓ Socket connected successfully')
    if (lastDisconnect > 0) {
      const seconds = Math.round((Date.now() - lastDisconnect) / 1000)
      console.log(`[SocketStore] Reconnected after ${seconds}s`)
    }
    void reportCapabilities(emit)
    setHubLink('socket', true)
  }

  function handleDisconnect() {
    connected.value = false
    lastDisconnect = Date.now()
    setHubLink('socket', false)
    console.log('[SocketStore] ✗ Socket disconnected')
  }

  /**
   * Connects again after a delay. Socket.IO reconnects by itself when a connection is lost, but not
   * when the hub has closed or refused it. Hubs do that when they restart, and when a token has
   * expired.
   */
  function retryLater() {
    window.clearTimeout(retryTimer)
    const refusedSocket = socket.value
    retryTimer = window.setTimeout(async () => {
      retryDelay = Math.min(retryDelay * 2, RETRY_AFTER.longest)
      await holder.confirmToken?.(currentToken)
      if (socket.value === refusedSocket) reopen()
    }, retryDelay)
  }

  /** Replaces an expired token. If the connection is open, it stays open. */
  function renewToken(token: string) {
    currentToken = token
    reopen()
  }

  function reopen() {
    if (socket.value && !socket.value.active) socket.value.connect()
  }

  function disconnect() {
    window.clearTimeout(retryTimer)
    const oldSocket = socket.value
    socket.value = null
    oldSocket?.close()
    if (connected.value) handleDisconnect()
  }

  /**
   * Sends an event. If the last argument is a function, it is called with the hub's reply. Returns
   * false if there is no connection, so that the caller can keep the data.
   */
  function emit(event: string, ...args: unknown[]): boolean {
    // Without this check, Socket.IO would keep the event and send it after the reconnect, when it
    // is outdated.
    if (!socket.value?.connected) return false
    socket.value.emit(event, ...args)
    return true
  }

  // If a connection was lost while the device slept, Socket.IO notices it only when its own timer
  // fires, and timers stand still during sleep. Until then the screen would show old values.
  // `_hasPingExpired` makes Socket.IO check the connection at once.
  refreshWhenVisible(() => void socket.value?.io.engine?._hasPingExpired())

  onHubEvent('error', (error) => console.error('[SocketStore] ✗ Socket error:', error))

  const subscribe = (type: string, id: string) => emit('subscribe', { type, id })
  const unsubscribe = (type: string, id: string) => emit('unsubscribe', { type, id })

  return { socket, connected, connect, disconnect, renewToken, emit, subscribe, unsubscribe }
})

/** Returns an id for this device and browser profile, by which the hub recognises it. */
export function getOrCreateDeviceFingerprint(): string {
  const storedId = readStored(FINGERPRINT_KEY)
  if (storedId) return storedId
  const newId = randomUuid()
  writeStored(FINGERPRINT_KEY, newId)
  return newId
}

/** Returns a random UUID. Most hubs use plain HTTP, where browsers have no `crypto.randomUUID`. */
export function randomUuid(): string {
  if (typeof crypto.randomUUID === 'function') return crypto.randomUUID()
  return 'xxxxxxxx-xxxx-4xxx-yxxx-xxxxxxxxxxxx'.replace(/[xy]/g, (place) => {
    const digit = crypto.getRandomValues(new Uint8Array(1))[0]! & 15
    return (place === 'x' ? digit : (digit & 3) | 8).toString(16)
  })
}

async function reportCapabilities(emit: HubSocket['emit']) {
  try {
    const devices = await navigator.mediaDevices.enumerateDevices()
    emit('userDevice:capabilities', {
      hasCamera: devices.some(({ kind }) => kind === 'videoinput'),
      hasMicrophone: devices.some(({ kind }) => kind === 'audioinput'),
    })
  } catch {
    // On old platforms and on plain HTTP pages, browsers don't list cameras and microphones. The
    // hub then gets no report.
  }
}

/**
 * Returns whether the token may be sent to this endpoint. Only the hub that issued the token may
 * get it. The hub that serves the page may be the same hub under another address, such as
 * `home.local` instead of an IP address, so the ids of both are compared.
 */
async function maySendToken(endpoint: string): Promise<boolean> {
  const hub = chosenHub()
  if (endpoint !== '/' || !hub || hub === location.host) return true
  const [pageHubInfo, chosenHubInfo] = await Promise.all([
    fetchHubInfo(`${location.origin}/api`),
    fetchHubInfo(hubApiUrl(hub)),
  ])
  return pageHubInfo !== null && chosenHubInfo !== null && pageHubInfo.hubId === chosenHubInfo.hubId
}

export function socketEndpoint(
  page: Pick<Location, 'protocol' | 'hostname' | 'origin'> = location,
  isPanel = false,
) {
  const { mode, apiUrl, wsUrl } = getRuntimeConfig()
  // Connect to the server of this page if it is the hub. In the desktop app, the page's server is
  // the hub only if the API has a relative address. A panel may connect only to the hub that it was
  // paired with, even if another hub serves its page.
  const usesPageServer =
    mode === 'local' ? !(isPanel && chosenHub()) : mode === 'electron' && apiUrl.startsWith('/')
  if (usesPageServer && !isNativeApp()) return '/'
  // On an HTTPS page, browsers block `ws:` addresses, so they are changed below. The phone app may
  // also load its page over HTTPS, but its hub uses plain HTTP, so the address has to stay as it
  // is.
  if (page.protocol !== 'https:' || isNativeApp()) return wsUrl
  try {
    const url = new URL(wsUrl, page.origin)
    if (url.protocol !== 'ws:') return wsUrl
    if (url.hostname === page.hostname) {
      return page.origin + (url.pathname === '/' ? '' : url.pathname)
    }
    return url.href.replace(/^ws:/, 'wss:')
  } catch {
    if (!wsUrl.startsWith('ws://')) return wsUrl
    const address = wsUrl.slice('ws://'.length)
    return address.startsWith(`${page.hostname}:`) ? page.origin : `wss://${address}`
  }
}
