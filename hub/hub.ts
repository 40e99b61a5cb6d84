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

/** `answer` reaches the sender, when it waits for one. */
export type SocketHandler<P = never> = (
  payload: P,
  socket: HubSocket,
  answer: (reply: unknown) => void,
) => void

/** What families tell each other, without knowing who listens. */
export interface Inside {
  /** A value of a device has been set; it was `before`. */
  value: [value: SentValue, before: unknown]
  /** Something is asked of a device. */
  command: [deviceId: string, valueKey: string, wish: unknown]
  /** One person is to be told something, or everybody. */
  tell: [userId: string | undefined, title: string, message: string]
  /** Somebody rings at the door with this camera. */
  doorbell: [cameraId: string]
  /** A scene is to be run. */
  scene: [sceneId: string]
  /** An audio zone plays something else, or otherwise. */
  zone: [state: AudioZoneState]
}

/** What every family of calls is given. */
export interface Hub {
  /** Under `/api`, signed in. Fixed paths are declared before `{id}` paths. */
  api: Hono<HubEnv>
  /** Under `/api` without a credential: sign-in, pairing, the hub's own description. */
  open: Hono<HubEnv>
  /** Pictures and other files, without a credential, under both `/…` and `/api/…`. */
  files: Hono<HubEnv>
  home: Home
  io: Server
  port: () => number
  journal: Journal
  faults: Faults
  /** Things happen by themselves, as in a real home. False in tests that watch the wire. */
  drift: boolean
  /** Telegrams a second on the KNX wiring, beside what the home itself has to say. */
  busLoad: number
  /** Reports to everyone who is connected. */
  emit: (event: string, payload: unknown) => void
  /** The same where not everyone may know all of it. A wall panel has no user. */
  emitEach: (event: string, payloadFor: (user: User | null) => unknown) => void
  /** Reports to a room: `device:{id}`, `user:{id}`, `panel:{id}` or one that a family made. */
  emitTo: (room: string, event: string, payload: unknown) => void
  inside: EventEmitter<Inside>
  /** Hears an event that a client sends. */
  onSocket: <P>(event: string, handler: SocketHandler<P>) => void
  onConnect: (handler: (socket: HubSocket) => void) => void
  /** A timer that ends with the hub. */
  every: (ms: number, run: () => void) => void
  after: (ms: number, run: () => void) => void
  /** Cuts everybody off and is away for a moment, once the call that led to it has been answered. */
  restart: () => void
  /** For what else has to end with the hub. */
  onStop: (run: () => void) => void
}

export type Family = (hub: Hub) => void
