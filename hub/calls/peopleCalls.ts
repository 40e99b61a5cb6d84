import { randomUUID } from 'node:crypto'
import type { CallSignal, CallType, PeopleCall } from '@/calls/household/types'
import type { SessionDescription } from '@/calls/voiceLink'
import type { Hub, HubSocket } from '../hub'
import { describePerson } from '../people'
import { answerWithEcho } from './answerWithEcho'
import { appRoom } from './appRoom'

const PICK_UP_DELAY_MS = 2500
const RING_MS = 45_000
/** A client that doesn't reconnect within this time loses its calls. */
const RECONNECT_MS = 15_000
/**
 * Users whose status is "do not disturb". If they aren't connected, the hub rejects calls for them.
 */
const doNotDisturbIds = ['milena']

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
  callerRoom: string
  /** Socket.IO room of the app that answered. */
  calleeRoom?: string
  isAnswered: boolean
  callee: Callee
}

const noCallee: Callee = { signal() {}, end() {} }

type Ending = 'ended' | 'rejected' | 'missed'

/** Audio and video calls from one user to another, or to a wall panel. */
export function peopleCalls(hub: Hub) {
  const { home, io, emitTo } = hub
  const calls = new Map<string, Call>()

  function startCall(
    socket: HubSocket,
    calleeFields: Pick<PeopleCall, 'calleeId' | 'callee' | 'type'>,
    ring: (call: Call) => Callee,
  ) {
    const callerId = socket.data.user!.id
    const record = {
      id: randomUUID(),
      callerId,
      caller: describePerson(home, callerId),
      ...calleeFields,
    }
    const call: Call = { record, callerRoom: appRoom(socket), isAnswered: false, callee: noCallee }
    calls.set(record.id, call)
    socket.emit('people:call:initiated', record)
    call.callee = ring(call)
    hub.after(RING_MS, () => {
      if (!call.isAnswered) endCall(call, 'missed')
    })
  }

  const isOn = (call: Call) => calls.has(call.record.id)
  const signalCaller = ({ callerRoom, record }: Call, signal: CallSignal) =>
    emitTo(callerRoom, 'people:call:signal', { callId: record.id, signal })

  function markAnswered(call: Call, answer?: SessionDescription) {
    call.isAnswered = true
    emitTo(call.callerRoom, 'people:call:answered', call.record)
    if (answer) signalCaller(call, { type: 'answer', data: answer })
  }

  /** Ends a call and notifies both sides. The side that hung up ignores the event. */
  function endCall(call: Call, ending: Ending = 'ended', callee = call.callee) {
    if (!calls.delete(call.record.id)) return
    emitTo(call.callerRoom, `people:call:${ending}`, { callId: call.record.id })
    callee.end()
  }

  /** Rings in all apps of the called user, until one of them answers. */
  function ringPerson(call: Call, offer: SessionDescription): Callee {
    const { id: callId, calleeId } = call.record
    const apps = () =>
      call.calleeRoom ? io.to(call.calleeRoom) : io.to(`user:${calleeId}`).except(call.callerRoom)
    apps().emit('people:call:incoming', { ...call.record, offer })
    return {
      signal: (signal) => apps().emit('people:call:signal', { callId, signal }),
      end: () => apps().emit(`people:call:${call.isAnswered ? 'ended' : 'missed'}`, { callId }),
    }
  }

  function simulateCallee(call: Call, offer: SessionDescription): Callee {
    let hangUp: (() => void) | undefined
    hub.after(PICK_UP_DELAY_MS, async () => {
      if (!isOn(call)) return
      if (doNotDisturbIds.includes(call.record.calleeId)) return endCall(call, 'rejected')
      try {
        const { answer, close } = await answerWithEcho(hub, offer, () => endCall(call))
        hangUp = close
        if (isOn(call)) markAnswered(call, answer)
        else close()
      } catch (error) {
        console.error('[Hub] A call could not be answered:', error)
        endCall(call, 'missed')
      }
    })
    return { signal() {}, end: () => hangUp?.() }
  }

  function ringPanel(call: Call, offer: SessionDescription): Callee {
    const { id: bridgeCallId, calleeId, caller } = call.record
    const panel = `panel:${calleeId}`
    const command = (command: string, payload: object) =>
      emitTo(panel, 'touch:command', { command, payload: { ...payload, bridgeCallId } })
    if (io.sockets.adapter.rooms.has(panel)) {
      command('call:incoming', { fromPanelName: caller?.fullName, offer })
    } else hub.after(PICK_UP_DELAY_MS, () => endCall(call, 'rejected'))
    return {
      signal({ type, data }) {
        if (type === 'ice-candidate')
          emitTo(panel, 'touch:call:ice', { candidate: data, bridgeCallId })
      },
      end: () => command('call:end', {}),
    }
  }

  const isOffer = (offer: unknown): offer is SessionDescription =>
    typeof (offer as SessionDescription | undefined)?.sdp === 'string'
  const reportError = (socket: HubSocket, message: string) =>
    socket.emit('people:error', { message })

  hub.onSocket<{ calleeId?: string; type?: CallType; offer?: unknown } | null>(
    'people:call:initiate',
    (payload, socket) => {
      const callee = home.users.find(({ id }) => id === payload?.calleeId)
      const offer = payload?.offer
      if (!socket.data.user) return
      if (!callee || !isOffer(offer)) return reportError(socket, 'This person cannot be called')
      const isSelf = callee.id === socket.data.user.id
      const apps = io.sockets.adapter.rooms.get(`user:${callee.id}`)?.size ?? 0
      if (isSelf && apps < 2) return reportError(socket, 'You are signed in on no other device')
      const type = payload?.type === 'video' ? 'video' : 'audio'
      startCall(
        socket,
        { calleeId: callee.id, callee: describePerson(home, callee.id), type },
        (call) => (apps > 0 ? ringPerson(call, offer) : simulateCallee(call, offer)),
      )
    },
  )
  hub.onSocket<{ panelId?: string; offer?: unknown } | null>(
    'people:call:panel',
    (payload, socket) => {
      const panel = home.panels.find(({ id }) => id === payload?.panelId)
      const offer = payload?.offer
      if (!socket.data.user) return
      if (!panel || !isOffer(offer)) return reportError(socket, 'This panel cannot be called')
      startCall(socket, { calleeId: panel.id, type: 'audio' }, (call) => ringPanel(call, offer))
    },
  )

  /**
   * Listens for an event of a call. Events from apps that don't take part in the call are ignored.
   */
  function onCallEvent<P extends { callId?: string }>(
    event: string,
    act: (call: Call, side: 'caller' | 'callee', payload: P, socket: HubSocket) => void,
  ) {
    hub.onSocket<P | null>(`people:call:${event}`, (payload, socket) => {
      const call = calls.get(payload?.callId ?? '')
      if (!call) return
      const room = appRoom(socket)
      const isCallee = call.calleeRoom
        ? call.calleeRoom === room
        : socket.data.user?.id === call.record.calleeId
      if (room === call.callerRoom) act(call, 'caller', payload!, socket)
      else if (isCallee) act(call, 'callee', payload!, socket)
    })
  }
  onCallEvent('answer', (call, side, _, socket) => {
    if (side === 'caller' || call.isAnswered) return
    const { id: callId, calleeId } = call.record
    call.calleeRoom = appRoom(socket)
    io.to(`user:${calleeId}`)
      .except([call.callerRoom, socket.id])
      .emit('people:call:missed', { callId })
    markAnswered(call)
  })
  onCallEvent('reject', (call, side) => {
    if (side === 'callee' && !call.isAnswered) endCall(call, 'rejected')
  })
  onCallEvent('end', (call) => endCall(call))
  onCallEvent<{ callId?: string; signal: CallSignal }>('signal', (call, side, { signal }) => {
    if (side === 'caller') call.callee.signal(signal)
    else signalCaller(call, signal)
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
  onPanelEvent<{ answer?: SessionDescription }>('answer', (call, { answer }) =>
    markAnswered(call, answer),
  )
  onPanelEvent<{ candidate: RTCIceCandidateInit }>('ice', (call, { candidate }) =>
    signalCaller(call, { type: 'ice-candidate', data: candidate }),
  )
  // The panel has ended the call itself, so it needn't be notified. `noCallee` takes the panel's
  // place and does nothing.
  onPanelEvent('end', (call) => endCall(call, call.isAnswered ? 'ended' : 'rejected', noCallee))

  hub.onConnect((socket) => {
    if (!socket.data.user) return
    const room = appRoom(socket)
    void socket.join(room)
    socket.on('disconnect', () =>
      hub.after(RECONNECT_MS, () => {
        if (io.sockets.adapter.rooms.has(room)) return
        for (const call of calls.values()) {
          if (call.callerRoom === room || call.calleeRoom === room) endCall(call)
        }
      }),
    )
  })
  hub.onStop(() => calls.forEach(({ callee }) => callee.end()))
}
