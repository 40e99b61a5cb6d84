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
/**
 * The longest time for which the user has to wait for the hub. Without this limit, the browser can
 * take minutes to report that the hub is out of reach.
 */
const PATIENCE_MS = 5000
/**
 * If the response to "Answer" or "Call" was lost, this device still joins the call within this
 * time. Later the user no longer expects to be heard at the door.
 */
const ANSWER_HOLDS_MS = 30_000
/** How far this device's clock may be ahead of the hub's. */
const CLOCKS_DIFFER_MS = 60_000
/**
 * No visitor waits longer at a door. If the hub is offline by then, the call has ended, and its
 * event was missed.
 */
const RINGS_MS = 180_000
/** The wait before another request if the hub was busy or out of reach. */
const RETRY_MS = 10_000
/**
 * How long "Unlock" stays disabled after a tap, so that the user sees the result before trying
 * again.
 */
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
 * The calls at the door. Every device rings, and only the browser tab that answers joins the call.
 * If the hub answers the door by itself, all devices join, with the microphone off until the user
 * turns it on.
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
  /**
   * The active call. While another door rings, `activeCall` is the ringing one, but this call
   * continues.
   */
  const talk = computed(() => (isInCall.value ? activeCall.value : interrupted.value))

  /** True after `initialize`. Until then events are ignored, because nobody is signed in. */
  let begun = false
  let devicesKnown = Promise.resolve()
  /**
   * The id of the call that this tab has answered or placed. It is stored, so that the tab is still
   * in the call after a reload.
   */
  const ownCall = ref(readStored(OWN_CALL_KEY, ofThisTab))
  /**
   * True if there may be further calls besides `activeCall`. They are loaded once it is answered or
   * over.
   */
  let covers = false
  /**
   * Set if this tab has answered or placed a call and the response was lost. If the hub has
   * received the request, `isIt` finds the call in its list.
   */
  let unconfirmed: { isIt: (call: IntercomCall) => boolean; until: number } | null = null
  /** The id of the latest call that was answered on another device. */
  let theirs: string | null = null
  /**
   * Calls that were rejected or ended here while the hub was out of reach, by id. The hub is told
   * when it is back.
   */
  const unsaid = new Map<string, Parting>()
  /**
   * Goes up with every change of a call. If it has changed since a list was requested, that list is
   * outdated.
   */
  let news = 0
  const latest = latestWins()
  let newestLoad = Promise.resolve()

  const isOwnCall = computed(() => activeCall.value?.id === ownCall.value)
  /**
   * Like `isOwnCall`, but for any call, for example one that continues while another door rings.
   */
  const isOwn = (callId: string) => callId === ownCall.value
  /**
   * True if this device joins the call without a tap, because the hub answers that door by itself.
   * A tab that is in a call of its own doesn't join.
   */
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

  /**
   * Removes a call that has been ringing for too long, if the hub is offline: the event for its end
   * may have been missed. While the hub is online, that event would have arrived.
   */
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

  /** Makes this the tab's own call. If the tab was in a call with another door, that one ends. */
  function enter(callId: string) {
    const before = ownCall.value
    own(callId)
    if (before && before !== callId) void part('hangup', before)
  }

  function beginTalk(callId: string) {
    change(callId, { status: 'active', answeredAt: now() })
    // Another door may still be ringing.
    if (covers) void loadActiveCalls()
  }

  /** Removes a call that has ended or was answered on another device. */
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

  /** Updates the calls from the hub's list, because events may have been missed. */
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
      // A call is just being answered here. The response to that is newer than this list.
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
      // If another door is ringing, it becomes the `activeCall`, and the current call continues as
      // `interrupted`.
      if (held && !(waiting && talks.includes(held))) change(held.id, held)
      else hold(waiting ?? open[0] ?? null)
      covers = open.length > 1
    } catch (reason) {
      if (!isLatest()) return
      console.error('[IntercomStore] Error loading active calls:', reason)
      // Try again. Otherwise a call that has ended while the hub was out of reach would go on
      // ringing.
      if (isUnanswered(reason)) retry.start()
    }
  }

  function awaitWord(isIt: (call: IntercomCall) => boolean) {
    unconfirmed = { isIt, until: Date.now() + ANSWER_HOLDS_MS }
  }

  /** Throws if the call couldn't be answered. */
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
      // Check the hub's list before reporting a failure. The call is active all the same if only
      // the response was lost, or if the hub has answered the door by itself.
      await within(PATIENCE_MS, loadActiveCalls())
      if (talk.value?.id !== callId) throw reason
    }
  }

  /** Rejects or ends a call. Returns true if the call is gone from this device. */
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
        // The call may be over already, and its event was missed.
        await loadActiveCalls()
        return !isHeld(callId)
      }
      // The hub is out of reach. Close the call here anyway, and tell the hub when it is back.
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
      // Only the response may have been lost. Check whether the door is open.
      await within(PATIENCE_MS, loadActiveCalls())
      return talk.value?.id === callId && talk.value.doorOpened === true
    } finally {
      setTimeout(() => (doorOpening.value = false), DOOR_PAUSE_MS)
    }
  }

  /** Calls a doorphone. Returns null if that fails; `error` then has the reason. */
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
        // The call may have started although the response was lost. Look for it, because an
        // unnoticed call would keep the door's line busy.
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
      // Vibration is optional: the ringing dialog is shown anyway.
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
