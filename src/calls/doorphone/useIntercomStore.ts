import { useTimeoutFn } from '@vueuse/core'
import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import type { StreamSource } from '@/cameras/whep'
import { apiPath } from '@/core/apiPath'
import { latestWins, within } from '@/core/async'
import { hubOnline, onHubConnect, onHubEvent } from '@/core/hubEvents'
import { hubList, withDefaults } from '@/core/hubList'
import { onSessionEnd, sameSession } from '@/core/session'
import { ofThisTab, readStored, writeStored } from '@/core/storage'
import { ApiError, apiJson, apiSend, isUnanswered } from '@/core/transport'
import { doorphoneLists } from './doorphoneLists'
import type { IntercomCall } from './types'

const OWN_CALL_KEY = 'yavo-door-call'
const VIBRATION = [200, 100, 200]
/** A hub that is out of reach can take minutes to be known as such. */
const PATIENCE_MS = 5000
/** Whoever pressed "Answer" longer ago than this no longer expects to be heard at the door. */
const ANSWER_HOLDS_MS = 30_000
/** By so much a tablet's clock may go before the hub's. */
const CLOCKS_DIFFER_MS = 60_000
/** Nobody stands at a door for longer: what still rings then may have ended unheard. */
const RINGS_MS = 180_000
/** A hub that was busy is asked again. */
const RETRY_MS = 10_000
/** Whoever opened a door sees it first, before asking for it again. */
const DOOR_PAUSE_MS = 2000

const defaults: Pick<IntercomCall, 'cameraName' | 'direction'> = {
  cameraName: 'Camera',
  direction: 'inbound',
}

type Parting = 'reject' | 'hangup'

const now = () => new Date().toISOString()
const rings = ({ status, direction }: IntercomCall) =>
  status === 'ringing' && direction === 'inbound'

/**
 * Who is at the door. Everybody is rung; only the tab that answers is in the call. Where the door is
 * answered by the hub itself, all of them are, and say nothing until somebody opens his microphone.
 */
export const useIntercomStore = defineStore('intercom', () => {
  const activeCall = shallowRef<IntercomCall | null>(null)
  const streamEndpoint = shallowRef<StreamSource | null>(null)
  const doorOpening = ref(false)
  const error = ref<string | null>(null)
  const answering = ref<string | null>(null)
  const lists = doorphoneLists(error)

  const isAnsweringCall = computed(() => answering.value !== null)
  const isInCall = computed(() => activeCall.value?.status === 'active')
  const hasIncomingCall = computed(() => activeCall.value !== null && rings(activeCall.value))

  const interrupted = shallowRef<IntercomCall | null>(null)
  /** It goes on while another door rings. */
  const talk = computed(() => (isInCall.value ? activeCall.value : interrupted.value))

  /** Nobody is rung before the hub knows who this is. */
  let begun = false
  let devicesKnown = Promise.resolve()
  /** The call that this tab answered or placed, also after it was reloaded. */
  const ownCall = ref(readStored(OWN_CALL_KEY, ofThisTab))
  /** Another call waits behind the one that is held. */
  let covers = false
  /** Answered or placed here, but the hub's word on it got lost: which call it is, if it took it. */
  let unconfirmed: { isIt: (call: IntercomCall) => boolean; until: number } | null = null
  /** The latest call that somebody else took up. */
  let theirs: string | null = null
  /** Partings that the hub hasn't heard of yet, by call. */
  const unsaid = new Map<string, Parting>()
  /** Counts what happens to calls: a list that was asked for before it is out of date. */
  let news = 0
  const latest = latestWins()
  let newestLoad = Promise.resolve()

  const isOwnCall = computed(() => activeCall.value?.id === ownCall.value)
  /** The same for a talk that goes on while another door rings. */
  const isOwn = (callId: string) => callId === ownCall.value
  /** Whoever talks at one door isn't drawn to another. */
  const joins = ({ cameraId, direction }: IntercomCall) =>
    !ownCall.value && direction === 'inbound' && lists.answersItself(cameraId)

  const isHeld = (callId: string) => activeCall.value?.id === callId

  function hold(call: IntercomCall | null) {
    news++
    activeCall.value = call
    streamEndpoint.value = null
    if (call && rings(call)) ringLimit.start(call.id)
    else ringLimit.stop()
  }

  /** A hub that died while it rang can't say that it is over; one that is heard would have. */
  function endUnheard(callId: string) {
    if (hasIncomingCall.value && !hubOnline.value) leave(callId)
  }
  const ringLimit = useTimeoutFn(endUnheard, RINGS_MS, { immediate: false })

  const clearActiveCall = () => hold(null)

  function change(callId: string, changes: Partial<IntercomCall>) {
    news++
    if (activeCall.value && isHeld(callId)) activeCall.value = { ...activeCall.value, ...changes }
  }

  function own(callId: string | null) {
    ownCall.value = callId
    interrupted.value = null
    writeStored(OWN_CALL_KEY, callId, ofThisTab)
  }

  /** Nobody talks at two doors: the first call ends. */
  function enter(callId: string) {
    const before = ownCall.value
    own(callId)
    if (before && before !== callId) void part('hangup', before)
  }

  function beginTalk(callId: string) {
    change(callId, { status: 'active', answeredAt: now() })
    // At another door somebody may still wait.
    if (covers) void loadActiveCalls()
  }

  /** The call is over, or somebody else's. */
  function leave(callId: string) {
    news++
    if (callId === ownCall.value) own(null)
    if (callId === interrupted.value?.id) interrupted.value = null
    if (!isHeld(callId)) return
    clearActiveCall()
    if (covers) void loadActiveCalls()
  }

  async function initialize() {
    begun = true
    devicesKnown = lists.loadSIPDevices()
    await Promise.all([lists.loadCallHistory(), devicesKnown, loadActiveCalls()])
  }

  const retry = useTimeoutFn(initialize, RETRY_MS, { immediate: false })

  /** Compares what is held with what the hub knows: its events may have been missed. */
  const loadActiveCalls = () => (newestLoad = compareCalls())

  async function compareCalls(): Promise<void> {
    retry.stop()
    const isLatest = latest()
    const before = news
    try {
      const calls = hubList<IntercomCall>(await apiJson('/intercom/calls/active'), 'id', defaults)
      if (!calls.every(rings)) await devicesKnown
      if (!isLatest()) return await newestLoad
      if (before !== news) return await loadActiveCalls()
      // What the hub says to an answer that is on its way counts more.
      if (answering.value) return
      const taken = unconfirmed && Date.now() < unconfirmed.until && calls.find(unconfirmed.isIt)
      unconfirmed = null
      if (taken) enter(taken.id)
      if (ownCall.value && !calls.some(({ id }) => id === ownCall.value)) own(null)
      const open = calls.filter((call) => call.id === ownCall.value || rings(call) || joins(call))
      const talks = open.filter(({ status }) => status === 'active')
      interrupted.value = talks.find(({ id }) => id === talk.value?.id) ?? talks[0] ?? null
      const held = open.find(({ id }) => isHeld(id))
      const waiting = open.find(rings)
      // A talk goes on below whoever rings.
      if (held && !(waiting && talks.includes(held))) change(held.id, held)
      else hold(waiting ?? open[0] ?? null)
      covers = open.length > 1
    } catch (reason) {
      if (!isLatest()) return
      console.error('[IntercomStore] Error loading active calls:', reason)
      // A call that has ended unheard would ring on in an empty house.
      if (isUnanswered(reason)) retry.start()
    }
  }

  function awaitWord(isIt: (call: IntercomCall) => boolean) {
    unconfirmed = { isIt, until: Date.now() + ANSWER_HOLDS_MS }
  }

  /** Raises what kept the call from being answered. */
  async function answerCall(callId: string) {
    const isSame = sameSession()
    answering.value = callId
    error.value = null
    try {
      const path = apiPath`/intercom/calls/${callId}/answer`
      const answer = await apiSend<{ streamEndpoint?: StreamSource } | null>('POST', path)
      if (!isSame()) return
      answering.value = null
      streamEndpoint.value = answer?.streamEndpoint ?? null
      enter(callId)
      beginTalk(callId)
    } catch (reason) {
      if (!isSame()) return
      answering.value = null
      error.value = (reason as Error).message || 'Failed to answer call'
      if (isUnanswered(reason)) {
        awaitWord(({ id, status }) => id === callId && status === 'active')
      }
      // Somebody else may have been faster, or the hub itself: then the call is here all the same.
      await within(PATIENCE_MS, loadActiveCalls())
      if (talk.value?.id !== callId) throw reason
    }
  }

  /** Answers whether the call has left this screen. */
  async function part(how: Parting, callId: string): Promise<boolean> {
    const isSame = sameSession()
    try {
      await apiJson(apiPath`/intercom/calls/${callId}/${how}`, {
        method: 'POST',
        signal: AbortSignal.timeout(PATIENCE_MS),
      })
    } catch (reason) {
      if (!isSame()) return true
      const task = how === 'reject' ? 'rejecting call' : 'hanging up'
      console.error(`[IntercomStore] Error ${task}:`, reason)
      if (reason instanceof ApiError) {
        // It may have ended unheard.
        await loadActiveCalls()
        return !isHeld(callId)
      }
      // Nobody has to stay in a call because the hub is out of reach.
      unsaid.set(callId, how)
    }
    if (isSame()) leave(callId)
    return true
  }

  async function openDoor(callId: string): Promise<boolean> {
    doorOpening.value = true
    try {
      const path = apiPath`/intercom/calls/${callId}/door-open`
      const answer = await apiSend<{ success?: boolean } | null>('POST', path)
      if (answer?.success !== true) return false
      change(callId, { doorOpened: true })
      return true
    } catch (reason) {
      console.error('[IntercomStore] Error opening door:', reason)
      if (!isUnanswered(reason)) return false
      // It may be open all the same.
      await within(PATIENCE_MS, loadActiveCalls())
      return talk.value?.id === callId && talk.value.doorOpened === true
    } finally {
      setTimeout(() => (doorOpening.value = false), DOOR_PAUSE_MS)
    }
  }

  /** Calls whoever is at a door. Without a call, `error` tells why. */
  async function callDevice(cameraId: string): Promise<IntercomCall | null> {
    const isSame = sameSession()
    const before = news
    const earliest = Date.now() - CLOCKS_DIFFER_MS
    const talkBefore = theirs
    try {
      const answer = await apiSend<{ callId: string } & Partial<IntercomCall>>(
        'POST',
        apiPath`/intercom/cameras/${cameraId}/call`,
      )
      if (!isSame()) return null
      const device = lists.sipDevices.value.find(({ id }) => id === cameraId)
      const call: IntercomCall = {
        id: answer.callId,
        sipCallId: answer.sipCallId,
        cameraId,
        cameraName: device?.cameraName ?? defaults.cameraName,
        direction: 'outbound',
        status: answer.status ?? 'ringing',
        startedAt: now(),
      }
      const isOutdated = before !== news
      enter(call.id)
      hold(call)
      if (isOutdated) void loadActiveCalls()
      return call
    } catch (reason) {
      if (!isSame()) return null
      if (isUnanswered(reason)) {
        // It may have begun all the same, and would keep the door's line from everybody.
        awaitWord(
          (call) =>
            call.direction === 'outbound' &&
            call.cameraId === cameraId &&
            call.id !== talkBefore &&
            Date.parse(call.startedAt ?? '') > earliest,
        )
        await within(PATIENCE_MS, loadActiveCalls())
        const call = activeCall.value
        if (call?.cameraId === cameraId && isOwnCall.value) return call
      }
      error.value = (reason as Error).message || 'Failed to initiate call'
      return null
    }
  }

  function hear<P extends object>(event: string, handler: (payload: P) => void) {
    onHubEvent<P>(`intercom:${event}`, (payload) => {
      if (begun) handler(payload)
    })
  }
  hear<IntercomCall>('incoming_call', (call) => {
    console.log('[IntercomStore] Incoming call:', call)
    covers = activeCall.value !== null
    interrupted.value = talk.value
    hold({ ...withDefaults(call, defaults), status: 'ringing' })
    try {
      navigator.vibrate?.(VIBRATION)
    } catch {
      // There is still the card.
    }
  })
  hear<{ callId: string }>('call_answered', ({ callId }) => {
    if (callId === answering.value) return
    const call = activeCall.value
    if (callId === ownCall.value || (call?.id === callId && joins(call))) {
      beginTalk(callId)
    } else {
      theirs = callId
      leave(callId)
    }
  })
  hear<{ callId: string }>('call_ended', ({ callId }) => leave(callId))
  hear<{ callId: string }>('call_missed', ({ callId }) => leave(callId))
  hear<{ callId: string }>('door_opened', ({ callId }) => change(callId, { doorOpened: true }))
  hear('device_registered', () => void lists.loadSIPDevices())
  hear('device_unregistered', () => void lists.loadSIPDevices())

  onHubConnect(async () => {
    if (!begun) return
    const partings = [...unsaid]
    unsaid.clear()
    devicesKnown = lists.loadSIPDevices()
    for (const [callId, how] of partings) await part(how, callId)
    await loadActiveCalls()
  })

  onSessionEnd(() => {
    begun = false
    retry.stop()
    latest.drop()
    newestLoad = Promise.resolve()
    unconfirmed = null
    unsaid.clear()
    own(null)
    clearActiveCall()
    answering.value = null
    error.value = null
  })

  return {
    ...lists,
    activeCall,
    talk,
    streamEndpoint,
    doorOpening,
    error,
    isAnsweringCall,
    hasIncomingCall,
    isInCall,
    isOwnCall,
    isOwn,
    initialize,
    loadActiveCalls,
    answerCall,
    rejectCall: (callId: string) => part('reject', callId),
    hangupCall: (callId: string) => part('hangup', callId),
    openDoor,
    callDevice,
    clearActiveCall,
  }
})
