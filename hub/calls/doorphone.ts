/*
 * Runs the calls of the doorphones and holds them in a list, newest first. A call starts when the
 * doorbell rings or when a client calls the door. It then goes from `ringing` to `active` to
 * `ended`, or straight from `ringing` to `ended` or `rejected`. HTTP requests and timers both
 * cause these changes, so each of them checks the status before acting. Clients learn of the
 * changes through `intercom:` events.
 */
import { randomUUID } from 'node:crypto'
import type { IntercomCall, SipDevice } from '@/calls/doorphone/types'
import type { CameraWithSettings } from '@/cameras/settings/types'
import type { Camera } from '@/cameras/types'
import type { cameraStreams } from '../cameras/streams'
import { allow, find, HubError, type RequestContext } from '../http'
import type { Hub } from '../hub'

const RING_MS = 60_000
/**
 * Ends an answered call after this time. Otherwise the doorphone would stay busy if a user closes
 * the app without hanging up.
 */
const CALL_MS = 180_000
const ANSWER_DELAY_MS = 2000
/** Delays the automatic answer, so that the doorphone can be heard ringing first. */
const AUTO_ANSWER_DELAY_MS = 1500
const BELL_MS = 2000
const OPENER_DEVICE = 'garden-gate'
const BELL_DEVICE = 'doorbell'
/**
 * The key is the status that the call has, not the one that the request needs. For example,
 * opening the door during `ringing` is refused with “Nobody has answered yet”.
 */
const refusalTexts = {
  ringing: 'Nobody has answered yet',
  active: 'Somebody else has answered',
  ended: 'The call has ended',
  rejected: 'The call has ended',
}

const isDoorphone = (camera: CameraWithSettings) => camera.sip_enabled === true
const answersAutomatically = (camera: CameraWithSettings) => camera.sip_auto_answer === true

/**
 * Calls between the doorphone and the household. All clients are notified of a call, and one of
 * them can answer it.
 */
export function doorphone(hub: Hub, streams: ReturnType<typeof cameraStreams>) {
  const { api, home, emit } = hub
  // The history begins with three closed calls from 3, 20 and 27 hours ago, the second of them
  // rejected. They are in the same order that `unshift` keeps later, and as none is open, they
  // don't block a new call.
  const calls: IntercomCall[] = [-3, -20, -27].map((hours, index) => {
    const startedAt = new Date(Date.now() + hours * 3600_000).toISOString()
    const camera = cameraOf('front-door-camera')
    return { ...newCall(camera, 'inbound'), startedAt, status: index === 1 ? 'rejected' : 'ended' }
  })

  // A camera without a doorphone gets the same 404 as an unknown id.
  function cameraOf(id: string): Camera {
    const camera = home.cameras.find(({ cameraId }) => cameraId === id)
    if (!camera || !isDoorphone(camera)) throw new HubError(404, 'Doorphone not found')
    return camera
  }

  /** Refuses the request unless it comes from a resident, guest, administrator or wall panel. */
  const allowCalls = (request: RequestContext) => {
    if (!request.get('panelId')) allow(request, 'resident', 'guest')
  }

  function newCall({ cameraId, cameraName }: Camera, direction: IntercomCall['direction']) {
    const call: IntercomCall = {
      id: randomUUID(),
      sipCallId: `${randomUUID()}@hub`,
      cameraId,
      cameraName,
      fromUri: `sip:${cameraId}@hub.local`,
      direction,
      status: 'ringing',
      startedAt: new Date().toISOString(),
      doorOpened: false,
    }
    return call
  }

  const isOpen = ({ status }: IntercomCall) => status === 'ringing' || status === 'active'

  /** Returns the reason why this doorphone can't start a call now, or undefined. */
  function refusalFor({ cameraId, connected }: Camera): HubError | undefined {
    if (!connected) return new HubError(503, 'The doorphone cannot be reached')
    // Allows at most one open call per doorphone. `closeCall` relies on this when it removes the
    // camera from `streams.visited`, since no other call can still need it there.
    if (calls.some((call) => call.cameraId === cameraId && isOpen(call))) {
      return new HubError(409, 'Somebody talks at this door already')
    }
  }

  // Callers must check `refusalFor` first, because this function doesn't.
  function startCall(camera: Camera, direction: IntercomCall['direction']): IntercomCall {
    const call = newCall(camera, direction)
    calls.unshift(call)
    streams.visited.add(camera.cameraId)
    // The timer isn't cancelled when somebody answers, so it checks the status when it fires. It
    // uses `closeCall` rather than `hangUp`, so clients get `call_missed` instead of `call_ended`.
    hub.after(RING_MS, () => {
      if (call.status !== 'ringing') return
      closeCall(call, 'ended')
      emit('intercom:call_missed', { callId: call.id })
    })
    return call
  }

  // Doesn't check the status itself. Callers make sure that the call is still ringing, otherwise a
  // closed call would become active again.
  function answerCall(call: IntercomCall) {
    Object.assign(call, { status: 'active', answeredAt: new Date().toISOString() })
    emit('intercom:call_answered', { callId: call.id })
    hub.after(CALL_MS, () => {
      if (call.status === 'active') hangUp(call)
    })
  }

  function hangUp(call: IntercomCall) {
    closeCall(call, 'ended')
    emit('intercom:call_ended', { callId: call.id, reason: 'hangup' })
  }

  // Sends no event, because the three callers announce different things: a missed call, a
  // rejection or a hang-up.
  function closeCall(call: IntercomCall, status: 'ended' | 'rejected') {
    Object.assign(call, { status, endedAt: new Date().toISOString() })
    streams.visited.delete(call.cameraId)
  }

  /**
   * Returns the call whose id is in the path, or refuses the request if the call doesn't have this
   * status.
   */
  function callWithStatus(status: IntercomCall['status'], request: RequestContext): IntercomCall {
    allowCalls(request)
    const call = find(calls, request.req.param('id') ?? '', 'Call')
    if (call.status !== status) throw new HubError(409, refusalTexts[call.status])
    return call
  }

  api.get('/intercom/calls', (request) => {
    // A missing parameter becomes NaN, for which the defaults 0 and 50 apply. A limit of 0 also
    // means 50. For example, an offset of 20 and a limit of 10 return the calls at positions 20 to
    // 29.
    const [offset, limit] = [request.req.query('offset'), request.req.query('limit')].map(Number)
    const page = calls.slice(offset || 0, (offset || 0) + (limit || 50))
    return request.json({ calls: page, total: calls.length })
  })
  api.get('/intercom/calls/active', (request) => request.json(calls.filter(isOpen)))
  api.get('/intercom/devices', (request) =>
    request.json(
      home.cameras.filter(isDoorphone).map((camera): SipDevice => ({
        id: camera.cameraId,
        cameraName: camera.cameraName,
        liveStatus: { online: camera.connected === true },
        sip_auto_answer: answersAutomatically(camera),
      })),
    ),
  )
  api.post('/intercom/calls/:id/answer', (request) => {
    const call = callWithStatus('ringing', request)
    // Nothing is awaited between the check and this change, so if two clients answer at once, the
    // second finds the call active and gets a 409.
    answerCall(call)
    const whepUrl = streams.addressFor(request, cameraOf(call.cameraId))
    return request.json({ streamEndpoint: { whepUrl, iceServers: [] } })
  })
  api.post('/intercom/calls/:id/reject', (request) => {
    const call = callWithStatus('ringing', request)
    closeCall(call, 'rejected')
    emit('intercom:call_ended', { callId: call.id, reason: 'rejected' })
    return request.json({})
  })
  api.post('/intercom/calls/:id/hangup', (request) => {
    allowCalls(request)
    const call = find(calls, request.req.param('id'), 'Call')
    // Unlike the other actions, hanging up is possible in two statuses, so `callWithStatus`
    // doesn't fit here.
    if (!isOpen(call)) throw new HubError(409, refusalTexts[call.status])
    hangUp(call)
    return request.json({})
  })
  api.post('/intercom/calls/:id/door-open', (request) => {
    const call = callWithStatus('active', request)
    // The opener is triggered at most once per call, and `callWithStatus` has made sure that
    // somebody has answered.
    if (call.doorOpened) throw new HubError(409, 'The door is open already')
    call.doorOpened = true
    home.command(OPENER_DEVICE, 'unlock', true)
    emit('intercom:door_opened', { callId: call.id })
    return request.json({ success: true })
  })
  api.post('/intercom/cameras/:id/call', (request) => {
    allowCalls(request)
    const camera = cameraOf(request.req.param('id'))
    const refusal = refusalFor(camera)
    if (refusal) throw refusal
    const call = startCall(camera, 'outbound')
    // Simulates that somebody stands at the door and answers.
    hub.after(ANSWER_DELAY_MS, () => call.status === 'ringing' && answerCall(call))
    const { id, sipCallId, status } = call
    return request.json({ callId: id, sipCallId, status })
  })

  hub.internalEvents.on('doorbell', (cameraId) => {
    const camera = cameraOf(cameraId)
    // While a call with this doorphone is open, or if it isn't connected, ringing again has no
    // effect: no call, no event and no bell.
    if (refusalFor(camera)) return
    const call = startCall(camera, 'inbound')
    emit('intercom:incoming_call', call)
    if (answersAutomatically(camera)) {
      // Somebody may have answered or rejected the call in the meantime, so the status is checked
      // again.
      hub.after(AUTO_ANSWER_DELAY_MS, () => call.status === 'ringing' && answerCall(call))
    }
    home.setValue(BELL_DEVICE, 'ringing', true)
    // The bell is switched off after two seconds, whereas the call can go on ringing for up to a
    // minute.
    hub.after(BELL_MS, () => home.setValue(BELL_DEVICE, 'ringing', false))
  })
}
