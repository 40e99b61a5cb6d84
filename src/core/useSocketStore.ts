import { defineStore } from 'pinia'
import { ref, shallowRef } from 'vue'
import { dispatchHubEvent, onHubEvent, setHubLink } from './hubEvents'
import { getRuntimeConfig, isNativeApp } from './runtimeConfig'
import type { SocketReport } from './socket/connection'
import { openLine } from './socket/openLine'
import { readStored, writeStored } from './storage'
import { useAuthStore } from './useAuthStore'

const FINGERPRINT_KEY = 'yavo_device_fp'

const RETRY_AFTER = { first: 1_000, longest: 30_000 }

/** A connection as its users see it. */
export interface HubSocket {
  readonly connected: boolean
  emit: (event: string, ...args: unknown[]) => void
}

export const useSocketStore = defineStore('socket', () => {
  const socket = shallowRef<HubSocket | null>(null)
  const connected = ref(false)
  let line: ReturnType<typeof openLine> | undefined
  let currentId = 0
  let currentToken = ''
  let lastDisconnect = 0
  let retryDelay = RETRY_AFTER.first
  let retry: number | undefined

  function connect(token?: string) {
    if (connected.value) {
      console.log('[SocketStore] Socket already connected, skipping')
      return
    }
    const endpoint = socketEndpoint()
    const length = token ? `(${token.length} chars)` : '(none)'
    console.log(`[SocketStore] Connecting to ${endpoint} with token: ${length}`)
    window.clearTimeout(retry)
    retryDelay = RETRY_AFTER.first
    currentToken = token ?? ''
    line ??= openLine(follow)
    line({
      type: 'open',
      id: ++currentId,
      endpoint,
      deviceId: getOrCreateDeviceFingerprint(),
      token: currentToken,
    })
    socket.value = {
      get connected() {
        return connected.value
      },
      emit,
    }
  }

  function follow(report: SocketReport) {
    if (!socket.value || report.id !== currentId) return
    if (report.type === 'events') {
      for (const event of report.events) dispatchHubEvent(...event)
    } else if (report.type === 'up') opened()
    else {
      if (report.type === 'down') closed()
      else console.error('[SocketStore] ✗ Connection error:', report.reason)
      if (!report.returns) retryLater()
    }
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
    const id = currentId
    retry = window.setTimeout(() => {
      retryDelay = Math.min(retryDelay * 2, RETRY_AFTER.longest)
      void useAuthStore()
        .confirmToken(currentToken)
        .then(() => {
          if (socket.value && id === currentId) line?.({ type: 'retry' })
        })
    }, retryDelay)
  }

  /** Takes the successor of a token that ran out; an open connection stays as it is. */
  function renewToken(token: string) {
    currentToken = token
    if (socket.value) line?.({ type: 'renew', token })
  }

  function disconnect() {
    window.clearTimeout(retry)
    if (!socket.value) return
    line?.({ type: 'close' })
    if (connected.value) closed()
    socket.value = null
  }

  /** Sends an event. Answers false when there is no connection: the caller keeps what it had. */
  function emit(event: string, ...args: unknown[]): boolean {
    if (!connected.value) return false
    line?.({ type: 'emit', event: [event, ...args] })
    return true
  }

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

export function socketEndpoint(
  page: Pick<Location, 'protocol' | 'hostname' | 'origin'> = location,
) {
  const { mode, apiUrl, wsUrl } = getRuntimeConfig()
  // The desktop shell's page comes from the shell: only a hub that was chosen can be reached.
  const servesPage = mode === 'local' || (mode === 'electron' && apiUrl.startsWith('/'))
  if (servesPage && !isNativeApp()) return '/'
  if (page.protocol !== 'https:') return wsUrl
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
