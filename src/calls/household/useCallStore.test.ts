// @vitest-environment node
import { io, type Socket } from 'socket.io-client'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { MediaStream, MediaStreamTrack, RTCPeerConnection } from 'werift'
import { useAuthStore } from '@/core/useAuthStore'
import { useToastStore } from '@/shell/useToastStore'
import { answerWithEcho } from '../../../hub/calls/answerWithEcho'
import { issueToken } from '../../../hub/sessions'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import { isTalking } from '../talks'
import type { SessionDescription } from '../voiceLink'
import type { CallSignal, PeopleCall } from './types'
import { useCallStore } from './useCallStore'

/* Runs the store against the demonstration hub, with real WebRTC connections to other clients. */

let calls: ReturnType<typeof useCallStore>
/** All microphones that were opened during a test. */
let microphones: MediaStreamTrack[] = []
/**
 * The stubbed `getUserMedia` reads this variable at each call, so a test can swap in its own
 * version after the setup.
 */
let openMicrophone: (constraints: MediaStreamConstraints) => Promise<MediaStream>
const others: Socket[] = []

runHub()
beforeAll(() => {
  vi.stubGlobal('RTCPeerConnection', RTCPeerConnection)
  vi.stubGlobal('MediaStream', MediaStream)
  vi.stubGlobal('navigator', {
    mediaDevices: {
      getUserMedia: (constraints: MediaStreamConstraints) => openMicrophone(constraints),
    },
  })
  // One store instance serves all the tests, so each test must leave it without a call.
  calls = useCallStore()
})
beforeEach(async () => {
  microphones = []
  openMicrophone = async ({ video }) => {
    // With `video`, this failure makes the link ask again for sound only, so a video call still
    // gets one audio track.
    if (video) throw new DOMException('There is no camera', 'NotFoundError')
    const track = new MediaStreamTrack({ kind: 'audio' })
    microphones.push(track)
    return new MediaStream([track])
  }
  await signIn()
})
afterEach(() => {
  useAuthStore().logout()
  useToastStore().clearAll()
  // `splice(0)` also empties the list, so a later test doesn't close the same sockets again. This
  // comes before the checks, so that a failing check leaves no client connected.
  others.splice(0).forEach((socket) => socket.close())
  expect(calls.callStatus).toBe('idle')
  expect(microphones.filter(({ stopped }) => !stopped)).toEqual([])
})

interface Heard {
  event: string
  payload: { callId?: string; id?: string; signal?: CallSignal }
}

/** Connects another user's app, or a wall panel, to the hub. */
async function join(kind: 'access' | 'panel', id: string, deviceId = id) {
  const auth = { token: issueToken(kind, id), deviceId }
  const socket = io(hub.url, { auth, transports: ['websocket'], forceNew: true })
  const heard: Heard[] = []
  // Listen before the connection is there, so that no early event is missed.
  socket.onAny((event, payload) => heard.push({ event, payload }))
  others.push(socket)
  await vi.waitFor(() => expect(socket.connected).toBe(true))
  // Returns the payload of the first matching event, even if it arrived before this call. To wait
  // for a repeated event, a test must empty `heard` first.
  const hears = (event: string) =>
    vi.waitFor(() => {
      const found = heard.find((one) => one.event === event)
      expect(found, event).toBeDefined()
      return found!.payload
    })
  return { socket, heard, hears }
}

const toasts = () => useToastStore().toasts.map(({ message }) => message)
const status = (wanted: string) => vi.waitFor(() => expect(calls.callStatus).toBe(wanted))

/** Sends an incoming call of another user to this device, without a WebRTC offer. */
function ring(id: string, caller = 'jonas') {
  const call: PeopleCall = { id, callerId: caller, calleeId: 'anna', type: 'audio' }
  hub.hub.emitTo('user:anna', 'people:call:incoming', { ...call, caller: { username: caller } })
  return vi.waitFor(() => expect(calls.activeCall?.id).toBe(id))
}

test('a call to another user begins when they answer, and ends when they decline', async () => {
  // A video call is also possible without a camera.
  await calls.initiateCall('jonas', 'video', 'Jonas Weber')
  await status('active')
  // `activeCall` is the hub's record, not the name passed above, so this shows that the record has
  // arrived.
  expect(calls.activeCall?.callee?.fullName).toBe('Jonas Weber')
  await vi.waitFor(() => expect(calls.remoteStream?.getTracks()).toHaveLength(1))
  calls.endCall()

  // No name is passed here, so the name in the message has to come from the hub's record.
  await calls.initiateCall('milena')
  await status('idle')
  expect(toasts()).toEqual(['Milena Horvat declined the call'])
})

test('a wall panel can be called, and both sides can end the call', async () => {
  const panel = await join('panel', 'hall-panel')
  await calls.callPanel({ id: 'hall-panel', name: 'Hall Panel' })
  const { command, payload } = (await panel.hears('touch:command')) as {
    command: string
    payload: { offer: SessionDescription; bridgeCallId: string; fromPanelName: string }
  }
  expect([command, payload.fromPanelName]).toEqual(['call:incoming', 'Anna Novak'])
  const { bridgeCallId } = payload
  // The store holds its candidates back until the call has its id. Once one arrives here, the
  // store therefore knows the id.
  await panel.hears('touch:call:ice')
  // Without the call's id, the event belongs to a call between two panels. It mustn't end this
  // call.
  panel.socket.emit('touch:call:end', {})
  const peer = await answerWithEcho(hub.hub, payload.offer, () => {})
  panel.socket.emit('touch:call:answer', { bridgeCallId, answer: peer.answer })
  await status('active')
  await vi.waitFor(() => expect(calls.remoteStream).not.toBeNull())
  panel.socket.emit('touch:call:end', { bridgeCallId })
  await status('idle')
  peer.close()

  // Forget the first call's events, so that the last check can only be met by the second call.
  panel.heard.length = 0
  await calls.callPanel({ id: 'hall-panel', name: 'Hall Panel' })
  // Wait for the id: without it, `endCall` has nothing to send to the hub yet.
  await vi.waitFor(() => expect(calls.activeCall).not.toBeNull())
  calls.endCall()
  await vi.waitFor(() => expect(panel.heard.at(-1)?.payload).toMatchObject({ command: 'call:end' }))
})

test('a call that is cancelled before it has an id stops ringing, or never rings', async () => {
  const jonas = await join('access', 'jonas')
  await calls.initiateCall('jonas')
  // The user ends the call after it was sent to the hub, but before it has an id.
  calls.endCall()
  // The hub still rings Jonas. When the id arrives, the store finds that its call is gone and
  // sends `people:call:end` with that id.
  const { id } = await jonas.hears('people:call:incoming')
  expect(await jonas.hears('people:call:missed')).toEqual({ callId: id })

  // The user cancels the call while the browser still asks for permission to use the microphone.
  jonas.heard.length = 0
  let open = (_: MediaStream) => {}
  openMicrophone = () => new Promise((resolve) => (open = resolve))
  const another = calls.initiateCall('jonas')
  // The talk is registered before the microphone is requested, so this is already true while the
  // permission is pending.
  expect(isTalking.value).toBe(true)
  calls.endCall()
  expect(isTalking.value).toBe(false)
  const late = new MediaStreamTrack({ kind: 'audio' })
  microphones.push(late)
  // The link was closed meanwhile, so it stops the late stream at once, and `offer` resolves to
  // undefined. `initiateCall` then returns without sending anything.
  open(new MediaStream([late]))
  await another
  expect(late.stopped).toBe(true)
  expect(jonas.heard.map(({ event }) => event)).not.toContain('people:call:incoming')
})

test('after a call without any response from the hub, the next one works', async () => {
  const event = 'people:call:initiate'
  const app = [...hub.hub.io.sockets.sockets.values()].find(({ data }) => data.user?.id === 'anna')!
  const listeners = app.listeners(event)
  // Take the hub's handlers away, so that the call gets neither an id nor an error. They are put
  // back below.
  app.removeAllListeners(event)
  const isIgnored = new Promise((resolve) => app.once(event, resolve))
  // The timer starts when the call is created, so the spy has to be in place before that.
  const timers = vi.spyOn(globalThis, 'setTimeout')
  await calls.initiateCall('jonas', 'audio', 'Jonas')
  await isIgnored
  // Find the call's own timeout by its 120,000 ms and run it directly, instead of waiting two
  // minutes.
  const [giveUp] = timers.mock.calls.find(([, ms]) => ms === 120_000)!
  timers.mockRestore()
  giveUp()
  expect([calls.callStatus, toasts()]).toEqual(['idle', ['Jonas did not answer']])

  for (const listener of listeners) app.on(event, listener)
  // If the first call still waited for an id, it would take this call's id, and this call would
  // never become active.
  await calls.initiateCall('jonas')
  await status('active')
})

test('when one device answers, the user’s other devices and tabs stop ringing', async () => {
  const answering = await join('access', 'jonas', 'desk')
  const rung = [await join('access', 'jonas', 'desk'), await join('access', 'jonas', 'phone')]
  await calls.initiateCall('jonas')
  const { id: callId } = await answering.hears('people:call:incoming')
  // No WebRTC answer follows: `people:call:answered` alone makes the caller's call active.
  answering.socket.emit('people:call:answer', { callId })
  for (const app of rung) expect(await app.hears('people:call:missed')).toEqual({ callId })
  await status('active')
  expect(answering.heard.map(({ event }) => event)).not.toContain('people:call:missed')
})

test('a second call rings without ending the first one, until it is answered', async () => {
  await calls.initiateCall('jonas')
  await status('active')
  const first = calls.activeCall!.id
  await ring('second')
  expect(calls.callStatus).toBe('ringing')
  expect(calls.remoteStream).not.toBeNull()
  // An unknown id must match no call. Only an event without an id falls back to the current call.
  hub.hub.emitTo('user:anna', 'people:call:missed', { callId: 'a stranger’s' })
  hub.hub.emitTo('user:anna', 'people:call:missed', { callId: 'second' })
  await vi.waitFor(() => expect(calls.activeCall?.id).toBe(first))
  expect([calls.callStatus, microphones[0]!.stopped]).toEqual(['active', false])

  await ring('third')
  await calls.answerCall('third')
  // Answering hangs up the other calls, which stops the first call's microphone.
  expect([calls.activeCall?.id, microphones[0]!.stopped]).toEqual(['third', true])
  hub.hub.emitTo('user:anna', 'people:call:ended', null)
  await status('idle')
})

test('ICE candidates that arrive while the phone is ringing are used when the call is answered', async () => {
  const jonas = await join('access', 'jonas')
  const peer = new RTCPeerConnection({ iceServers: [] })
  const candidates: CallSignal[] = []
  peer.onIceCandidate.subscribe((data) => data && candidates.push({ type: 'ice-candidate', data }))
  peer.addTrack(new MediaStreamTrack({ kind: 'audio' }))
  const offer = await peer.createOffer()
  await peer.setLocalDescription(offer)
  await vi.waitFor(() => expect(peer.iceGatheringState).toBe('complete'))
  // Cut the candidates out of the offer, so that the store gets them only as the separate signals
  // below.
  const bare = offer.sdp.replaceAll(/a=(candidate|end-of-candidates).*\r\n/g, '')
  jonas.socket.emit('people:call:initiate', {
    calleeId: 'anna',
    type: 'audio',
    offer: { type: 'offer', sdp: bare },
  })
  const { id: callId } = await jonas.hears('people:call:initiated')
  for (const signal of candidates) jonas.socket.emit('people:call:signal', { callId, signal })
  await status('ringing')
  // The early candidates wait for the offer to be applied. If they didn't, adding them would open
  // the microphone while the phone still rings.
  expect(microphones).toEqual([])

  await calls.answerCall(callId!)
  await jonas.hears('people:call:answered')
  const { signal } = await jonas.hears('people:call:signal')
  // `hears` returns the first signal, so the answer must be sent before this device's candidates.
  expect(signal?.type).toBe('answer')
  await peer.setRemoteDescription(signal!.data as { type: 'answer'; sdp: string })
  await vi.waitFor(() => expect(peer.connectionState).toBe('connected'))
  jonas.socket.emit('people:call:end', { callId })
  await status('idle')
  await peer.close()
})

test('if a call can’t be made or answered, the reason is shown', async () => {
  openMicrophone = () => Promise.reject(new DOMException('No', 'NotAllowedError'))
  await calls.initiateCall('jonas')
  await ring('incoming')
  await calls.answerCall('incoming')
  openMicrophone = async () => new MediaStream([new MediaStreamTrack({ kind: 'audio' })])
  // The microphone works now, so the offer is sent, and the refusal comes from the hub as
  // `people:error`.
  await calls.initiateCall('nobody')
  await status('idle')
  const refused = 'Microphone permission denied. Please allow microphone access in app settings.'
  expect(toasts()).toEqual([refused, refused, 'This person cannot be called'])
  expect(calls.error).toBe('This person cannot be called')
})
