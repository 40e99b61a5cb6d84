import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { createVoiceLink, type VoiceLink } from '@/calls/voiceLink'
import { onHubEvent } from '@/core/hubEvents'
import { useSocketStore } from '@/core/useSocketStore'
import { useTouchPanelStore } from '@/core/useTouchPanelStore'
import { startRingTone } from '@/media/audio/callTones'
import { onPanelCommand, type IncomingPanelCall } from '../commands'
import type { TouchPanel } from '../types'

const OFFLINE = "The hub can't be reached right now"
const ENDED_MS = 2000
/** What never led to a connection ends by itself: its end may have been told while nobody heard. */
const CONNECT_WITHIN_MS = 120_000

/** The other side: a panel, or through `bridgeCallId` a person's app. */
interface Party {
  panelId?: string
  bridgeCallId?: string
  name?: string
}

/** The one call that this panel has: offered to it, placed by it, or just over. */
export const usePanelCallStore = defineStore('panelCall', () => {
  const callState = ref<'idle' | 'incoming' | 'active' | 'ended'>('idle')
  /** Until then it rings on the other side, or here. */
  const isTaken = ref(false)
  const party = shallowRef<Party>({})
  const remoteStream = shallowRef<MediaStream | null>(null)
  const isMuted = ref(false)

  let link: VoiceLink | undefined
  let stopRinging = () => {}
  let offered: RTCSessionDescriptionInit | undefined
  /** Ends the present state, if nothing else does. */
  let timer: ReturnType<typeof setTimeout> | undefined

  const tell = (event: string, payload: object) => useSocketStore().emit(event, payload)
  /** What the hub has to know to pass something on. */
  const address = ({ panelId, bridgeCallId } = party.value) => ({
    toPanelId: panelId,
    bridgeCallId,
  })

  function openLink(to: Party): VoiceLink {
    const mine = createVoiceLink({
      onCandidate: (candidate) => tell('touch:call:ice', { ...address(to), candidate }),
      onStream: (stream) => (remoteStream.value = stream),
      onConnected: () => clearTimeout(timer),
      onLost: () => link === mine && endCall(),
    })
    timer = setTimeout(giveUp, CONNECT_WITHIN_MS)
    return mine
  }

  function release() {
    clearTimeout(timer)
    stopRinging()
    link?.close()
    link = undefined
    offered = undefined
    remoteStream.value = null
    isMuted.value = false
  }

  function forget() {
    release()
    party.value = {}
    isTaken.value = false
    callState.value = 'idle'
  }

  /** Says for a moment how it ended. */
  function showEnd() {
    release()
    callState.value = 'ended'
    timer = setTimeout(forget, ENDED_MS)
  }

  /** Whoever placed the call learns that nobody took it. */
  function giveUp() {
    const hasCalled = callState.value === 'active' && !isTaken.value
    if (!hasCalled) return endCall()
    tell('touch:call:end', address())
    showEnd()
  }

  /** Declines, cancels and hangs up. */
  function endCall() {
    if (callState.value === 'incoming' || callState.value === 'active') {
      tell('touch:call:end', address())
    }
    forget()
  }

  onPanelCommand('call:incoming', (call: IncomingPanelCall) => {
    const { fromPanelId: panelId, fromPanelName: name, offer, bridgeCallId } = call
    if (!panelId && !bridgeCallId) return
    const caller = { panelId, bridgeCallId, name }
    // The hub doesn't say which call it means: of two, one would end the other.
    if (callState.value === 'active') return void tell('touch:call:end', address(caller))
    // Whoever rang until now has to hear that it is over.
    endCall()
    party.value = caller
    offered = offer
    // It opens nothing yet, but keeps the other side's candidates.
    link = openLink(party.value)
    callState.value = 'incoming'
    stopRinging = startRingTone()
  })

  onPanelCommand('call:end', showEnd)

  onHubEvent<{ answer?: RTCSessionDescriptionInit } | null>('touch:call:answer', (sent) => {
    if (callState.value !== 'active') return
    isTaken.value = true
    if (!sent?.answer) return
    link
      ?.takeAnswer(sent.answer)
      .catch((error) => console.warn('[PanelCall] The answer was of no use:', error))
  })
  onHubEvent<{ candidate?: RTCIceCandidateInit } | null>('touch:call:ice', (sent) => {
    // One way less is none of the others' loss.
    if (sent?.candidate) link?.addCandidate(sent.candidate).catch(() => {})
  })

  /** Fails when there is no microphone or no hub: the call then goes on ringing. */
  async function acceptCall() {
    const mine = link
    if (callState.value !== 'incoming' || !mine) return
    await mine.open()
    if (!useSocketStore().connected) throw new Error(OFFLINE)
    try {
      const answer = offered && (await mine.answer(offered))
      // Declined, ended or replaced while the microphone was being asked for.
      if (link !== mine || callState.value !== 'incoming') return
      stopRinging()
      tell('touch:call:answer', { ...address(), answer: answer ?? null })
      isTaken.value = true
      callState.value = 'active'
      // Without an offer there is no connection that could fail to come about.
      if (!offered) clearTimeout(timer)
    } catch (error) {
      if (link !== mine) return
      endCall()
      throw new Error('The call could not be connected', { cause: error })
    }
  }

  /** Calls another panel. Fails when there is no microphone or no hub. */
  async function callPanel({ id, name, status }: TouchPanel) {
    const { panelId } = useTouchPanelStore()
    if (status !== 'ONLINE' || !panelId || link || callState.value !== 'idle') return
    const to = { panelId: id, name }
    const mine = (link = openLink(to))
    try {
      const offer = await mine.offer()
      if (!offer || link !== mine) return
      if (!tell('touch:call:initiate', { fromPanelId: panelId, toPanelId: id, offer })) {
        throw new Error(OFFLINE)
      }
      party.value = to
      callState.value = 'active'
    } catch (error) {
      if (link === mine) forget()
      throw error
    }
  }

  function toggleMute() {
    isMuted.value = link?.toggle('audio') ?? false
  }

  return {
    callState,
    isTaken,
    callerName: computed(() => party.value.name),
    activeCallPeerId: computed(() => (callState.value === 'active' ? party.value.panelId : null)),
    remoteStream,
    isMuted,
    acceptCall,
    endCall,
    callPanel,
    toggleMute,
  }
})
