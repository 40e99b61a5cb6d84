import type { Hono } from 'hono'
import type { EventEmitter } from 'node:events'
import type { Server, Socket } from 'socket.io'
import type { User } from '@/core/user'
import type { AudioZoneState } from '@/media/zones/types'
import type { Faults, Journal } from './faults'
import type { Home, SentValue } from './home/home'
import type { HubEnv } from './http'

export interface HubSocket extends Socket {
  data: { user: User | null; panelId: string | null; deviceId: string }
}

/**
 * `answer` acknowledges the event to the client. It does nothing if the client didn't ask for an
 * acknowledgement.
 */
export type SocketHandler<P = never> = (
  payload: P,
  socket: HubSocket,
  answer: (reply: unknown) => void,
) => void

/** Events between the features of the hub. Clients never get them. */
export interface InternalEvents {
  /** A value of a device was set. `before` is its previous value. */
  value: [value: SentValue, before: unknown]
  /** A device was given a command. `wish` is the requested value. */
  command: [deviceId: string, valueKey: string, wish: unknown]
  /** Requests that a notification is sent, to everybody if `userId` is undefined. */
  tell: [userId: string | undefined, title: string, message: string]
  /** Somebody rings the doorbell at this camera. */
  doorbell: [cameraId: string]
  /** A routine wants to run a scene. */
  scene: [sceneId: string]
  /** The playback of an audio zone has changed. */
  zone: [state: AudioZoneState]
}

/** The functions and data that each feature of the hub can use. */
export interface Hub {
  /**
   * Routes below `/api` that need a sign-in. Declare fixed paths before those with an `:id`,
   * because the first match handles the request.
   */
  api: Hono<HubEnv>
  /**
   * Routes below `/api` that need no sign-in, such as the sign-in itself, pairing, and information
   * about the hub.
   */
  publicApi: Hono<HubEnv>
  /**
   * Routes for pictures and other files, which need no sign-in. They work with and without the
   * prefix `/api`.
   */
  files: Hono<HubEnv>
  home: Home
  io: Server
  port: () => number
  journal: Journal
  faults: Faults
  /**
   * Lets things happen by themselves, as in a real home. Tests turn this off, so that only their
   * own requests cause events.
   */
  simulateActivity: boolean
  /** Additional KNX telegrams per second, for performance measurements. */
  busLoad: number
  /** Sends an event to all connected clients. */
  emit: (event: string, payload: unknown) => void
  /**
   * Sends an event to all clients, with different content for each user, for example without
   * passwords. `user` is null for wall panels.
   */
  emitPerUser: (event: string, payloadFor: (user: User | null) => unknown) => void
  /**
   * Sends an event to a Socket.IO room: `device:{id}`, `user:{id}`, `panel:{id}`, or one that a
   * feature has created.
   */
  emitTo: (room: string, event: string, payload: unknown) => void
  internalEvents: EventEmitter<InternalEvents>
  /** Listens for an event that clients send. */
  onSocket: <P>(event: string, handler: SocketHandler<P>) => void
  onConnect: (handler: (socket: HubSocket) => void) => void
  /** Like `setInterval` and `setTimeout`, but these timers end when the hub stops. */
  every: (ms: number, run: () => void) => void
  after: (ms: number, run: () => void) => void
  /**
   * Simulates a restart: shortly after the current request, the hub closes all connections and is
   * unavailable for a moment.
   */
  restart: () => void
  /** Calls `run` when the hub stops, to close whatever is still open. */
  onStop: (run: () => void) => void
}

export type Feature = (hub: Hub) => void
