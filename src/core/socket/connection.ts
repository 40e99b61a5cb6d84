import { io, type Socket } from 'socket.io-client'
import { inSteps } from '../async'

/** A flood of events is handed over in steps: each hand-over costs the page more than an event. */
const STEP_MS = 30

export type HubEvent = [name: string, ...args: unknown[]]

/** What the page asks of its connection to the hub. */
export type SocketOrder =
  | { type: 'open'; id: number; endpoint: string; deviceId: string; token: string }
  | { type: 'emit'; event: HubEvent }
  | { type: 'renew'; token: string }
  | { type: 'retry' }
  | { type: 'close' }

/**
 * What the page hears of it. `returns` says whether the connection comes back by itself; `id` is that
 * of the order that opened it.
 */
export type SocketReport = { id: number } & (
  | { type: 'up' }
  | { type: 'down'; returns: boolean }
  | { type: 'refused'; reason: string; returns: boolean }
  | { type: 'events'; events: HubEvent[] }
)

/** Holds one connection at a time, wherever it runs: beside the page, or in it. */
export function runConnection(tell: (report: SocketReport) => void) {
  let socket: Socket | undefined
  let token = ''

  function open({ id, endpoint, deviceId }: Extract<SocketOrder, { type: 'open' }>) {
    socket?.close()
    const events = inSteps<HubEvent>(STEP_MS, (list) => tell({ id, type: 'events', events: list }))
    const next = io(endpoint, {
      // Asked again at every attempt: a token can run out between two of them.
      auth: (answer) => answer({ token, deviceId }),
      transports: ['websocket', 'polling'],
      forceNew: true,
    })
    socket = next
    next.onAny((...event: HubEvent) => events.add(event))
    next.on('connect', () => tell({ id, type: 'up' }))
    next.on('disconnect', () => {
      events.flush()
      tell({ id, type: 'down', returns: next.active })
    })
    next.on('connect_error', ({ message }) => {
      tell({ id, type: 'refused', reason: message, returns: next.active })
    })
  }

  function reopen() {
    if (socket && !socket.active) socket.connect()
  }

  return (order: SocketOrder) => {
    switch (order.type) {
      case 'open':
        token = order.token
        return open(order)
      case 'emit':
        // What a dropped connection can't carry is of no use after it.
        return void (socket?.connected && socket.emit(...order.event))
      case 'renew':
        token = order.token
        return reopen()
      case 'retry':
        return reopen()
      case 'close':
        socket?.close()
        socket = undefined
    }
  }
}
