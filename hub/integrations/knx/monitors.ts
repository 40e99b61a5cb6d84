import type { BusTelegram, GroupValueEvent } from '@/integrations/knx/monitor/telegrams'
import type { Hub, HubSocket } from '../../hub'
import { allow, bodyOf, HubError, textOf, type RequestContext } from '../../http'
import { payloadOf, type Telegram } from './bus'
import { partsOf } from './encoding'

const kinds = ['group', 'bus'] as const
type Kind = (typeof kinds)[number]

interface Session {
  socket: HubSocket
  userId: string
}

/**
 * The monitors for group addresses and for the whole bus. Only one user at a time can use each of
 * them, until their connection closes.
 */
export function knxMonitors({ api, io, home, emitTo, onSocket }: Hub) {
  const sessions = new Map<string, Session>()
  const roomOf = (kind: unknown, id: unknown) => `monitor:${String(kind)}:${String(id)}`

  function end(room: string) {
    void sessions.get(room)?.socket.leave(room)
    sessions.delete(room)
  }

  function start(call: RequestContext, room: string, socketId: string) {
    const user = allow(call, 'installer')
    const socket = io.sockets.sockets.get(socketId) as HubSocket | undefined
    if (!socket) throw new HubError(400, 'There is no such connection')
    const running = sessions.get(room)
    if (running && running.socket !== socket) {
      const watcher = home.users.find(({ id }) => id === running.userId)
      throw new HubError(409, `${watcher?.name ?? 'Somebody'} is watching at the moment`)
    }
    sessions.set(room, { socket, userId: user.id })
    socket.once('disconnect', () => {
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
      if (sessions.get(room)?.userId === call.get('user')?.id) end(room)
      return call.json({ success: true })
    })
  }

  interface Wish {
    integrationId?: string
    monitorType?: Kind
  }
  onSocket<Wish | null>('subscribe:monitor', (wish, socket) => {
    const room = roomOf(wish?.monitorType, wish?.integrationId)
    if (sessions.get(room)?.socket === socket) void socket.join(room)
  })
  onSocket<Wish | null>('unsubscribe:monitor', (wish, socket) => {
    void socket.leave(roomOf(wish?.monitorType, wish?.integrationId))
  })

  return (telegram: Telegram) => {
    const { integration, source, address, apci, value } = telegram
    const timestamp = new Date().toISOString()
    const destination = address.groupAddress
    const [main, sub] = partsOf(address.dpt ?? address.dptType ?? undefined)
    const groups = roomOf('group', integration.id)
    if (apci !== 'Read' && sessions.has(groups)) {
      const heard: GroupValueEvent = {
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
      emitTo(groups, 'monitor:group:value', heard)
    }
    const wires = roomOf('bus', integration.id)
    if (sessions.has(wires)) {
      const heard: BusTelegram = {
        timestamp,
        source,
        destination,
        apciName: apci,
        payloadHex: payloadOf(telegram),
        dptType: main || undefined,
      }
      emitTo(wires, 'monitor:bus:telegram', heard)
    }
  }
}
