import { defineStore } from 'pinia'
import { io, type Socket } from 'socket.io-client'
import { ref, shallowRef } from 'vue'
import { inSteps } from './async'
import { dispatchHubEvent, onHubEvent, setHubLink } from './hubEvents'
import { hubInfoAt } from './hubInfo'
import { onReturn } from './onReturn'
import { chosenHub, getRuntimeConfig, hubApi, isNativeApp } from './runtimeConfig'
import { readStored, writeStored } from './storage'

const FINGERPRINT_KEY = 'yavo_device_fp'

/** A flood of events is handed on in steps: each hand-over costs more than an event. */
const STEP_MS = 30
const RETRY_AFTER = { first: 1_000, longest: 30_000 }

/** A connection as its users see it. */
export interface HubSocket {
  readonly connected: boolean
  emit: (event: string, ...args: unknown[]) => void
}

/** Whose token a connection shows the hub. */
export interface TokenHolder {
  isPanel?: boolean
  /** Has a token tested that the hub turned away, and renewed where it has run out. */
  confirmToken?: (token: string) => Promise<void>
}

export const useSocketStore = defineStore('socket', () => {
  const socket = shallowRef<Socket | null>(null)
  const connected = ref(false)
  let currentToken = ''
  let holder: TokenHolder = {}
  let lastDisconnect = 0
  let retryDelay = RETRY_AFTER.first
  let retry: number | undefined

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
    const opening = io(endpoint, {
      // Asked again at every attempt: a token can run out between two of them.
      auth: (answer) =>
        void mayKnowToken(endpoint).then((may) =>
          answer({ token: may ? currentToken : '', deviceId }),
        ),
      transports: ['websocket', 'polling'],
      forceNew: true,
    })
    socket.value = opening
    follow(opening)
  }

  /** What is still heard of a connection that was given up belongs to nobody. */
  function follow(opening: Socket) {
    const isCurrent = () => socket.value === opening
    const events = inSteps<[name: string, ...args: unknown[]]>(STEP_MS, (list) => {
      if (isCurrent()) for (const event of list) dispatchHubEvent(...event)
    })
    opening.onAny((...event: [string, ...unknown[]]) => events.add(event))
    opening.on('connect', () => isCurrent() && opened())
    opening.on('disconnect', () => {
      events.flush()
      if (!isCurrent()) return
      closed()
      if (!opening.active) retryLater()
    })
    opening.on('connect_error', ({ message }) => {
      if (!isCurrent()) return
      console.error('[SocketStore] ✗ Connection error:', message)
      if (!opening.active) retryLater()
    })
  }

  function opened() {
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

  function closed() {
    connected.value = false
    lastDisconnect = Date.now()
    setHubLink('socket', false)
    console.log('[SocketStore] ✗ Socket disconnected')
  }

  /**
   * The protocol client comes back by itself after a drop, but never after the hub turned it away.
   * A hub that restarts does that, and so does one that finds the token run out.
   */
  function retryLater() {
    window.clearTimeout(retry)
    const turnedAway = socket.value
    retry = window.setTimeout(async () => {
      retryDelay = Math.min(retryDelay * 2, RETRY_AFTER.longest)
      await holder.confirmToken?.(currentToken)
      if (socket.value === turnedAway) reopen()
    }, retryDelay)
  }

  /** Takes the successor of a token that ran out; an open connection stays as it is. */
  function renewToken(token: string) {
    currentToken = token
    reopen()
  }

  function reopen() {
    if (socket.value && !socket.value.active) socket.value.connect()
  }

  function disconnect() {
    window.clearTimeout(retry)
    const leaving = socket.value
    socket.value = null
    leaving?.close()
    if (connected.value) closed()
  }

  /**
   * Sends an event; a function at the end hears what the hub answers to it. False when there is no
   * connection: the caller keeps what it had.
   */
  function emit(event: string, ...args: unknown[]): boolean {
    // What a dropped connection can't carry is of no use after it.
    if (!socket.value?.connected) return false
    socket.value.emit(event, ...args)
    return true
  }

  // A line that ended while the device slept isn't known as lost before the protocol client's own timer,
  // which slept, too: until then the home would look as it did last night.
  onReturn(() => void socket.value?.io.engine?._hasPingExpired())

  onHubEvent('error', (error) => console.error('[SocketStore] ✗ Socket error:', error))

  const subscribe = (type: string, id: string) => emit('subscribe', { type, id })
  const unsubscribe = (type: string, id: string) => emit('unsubscribe', { type, id })

  return { socket, connected, connect, disconnect, renewToken, emit, subscribe, unsubscribe }
})

/** Tells this device and browser profile apart from the household's others. */
export function getOrCreateDeviceFingerprint(): string {
  const stored = readStored(FINGERPRINT_KEY)
  if (stored) return stored
  const created = randomUuid()
  writeStored(FINGERPRINT_KEY, created)
  return created
}

/** Pages served over plain HTTP, as every hub serves them, have no `crypto.randomUUID`. */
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
    // Old platforms and plain HTTP pages cannot list their devices.
  }
}

/**
 * A token is for the hub that gave it. The one that serves the page may be that hub by another name,
 * such as `home.local` for its number.
 */
async function mayKnowToken(endpoint: string): Promise<boolean> {
  const hub = chosenHub()
  if (endpoint !== '/' || !hub || hub === location.host) return true
  const [own, chosen] = await Promise.all([
    hubInfoAt(`${location.origin}/api`),
    hubInfoAt(hubApi(hub)),
  ])
  return own !== null && chosen !== null && own.hubId === chosen.hubId
}

export function socketEndpoint(
  page: Pick<Location, 'protocol' | 'hostname' | 'origin'> = location,
  isPanel = false,
) {
  const { mode, apiUrl, wsUrl } = getRuntimeConfig()
  // The desktop shell's page comes from the shell: only a hub that was chosen can be reached. A panel
  // is known to no other hub than the one that it was paired with.
  const servesPage =
    mode === 'local' ? !(isPanel && chosenHub()) : mode === 'electron' && apiUrl.startsWith('/')
  if (servesPage && !isNativeApp()) return '/'
  // The phone shell may serve its own page over HTTPS, while the hub speaks plain HTTP.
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
    const rest = wsUrl.slice('ws://'.length)
    return rest.startsWith(`${page.hostname}:`) ? page.origin : `wss://${rest}`
  }
}
