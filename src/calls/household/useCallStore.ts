import { defineStore } from 'pinia'
import { computed, ref, shallowRef, watch } from 'vue'
import { onHubConnect, onHubEvent } from '@/core/hubEvents'
import { sendNow } from '@/core/sendNow'
import { onSessionEnd } from '@/core/session'
import { useSocketStore } from '@/core/useSocketStore'
import { startRingbackTone, startRingTone } from '@/media/audio/callTones'
import { useToast } from '@/shell/useToast'
import { reasonOf } from '@/ui/useActions'
import type { Description } from '../voiceLink'
import { nameOfCall } from './callNames'
import { holdCall, type HeldCall } from './heldCall'
import type { CallSignal, CallType, PeopleCall } from './types'

const notAnswered = (name: string) => `${name} did not answer`

/** This device's calls with other users and with wall panels. */
export const useCallStore = defineStore('call', () => {
  /**
   * All calls of this device. The last one is shown. The one before it is the call that it has
   * interrupted.
   */
  const held = shallowRef<HeldCall[]>([])
  const current = computed(() => held.value.at(-1))
  const error = ref<string | null>(null)
  /**
   * Outgoing calls that were sent to the hub and have no id yet. The hub sends the ids in the same
   * order.
   */
  let placed: HeldCall[] = []
  /** Events that couldn't be sent. They go out on the next connection. */
  let unsaid: [event: string, payload: object][] = []

  const activeCall = computed(() => current.value?.record ?? null)
  const callStatus = computed(() => current.value?.status ?? 'idle')
  const isInCall = computed(() => callStatus.value === 'active')
  const isMuted = computed(() => current.value?.isMuted ?? false)
  const isVideoOff = computed(() => current.value?.isVideoOff ?? false)
  /** The sound of the active call. It continues while another call rings. */
  const remoteStream = computed(
    () => held.value.find(({ status }) => status === 'active')?.remoteStream ?? null,
  )

  const tone = computed(() => {
    const { status, isAsked } = current.value ?? {}
    return status === 'ringing'
      ? startRingTone
      : status === 'calling' && isAsked && startRingbackTone
  })
  watch(tone, (start, _before, onCleanup) => {
    if (start) onCleanup(start())
  })

  const isHeld = (call: HeldCall) => held.value.includes(call)
  const callOf = (id: string | undefined) => held.value.find(({ record }) => record?.id === id)

  function tell(event: string, payload: object) {
    if (unsaid.length > 0 || !useSocketStore().emit(event, payload)) unsaid.push([event, payload])
  }
  const signal = (call: HeldCall, signal: CallSignal) =>
    tell('people:call:signal', { callId: call.record?.id, signal })

  function sendCandidates(call: HeldCall) {
    if (!call.record || !call.isAsked) return
    for (const data of call.candidates.splice(0)) signal(call, { type: 'ice-candidate', data })
  }

  function hold(
    options: Pick<
      Parameters<typeof holdCall>[0],
      'type' | 'record' | 'targetName' | 'pendingOffer'
    >,
  ) {
    const call = holdCall({ ...options, onCandidate: sendCandidates, onLost: lose })
    held.value = [...held.value, call]
    return call
  }

  function release(call: HeldCall) {
    held.value = held.value.filter((other) => other !== call)
    call.release()
  }

  function hangUp(call: HeldCall) {
    const callId = call.record?.id
    if (callId)
      tell(call.status === 'ringing' ? 'people:call:reject' : 'people:call:end', { callId })
    release(call)
  }

  function fail(call: HeldCall, reason: string) {
    release(call)
    error.value = reason
    useToast().error(reason)
  }

  /**
   * Removes a call from this device. If it is still ringing, it isn't declined and goes on ringing
   * on the user's other devices.
   */
  const leave = (call: HeldCall) => (call.status === 'ringing' ? release(call) : hangUp(call))

  function lose(call: HeldCall) {
    leave(call)
    // Otherwise this call would take the id that the hub sends for the next one.
    placed = placed.filter((other) => other !== call)
    const name = nameOfCall(call)
    if (call.status === 'calling') useToast().info(notAnswered(name))
    if (call.status === 'active') useToast().error(`The connection to ${name} was lost`)
  }

  /** Calls another user. `name` is shown until the hub has sent their record. */
  const initiateCall = (calleeId: string, type: CallType = 'audio', name?: string | null) =>
    place('people:call:initiate', { calleeId, type }, type, name)

  /** Calls a wall panel. */
  const callPanel = ({ id, name }: { id: string; name: string }) =>
    place('people:call:panel', { panelId: id }, 'audio', name)

  async function place(event: string, callee: object, type: CallType, targetName?: string | null) {
    // There is a call already, for example after a double click.
    if (current.value) return
    error.value = null
    const call = hold({ type, targetName })
    try {
      const offer = await call.link.offer()
      if (!offer) return
      sendNow(event, { ...callee, offer })
      placed.push(call)
      call.isAsked = true
    } catch (reason) {
      console.error('Error initiating call:', reason)
      fail(call, reasonOf(reason, 'Failed to initiate call'))
    }
  }

  async function answerCall(callId: string) {
    const call = callOf(callId)
    if (!call) {
      error.value = 'No active call to answer'
      return
    }
    if (call.status !== 'ringing') return
    held.value.filter((other) => other !== call).forEach(hangUp)
    begin(call)
    try {
      await call.link.open()
      const answer = call.pendingOffer && (await call.link.answer(call.pendingOffer))
      if (!isHeld(call)) return
      sendNow('people:call:answer', { callId })
      if (answer) sendAnswer(call, answer)
    } catch (reason) {
      console.error('Error answering call:', reason)
      fail(call, reasonOf(reason, 'Failed to answer call'))
    }
  }

  function begin(call: HeldCall) {
    call.status = 'active'
    call.since = Date.now()
  }

  function sendAnswer(call: HeldCall, data: Description) {
    signal(call, { type: 'answer', data })
    call.isAsked = true
    sendCandidates(call)
  }

  async function takeSignal(call: HeldCall, { type, data }: CallSignal) {
    if (type === 'ice-candidate') return call.link.addCandidate(data)
    if (type === 'answer') return call.link.takeAnswer(data)
    // Keep the offer until the user answers, because replying to it opens the microphone.
    if (!call.link.isOpen()) {
      call.pendingOffer = data
      return
    }
    const answer = await call.link.answer(data)
    if (answer) sendAnswer(call, answer)
  }

  const rejectCall = (callId: string) => {
    const call = callOf(callId)
    if (call) hangUp(call)
  }
  const endCall = () => {
    if (current.value) hangUp(current.value)
  }

  function toggleMute() {
    if (current.value) current.value.isMuted = current.value.link.toggle('audio')
  }
  function toggleVideo() {
    if (current.value) current.value.isVideoOff = current.value.link.toggle('video')
  }

  onHubEvent<PeopleCall>('people:call:initiated', (record) => {
    const call = placed.shift()
    // The same user may have placed this call on another device.
    if (!call) return
    if (!isHeld(call)) return tell('people:call:end', { callId: record.id })
    call.record = record
    sendCandidates(call)
  })
  onHubEvent<PeopleCall & { offer?: Description }>(
    'people:call:incoming',
    ({ offer, ...record }) => {
      // The event also arrives over the cloud's relay, but a call can't be answered there.
      if (callOf(record.id) || !useSocketStore().connected) return
      hold({ type: record.type, record, pendingOffer: offer })
    },
  )
  onHubEvent<PeopleCall>('people:call:answered', (record) => {
    const call = callOf(record.id)
    if (!call) return
    // The call was answered on another device.
    if (call.status === 'ringing') return release(call)
    call.record = record
    if (call.status === 'calling') begin(call)
  })
  const endings = {
    ended: null,
    rejected: (name: string) => `${name} declined the call`,
    missed: notAnswered,
  }
  for (const [ending, text] of Object.entries(endings)) {
    onHubEvent<{ callId?: string } | null>(`people:call:${ending}`, (payload) => {
      const call = payload?.callId ? callOf(payload.callId) : current.value
      if (!call) return
      release(call)
      if (text && call.status === 'calling') useToast().info(text(nameOfCall(call)))
    })
  }
  onHubEvent<{ callId: string; signal: CallSignal }>('people:call:signal', ({ callId, signal }) => {
    const call = callOf(callId)
    if (!call) return
    takeSignal(call, signal).catch((reason: unknown) => {
      console.error('Error handling call signal:', reason)
      error.value = 'Connection error occurred'
      // Don't report a candidate that fails: it is only one of several possible routes to the other
      // device.
      if (signal.type !== 'ice-candidate') useToast().error(error.value)
    })
  })
  onHubEvent<{ message?: string } | null>('people:error', (payload) => {
    const call = placed.shift() ?? current.value
    const message = payload?.message ?? 'Connection error occurred'
    if (call && isHeld(call)) fail(call, message)
    else error.value = message
  })

  onHubConnect(() => {
    const due = unsaid
    unsaid = []
    for (const [event, payload] of due) tell(event, payload)
    // The ids of these calls were sent to the previous connection and won't arrive any more.
    const lost = placed.filter(isHeld)
    placed = []
    for (const call of lost) fail(call, 'The connection to the hub was lost')
  })
  onSessionEnd(() => {
    held.value.forEach(leave)
    placed = []
    unsaid = []
    error.value = null
  })

  return {
    current,
    activeCall,
    callStatus,
    isInCall,
    isMuted,
    isVideoOff,
    remoteStream,
    error,
    initiateCall,
    callPanel,
    answerCall,
    rejectCall,
    endCall,
    toggleMute,
    toggleVideo,
  }
})
