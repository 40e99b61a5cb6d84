import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { createVoiceLink, type VoiceLink } from '@/calls/voiceLink'
import { onHubEvent } from '@/core/hubEvents'
import { useSocketStore } from '@/core/useSocketStore'
import { useTouchPanelStore } from '@/core/useTouchPanelStore'
import { startRingTone } from '@/media/audio/callTones'
import { onPanelCommand, type IncomingPanelCall } from '../commands'
import type { TouchPanel } from '../types'

const OFFLINE_TEXT = "The hub can't be reached right now"
const ENDED_SHOWN_MS = 2000
/**
 * If a call isn't answered or gets no connection within this time, the panel ends it. Otherwise the
 * panel could go on ringing for ever, because the hub's event that the caller has hung up may have
 * been lost.
 */
const CONNECT_WITHIN_MS = 120_000

/** The other side of the call: another panel has a `panelId`, a user's app has a `bridgeCallId`. */
interface Party {
  panelId?: string
  bridgeCallId?: string
  name?: string
}

/** This panel's call, incoming or outgoing. There is only one at a time. */
export const usePanelCallStore = defineStore('panelCall', () => {
  const callState = ref<'idle' | 'incoming' | 'active' | 'ended'>('idle')
  /**
   * False while the call is ringing. `callState` doesn't show this, because an outgoing call is
   * `active` from the start.
   */
  const isAnswered = ref(false)
  const otherSide = shallowRef<Party>({})
  const remoteStream = shallowRef<MediaStream | null>(null)
  const isMuted = ref(false)

  let link: VoiceLink | undefined
  let stopRinging = () => {}
  let pendingOffer: RTCSessionDescriptionInit | undefined
  /** Ends a call that gets no connection, or closes the message that the call is over. */
  let timer: ReturnType<typeof setTimeout> | undefined

  const emitEvent = (event: string, payload: object) => useSocketStore().emit(event, payload)
  /** The fields by which the hub knows where to send an event. */
  const recipient = ({ panelId, bridgeCallId } = otherSide.value) => ({
    toPanelId: panelId,
    bridgeCallId,
  })

  function openLink(party: Party): VoiceLink {
    const newLink = createVoiceLink({
      onCandidate: (candidate) => emitEvent('touch:call:ice', { ...recipient(party), candidate }),
      onStream: (stream) => (remoteStream.value = stream),
      onConnected: () => clearTimeout(timer),
      onLost: () => link === newLink && endCall(),
    })
    timer = setTimeout(endUnanswered, CONNECT_WITHIN_MS)
    return newLink
  }

  function release() {
    clearTimeout(timer)
    stopRinging()
    link?.close()
    link = undefined
    pendingOffer = undefined
    remoteStream.value = null
    isMuted.value = false
  }

  function reset() {
    release()
    otherSide.value = {}
    isAnswered.value = false
    callState.value = 'idle'
  }

  /** Shows for a moment that the call has ended or wasn't answered. */
  function showEnd() {
    release()
    callState.value = 'ended'
    timer = setTimeout(reset, ENDED_SHOWN_MS)
  }

  /**
   * Ends a call that wasn't answered or connected within `CONNECT_WITHIN_MS`. If this panel has
   * placed the call, it shows "Not answered" for a moment.
   */
  function endUnanswered() {
    const isOutgoing = callState.value === 'active' && !isAnswered.value
    if (!isOutgoing) return endCall()
    emitEvent('touch:call:end', recipient())
    showEnd()
  }

  /** Declines, cancels or ends the call. */
  function endCall() {
    if (callState.value === 'incoming' || callState.value === 'active') {
      emitEvent('touch:call:end', recipient())
    }
    reset()
  }

  onPanelCommand('call:incoming', (call: IncomingPanelCall) => {
    const { fromPanelId: panelId, fromPanelName: name, offer, bridgeCallId } = call
    if (!panelId && !bridgeCallId) return
    const caller = { panelId, bridgeCallId, name }
    // Reject a second call. The hub's events don't say which call they belong to, so if one caller
    // hung up, the panel would end the call with the other.
    if (callState.value === 'active') return void emitEvent('touch:call:end', recipient(caller))
    // Another call may still be ringing. Decline that call, so that its caller doesn't go on
    // waiting.
    endCall()
    otherSide.value = caller
    pendingOffer = offer
    // Create the link now, so that it collects the ICE candidates of the other side. It opens the
    // microphone only when the user accepts the call.
    link = openLink(otherSide.value)
    callState.value = 'incoming'
    stopRinging = startRingTone()
  })

  onPanelCommand('call:end', showEnd)

  onHubEvent<{ answer?: RTCSessionDescriptionInit } | null>('touch:call:answer', (message) => {
    if (callState.value !== 'active') return
    isAnswered.value = true
    if (!message?.answer) return
    link
      ?.takeAnswer(message.answer)
      .catch((error) => console.warn('[PanelCall] The answer was of no use:', error))
  })
  onHubEvent<{ candidate?: RTCIceCandidateInit } | null>('touch:call:ice', (message) => {
    // Ignore a candidate that fails: it is only one of several possible routes to the other device.
    if (message?.candidate) link?.addCandidate(message.candidate).catch(() => {})
  })

  function requireConnection() {
    if (!useSocketStore().connected) throw new Error(OFFLINE_TEXT)
  }

  /**
   * Answers the call. If the microphone or the hub isn't available, it throws, and the call goes on
   * ringing.
   */
  async function acceptCall() {
    const incomingLink = link
    if (callState.value !== 'incoming' || !incomingLink) return
    // Check this first, because the microphone would stay open while the call goes on ringing.
    requireConnection()
    await incomingLink.open()
    requireConnection()
    try {
      const answer = pendingOffer && (await incomingLink.answer(pendingOffer))
      // The call was declined, ended or replaced while the browser was asking for the microphone.
      if (link !== incomingLink || callState.value !== 'incoming') return
      stopRinging()
      emitEvent('touch:call:answer', { ...recipient(), answer: answer ?? null })
      isAnswered.value = true
      callState.value = 'active'
      // Without an offer, no WebRTC connection is made, so `onConnected` never stops the timer.
      // Stop it here, because it would end the call after two minutes.
      if (!pendingOffer) clearTimeout(timer)
    } catch (error) {
      if (link !== incomingLink) return
      endCall()
      throw new Error('The call could not be connected', { cause: error })
    }
  }

  /** Calls another panel. Throws if the microphone or the hub isn't available. */
  async function callPanel({ id, name, status }: TouchPanel) {
    const { panelId } = useTouchPanelStore()
    if (status !== 'ONLINE' || !panelId || link || callState.value !== 'idle') return
    const callee = { panelId: id, name }
    const newLink = (link = openLink(callee))
    try {
      const offer = await newLink.offer()
      if (!offer || link !== newLink) return
      if (!emitEvent('touch:call:initiate', { fromPanelId: panelId, toPanelId: id, offer })) {
        throw new Error(OFFLINE_TEXT)
      }
      otherSide.value = callee
      callState.value = 'active'
    } catch (error) {
      if (link === newLink) reset()
      throw error
    }
  }

  function toggleMute() {
    isMuted.value = link?.toggle('audio') ?? false
  }

  return {
    callState,
    isAnswered,
    callerName: computed(() => otherSide.value.name),
    activeCallPeerId: computed(() =>
      callState.value === 'active' ? otherSide.value.panelId : null,
    ),
    remoteStream,
    isMuted,
    acceptCall,
    endCall,
    callPanel,
    toggleMute,
  }
})
