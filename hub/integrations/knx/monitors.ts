/*
 * Lets one user at a time watch a KNX installation live. A monitor is taken by an HTTP request,
 * which stores a session under the name of a room. After that, the same socket can subscribe and
 * join the room, so start has to come before subscribe. The returned function receives telegrams
 * and turns them into events for those rooms that have a session. All parts share the sessions
 * map, and whoever ends a session must also take its socket out of the room.
 */
import type { BusTelegram, GroupValueEvent } from '@/integrations/knx/monitor/telegrams'
import type { Hub, HubSocket } from '../../hub'
import { allow, bodyOf, HubError, textOf, type RequestContext } from '../../http'
import { payloadOf, type Telegram } from './bus'
import { dptPartsOf } from './encoding'

/**
 * Both the type and the start and stop routes are derived from this list.
 */
const kinds = ['group', 'bus'] as const
type Kind = (typeof kinds)[number]

/**
 * The socket decides who may join and restart a monitor, the user id who may stop it.
 */
interface Session {
  socket: HubSocket
  userId: string
}

/**
 * The live monitors for group addresses and for the whole bus. Only one user at a time can use a
 * monitor. It is free again when this user stops it or disconnects.
 */
export function knxMonitors({ api, io, home, emitTo, onSocket }: Hub) {
  const sessions = new Map<string, Session>()
  // Takes unknown values because a subscription comes from the client unchecked. A null request
  // gives "monitor:undefined:undefined", a room that never has a session.
  const roomOf = (kind: unknown, id: unknown) => `monitor:${String(kind)}:${String(id)}`

  // Reads the session before deleting it, as the socket is needed to leave the room. Without a
  // session, nothing happens.
  function end(room: string) {
    void sessions.get(room)?.socket.leave(room)
    sessions.delete(room)
  }

  function start(call: RequestContext, room: string, socketId: string) {
    const user = allow(call, 'installer')
    const socket = io.sockets.sockets.get(socketId) as HubSocket | undefined
    if (!socket) throw new HubError(400, 'There is no such connection')
    const currentSession = sessions.get(room)
    // Compares sockets, not users: the same user gets 409 from a second connection, while the same
    // connection can start again.
    if (currentSession && currentSession.socket !== socket) {
      const watcher = home.users.find(({ id }) => id === currentSession.userId)
      throw new HubError(409, `${watcher?.name ?? 'Somebody'} is watching at the moment`)
    }
    sessions.set(room, { socket, userId: user.id })
    socket.once('disconnect', () => {
      // The monitor may have been stopped and taken over since, so a late disconnect must not end
      // somebody else's session.
      if (sessions.get(room)?.socket === socket) end(room)
    })
  }

  for (const kind of kinds) {
    api.post(`/integrations/:id/monitor/${kind}/start`, async (call) => {
      const socketId = textOf(await bodyOf(call), 'socketId')
      start(call, roomOf(kind, call.req.param('id')), socketId)
      return call.json({ success: true })
    })
    api.post(`/integrations/:id/monitor/${kind}/stop`, (call) => {
      const room = roomOf(kind, call.req.param('id'))
      // A request from another user ends nothing, but is answered with success too. The user is
      // compared, so stopping also works from another connection.
      if (sessions.get(room)?.userId === call.get('user')?.id) end(room)
      return call.json({ success: true })
    })
  }

  interface MonitorRequest {
    integrationId?: string
    monitorType?: Kind
  }
  onSocket<MonitorRequest | null>('subscribe:monitor', (request, socket) => {
    const room = roomOf(request?.monitorType, request?.integrationId)
    // Ignores every socket but the one that started the monitor, so knowing a room's name isn't
    // enough to listen.
    if (sessions.get(room)?.socket === socket) void socket.join(room)
  })
  onSocket<MonitorRequest | null>('unsubscribe:monitor', (request, socket) => {
    void socket.leave(roomOf(request?.monitorType, request?.integrationId))
  })

  return (telegram: Telegram) => {
    const { integration, source, address, apci, value } = telegram
    const timestamp = new Date().toISOString()
    const destination = address.groupAddress
    // "9.001" gives 9 and "001". Without a type, main is 0, which the events leave out as
    // undefined.
    const [main, sub] = dptPartsOf(address.dpt ?? address.dptType ?? undefined)
    const groupRoom = roomOf('group', integration.id)
    // A read request carries no value, so it appears just in the bus monitor below.
    if (apci !== 'Read' && sessions.has(groupRoom)) {
      const valueEvent: GroupValueEvent = {
        timestamp,
        destination,
        value: payloadOf(telegram),
        protocolData: {
          addressName: address.addressName,
          decodedValue: value,
          dptType: main || undefined,
          dptSubtype: sub,
        },
      }
      emitTo(groupRoom, 'monitor:group:value', valueEvent)
    }
    const busRoom = roomOf('bus', integration.id)
    if (sessions.has(busRoom)) {
      const telegramEvent: BusTelegram = {
        timestamp,
        source,
        destination,
        apciName: apci,
        payloadHex: payloadOf(telegram),
        dptType: main || undefined,
      }
      emitTo(busRoom, 'monitor:bus:telegram', telegramEvent)
    }
  }
}
