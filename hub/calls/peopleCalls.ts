import { randomUUID } from 'node:crypto'
import type { CallSignal, CallType, PeopleCall } from '@/calls/household/types'
import type { Description } from '@/calls/voiceLink'
import type { Hub, HubSocket } from '../hub'
import { describePerson } from '../people'
import { answerWithEcho } from './answerWithEcho'
import { appRoom } from './rooms'

const PICKS_UP_AFTER_MS = 2500
const RINGS_FOR_MS = 45_000
/** A client that doesn't reconnect within this time loses its calls. */
const BACK_WITHIN_MS = 15_000
/**
 * Users whose status is "do not disturb". If they aren't connected, the hub rejects calls for them.
 */
const declining = ['milena']

/**
 * Passes the caller's signals on to the called side: a user's apps, a wall panel, or the hub in
 * place of somebody who isn't connected.
 */
interface Callee {
  signal: (signal: CallSignal) => void
  end: () => void
}

interface Call {
  record: PeopleCall
  /** Socket.IO room of the calling app. */
  caller: string
  /** Socket.IO room of the app that answered. */
  answeredIn?: string
  isAnswered: boolean
  callee: Callee
}

const nobody: Callee = { signal() {}, end() {} }

type Ending = 'ended' | 'rejected' | 'missed'

/** Audio and video calls from one user to another, or to a wall panel. */
export function peopleCalls(hub: Hub) {
  const { home, io, emitTo } = hub
  const calls = new Map<string, Call>()

  function place(
    socket: HubSocket,
    called: Pick<PeopleCall, 'calleeId' | 'callee' | 'type'>,
    ring: (call: Call) => Callee,
  ) {
    const callerId = socket.data.user!.id
    const record = { id: randomUUID(), callerId, caller: describePerson(home, callerId), ...called }
    const call: Call = { record, caller: appRoom(socket), isAnswered: false, callee: nobody }
    calls.set(record.id, call)
    socket.emit('people:call:initiated', record)
    call.callee = ring(call)
    hub.after(RINGS_FOR_MS, () => {
      if (!call.isAnswered) end(call, 'missed')
    })
  }

  const isOn = (call: Call) => calls.has(call.record.id)
  const toCaller = ({ caller, record }: Call, signal: CallSignal) =>
    emitTo(caller, 'people:call:signal', { callId: record.id, signal })

  function answered(call: Call, answer?: Description) {
    call.isAnswered = true
    emitTo(call.caller, 'people:call:answered', call.record)
    if (answer) toCaller(call, { type: 'answer', data: answer })
  }

  /** Ends a call and notifies both sides. The side that hung up ignores the event. */
  function end(call: Call, ending: Ending = 'ended', callee = call.callee) {
    if (!calls.delete(call.record.id)) return
    emitTo(call.caller, `people:call:${ending}`, { callId: call.record.id })
    callee.end()
  }

  /** Rings in all apps of the called user, until one of them answers. */
  function ringPerson(call: Call, offer: Description): Callee {
    const { id: callId, calleeId } = call.record
    const apps = () =>
      call.answeredIn ? io.to(call.answeredIn) : io.to(`user:${calleeId}`).except(call.caller)
    apps().emit('people:call:incoming', { ...call.record, offer })
    return {
      signal: (signal) => apps().emit('people:call:signal', { callId, signal }),
      end: () => apps().emit(`people:call:${call.isAnswered ? 'ended' : 'missed'}`, { callId }),
    }
  }

  function ringAbsent(call: Call, offer: Description): Callee {
    let hangUp: (() => void) | undefined
    hub.after(PICKS_UP_AFTER_MS, async () => {
      if (!isOn(call)) return
      if (declining.includes(call.record.calleeId)) return end(call, 'rejected')
      try {
        const { answer, close } = await answerWithEcho(hub, offer, () => end(call))
        hangUp = close
        if (isOn(call)) answered(call, answer)
        else close()
      } catch (error) {
        console.error('[Hub] A call could not be answered:', error)
        end(call, 'missed')
      }
    })
    return { signal() {}, end: () => hangUp?.() }
  }

  function ringPanel(call: Call, offer: Description): Callee {
    const { id: bridgeCallId, calleeId, caller } = call.record
    const panel = `panel:${calleeId}`
    const command = (command: string, payload: object) =>
      emitTo(panel, 'touch:command', { command, payload: { ...payload, bridgeCallId } })
    if (io.sockets.adapter.rooms.has(panel)) {
      command('call:incoming', { fromPanelName: caller?.fullName, offer })
    } else hub.after(PICKS_UP_AFTER_MS, () => end(call, 'rejected'))
    return {
      signal({ type, data }) {
        if (type === 'ice-candidate')
          emitTo(panel, 'touch:call:ice', { candidate: data, bridgeCallId })
      },
      end: () => command('call:end', {}),
    }
  }

  const isOffer = (offer: unknown): offer is Description =>
    typeof (offer as Description | undefined)?.sdp === 'string'
  const refuse = (socket: HubSocket, message: string) => socket.emit('people:error', { message })

  hub.onSocket<{ calleeId?: string; type?: CallType; offer?: unknown } | null>(
    'people:call:initiate',
    (payload, socket) => {
      const callee = home.users.find(({ id }) => id === payload?.calleeId)
      const offer = payload?.offer
      if (!socket.data.user) return
      if (!callee || !isOffer(offer)) return refuse(socket, 'This person cannot be called')
      const isSelf = callee.id === socket.data.user.id
      const apps = io.sockets.adapter.rooms.get(`user:${callee.id}`)?.size ?? 0
      if (isSelf && apps < 2) return refuse(socket, 'You are signed in on no other device')
      const type = payload?.type === 'video' ? 'video' : 'audio'
      place(
        socket,
        { calleeId: callee.id, callee: describePerson(home, callee.id), type },
        (call) => (apps > 0 ? ringPerson(call, offer) : ringAbsent(call, offer)),
      )
    },
  )
  hub.onSocket<{ panelId?: string; offer?: unknown } | null>(
    'people:call:panel',
    (payload, socket) => {
      const panel = home.panels.find(({ id }) => id === payload?.panelId)
      const offer = payload?.offer
      if (!socket.data.user) return
      if (!panel || !isOffer(offer)) return refuse(socket, 'This panel cannot be called')
      place(socket, { calleeId: panel.id, type: 'audio' }, (call) => ringPanel(call, offer))
    },
  )

  /** Listens for an event of a call, and ignores apps that don't take part in it. */
  function onCallEvent<P extends { callId?: string }>(
    event: string,
    act: (call: Call, side: 'caller' | 'callee', payload: P, socket: HubSocket) => void,
  ) {
    hub.onSocket<P | null>(`people:call:${event}`, (payload, socket) => {
      const call = calls.get(payload?.callId ?? '')
      if (!call) return
      const room = appRoom(socket)
      const isCallee = call.answeredIn
        ? call.answeredIn === room
        : socket.data.user?.id === call.record.calleeId
      if (room === call.caller) act(call, 'caller', payload!, socket)
      else if (isCallee) act(call, 'callee', payload!, socket)
    })
  }
  onCallEvent('answer', (call, side, _, socket) => {
    if (side === 'caller' || call.isAnswered) return
    const { id: callId, calleeId } = call.record
    call.answeredIn = appRoom(socket)
    io.to(`user:${calleeId}`)
      .except([call.caller, socket.id])
      .emit('people:call:missed', { callId })
    answered(call)
  })
  onCallEvent('reject', (call, side) => {
    if (side === 'callee' && !call.isAnswered) end(call, 'rejected')
  })
  onCallEvent('end', (call) => end(call))
  onCallEvent<{ callId?: string; signal: CallSignal }>('signal', (call, side, { signal }) => {
    if (side === 'caller') call.callee.signal(signal)
    else toCaller(call, signal)
  })

  /**
   * Listens for an event of a wall panel that a user is calling. Calls between two panels have no
   * `bridgeCallId`, and `panelCalls` handles them.
   */
  function onPanelEvent<P>(event: string, act: (call: Call, payload: P) => void) {
    hub.onSocket<(P & { bridgeCallId?: string }) | null>(
      `touch:call:${event}`,
      (payload, { data }) => {
        const call = calls.get(payload?.bridgeCallId ?? '')
        if (call && call.record.calleeId === data.panelId) act(call, payload!)
      },
    )
  }
  onPanelEvent<{ answer?: Description }>('answer', (call, { answer }) => answered(call, answer))
  onPanelEvent<{ candidate: RTCIceCandidateInit }>('ice', (call, { candidate }) =>
    toCaller(call, { type: 'ice-candidate', data: candidate }),
  )
  // The panel already shows that the call has ended, so it needs no event.
  onPanelEvent('end', (call) => end(call, call.isAnswered ? 'ended' : 'rejected', nobody))

  hub.onConnect((socket) => {
    if (!socket.data.user) return
    const room = appRoom(socket)
    void socket.join(room)
    socket.on('disconnect', () =>
      hub.after(BACK_WITHIN_MS, () => {
        if (io.sockets.adapter.rooms.has(room)) return
        for (const call of calls.values()) {
          if (call.caller === room || call.answeredIn === room) end(call)
        }
      }),
    )
  })
  hub.onStop(() => calls.forEach(({ callee }) => callee.end()))
}
