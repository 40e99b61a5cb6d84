import { defineStore } from 'pinia'
import { computed, ref, shallowRef, watch } from 'vue'
import { onHubConnect, onHubEvent } from '@/core/hubEvents'
import { emitOrThrow } from '@/core/emitOrThrow'
import { onSessionEnd } from '@/core/session'
import { useSocketStore } from '@/core/useSocketStore'
import { startRingbackTone, startRingTone } from '@/media/audio/callTones'
import { useToast } from '@/shell/useToast'
import { reasonOf } from '@/ui/useActions'
import type { SessionDescription } from '../voiceLink'
import { nameOfCall } from './callNames'
import { createLocalCall, type LocalCall } from './localCall'
import type { CallSignal, CallType, PeopleCall } from './types'

const notAnsweredText = (name: string) => `${name} did not answer`

/** This device's calls with other users and with wall panels. */
export const useCallStore = defineStore('call', () => {
  /**
   * All calls of this device, the newest last. Only the newest is shown. While it rings, an earlier
   * call continues.
   */
  const localCalls = shallowRef<LocalCall[]>([])
  const currentCall = computed(() => localCalls.value.at(-1))
  const error = ref<string | null>(null)
  /**
   * Outgoing calls that were sent to the hub and have no id yet. The hub sends the ids in the same
   * order, so the next id belongs to the first call.
   */
  let callsWithoutId: LocalCall[] = []
  /** Events that couldn't be sent. They are sent when the hub is connected again. */
  let unsentEvents: [event: string, payload: object][] = []

  const activeCall = computed(() => currentCall.value?.record ?? null)
  const callStatus = computed(() => currentCall.value?.status ?? 'idle')
  const isInCall = computed(() => callStatus.value === 'active')
  const isMuted = computed(() => currentCall.value?.isMuted ?? false)
  const isVideoOff = computed(() => currentCall.value?.isVideoOff ?? false)
  /** The sound of the active call. It continues while another call rings. */
  const remoteStream = computed(
    () => localCalls.value.find(({ status }) => status === 'active')?.remoteStream ?? null,
  )

  const startTone = computed(() => {
    const { status, canSendCandidates } = currentCall.value ?? {}
    return status === 'ringing'
      ? startRingTone
      : status === 'calling' && canSendCandidates && startRingbackTone
  })
  watch(startTone, (start, _before, onCleanup) => {
    if (start) onCleanup(start())
  })

  const hasCall = (call: LocalCall) => localCalls.value.includes(call)
  const callById = (id: string | undefined) =>
    localCalls.value.find(({ record }) => record?.id === id)

  function emitOrQueue(event: string, payload: object) {
    if (unsentEvents.length > 0 || !useSocketStore().emit(event, payload))
      unsentEvents.push([event, payload])
  }
  const sendSignal = (call: LocalCall, signal: CallSignal) =>
    emitOrQueue('people:call:signal', { callId: call.record?.id, signal })

  function sendCandidates(call: LocalCall) {
    if (!call.record || !call.canSendCandidates) return
    for (const data of call.candidates.splice(0)) sendSignal(call, { type: 'ice-candidate', data })
  }

  function addCall(
    options: Pick<
      Parameters<typeof createLocalCall>[0],
      'type' | 'record' | 'targetName' | 'pendingOffer'
    >,
  ) {
    const call = createLocalCall({
      ...options,
      onCandidate: sendCandidates,
      onLost: onConnectionLost,
    })
    localCalls.value = [...localCalls.value, call]
    return call
  }

  function removeCall(call: LocalCall) {
    localCalls.value = localCalls.value.filter((other) => other !== call)
    call.release()
  }

  function hangUp(call: LocalCall) {
    const callId = call.record?.id
    if (callId)
      emitOrQueue(call.status === 'ringing' ? 'people:call:reject' : 'people:call:end', { callId })
    removeCall(call)
  }

  function failCall(call: LocalCall, reason: string) {
    removeCall(call)
    error.value = reason
    useToast().error(reason)
  }

  /**
   * Ends a call on this device. A call that is still ringing isn't declined, so it goes on ringing
   * on the user's other devices.
   */
  const leaveCall = (call: LocalCall) =>
    call.status === 'ringing' ? removeCall(call) : hangUp(call)

  function onConnectionLost(call: LocalCall) {
    leaveCall(call)
    // Forget that this call waits for an id. Otherwise it would take the id that the hub sends for
    // the next call.
    callsWithoutId = callsWithoutId.filter((other) => other !== call)
    const name = nameOfCall(call)
    if (call.status === 'calling') useToast().info(notAnsweredText(name))
    if (call.status === 'active') useToast().error(`The connection to ${name} was lost`)
  }

  /** Calls another user. `name` is shown until the hub has sent their record. */
  const initiateCall = (calleeId: string, type: CallType = 'audio', name?: string | null) =>
    placeCall('people:call:initiate', { calleeId, type }, type, name)

  const callPanel = ({ id, name }: { id: string; name: string }) =>
    placeCall('people:call:panel', { panelId: id }, 'audio', name)

  async function placeCall(
    event: string,
    callee: object,
    type: CallType,
    targetName?: string | null,
  ) {
    // There is a call already, for example after a double click.
    if (currentCall.value) return
    error.value = null
    const call = addCall({ type, targetName })
    try {
      const offer = await call.link.offer()
      if (!offer) return
      emitOrThrow(event, { ...callee, offer })
      callsWithoutId.push(call)
      call.canSendCandidates = true
    } catch (reason) {
      console.error('Error initiating call:', reason)
      failCall(call, reasonOf(reason, 'Failed to initiate call'))
    }
  }

  async function answerCall(callId: string) {
    const call = callById(callId)
    if (!call) {
      error.value = 'No active call to answer'
      return
    }
    if (call.status !== 'ringing') return
    localCalls.value.filter((other) => other !== call).forEach(hangUp)
    markActive(call)
    try {
      await call.link.open()
      const answer = call.pendingOffer && (await call.link.answer(call.pendingOffer))
      if (!hasCall(call)) return
      emitOrThrow('people:call:answer', { callId })
      if (answer) sendAnswer(call, answer)
    } catch (reason) {
      console.error('Error answering call:', reason)
      failCall(call, reasonOf(reason, 'Failed to answer call'))
    }
  }

  function markActive(call: LocalCall) {
    call.status = 'active'
    call.answeredAt = Date.now()
  }

  function sendAnswer(call: LocalCall, data: SessionDescription) {
    sendSignal(call, { type: 'answer', data })
    call.canSendCandidates = true
    sendCandidates(call)
  }

  async function handleSignal(call: LocalCall, { type, data }: CallSignal) {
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
    const call = callById(callId)
    if (call) hangUp(call)
  }
  const endCall = () => {
    if (currentCall.value) hangUp(currentCall.value)
  }

  function toggleMute() {
    if (currentCall.value) currentCall.value.isMuted = currentCall.value.link.toggle('audio')
  }
  function toggleVideo() {
    if (currentCall.value) currentCall.value.isVideoOff = currentCall.value.link.toggle('video')
  }

  onHubEvent<PeopleCall>('people:call:initiated', (record) => {
    const call = callsWithoutId.shift()
    // If no call of this device waits for an id, the user has placed the call on another device.
    if (!call) return
    if (!hasCall(call)) return emitOrQueue('people:call:end', { callId: record.id })
    call.record = record
    sendCandidates(call)
  })
  onHubEvent<PeopleCall & { offer?: SessionDescription }>(
    'people:call:incoming',
    ({ offer, ...record }) => {
      // Without a direct connection, this event has come over the cloud's relay. Ignore it, because
      // calls can't be answered over the relay.
      if (callById(record.id) || !useSocketStore().connected) return
      addCall({ type: record.type, record, pendingOffer: offer })
    },
  )
  onHubEvent<PeopleCall>('people:call:answered', (record) => {
    const call = callById(record.id)
    if (!call) return
    // The call was answered on another device.
    if (call.status === 'ringing') return removeCall(call)
    call.record = record
    if (call.status === 'calling') markActive(call)
  })
  const endingTexts = {
    ended: null,
    rejected: (name: string) => `${name} declined the call`,
    missed: notAnsweredText,
  }
  for (const [ending, text] of Object.entries(endingTexts)) {
    onHubEvent<{ callId?: string } | null>(`people:call:${ending}`, (payload) => {
      const call = payload?.callId ? callById(payload.callId) : currentCall.value
      if (!call) return
      removeCall(call)
      if (text && call.status === 'calling') useToast().info(text(nameOfCall(call)))
    })
  }
  onHubEvent<{ callId: string; signal: CallSignal }>('people:call:signal', ({ callId, signal }) => {
    const call = callById(callId)
    if (!call) return
    handleSignal(call, signal).catch((reason: unknown) => {
      console.error('Error handling call signal:', reason)
      error.value = 'Connection error occurred'
      // Don't report a candidate that fails: it is only one of several possible routes to the other
      // device.
      if (signal.type !== 'ice-candidate') useToast().error(error.value)
    })
  })
  onHubEvent<{ message?: string } | null>('people:error', (payload) => {
    const call = callsWithoutId.shift() ?? currentCall.value
    const message = payload?.message ?? 'Connection error occurred'
    if (call && hasCall(call)) failCall(call, message)
    else error.value = message
  })

  onHubConnect(() => {
    const queuedEvents = unsentEvents
    unsentEvents = []
    for (const [event, payload] of queuedEvents) emitOrQueue(event, payload)
    // The ids of these calls were sent to the previous connection and won't arrive any more.
    const lostCalls = callsWithoutId.filter(hasCall)
    callsWithoutId = []
    for (const call of lostCalls) failCall(call, 'The connection to the hub was lost')
  })
  onSessionEnd(() => {
    localCalls.value.forEach(leaveCall)
    callsWithoutId = []
    unsentEvents = []
    error.value = null
  })

  return {
    currentCall,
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
