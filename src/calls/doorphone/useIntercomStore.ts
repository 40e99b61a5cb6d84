import { until, useTimeoutFn } from '@vueuse/core'
import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import type { StreamSource } from '@/cameras/whep'
import { apiPath } from '@/core/apiPath'
import { latestWins, withTimeout } from '@/core/async'
import { hubOnline, onHubConnect, onHubEvent } from '@/core/hubEvents'
import { parseRecords, fillDefaults } from '@/core/parseRecords'
import { onSessionEnd, sameSession } from '@/core/session'
import { ApiError, apiJson, apiSend, isHubUnavailable } from '@/core/transport'
import { doorphoneLists } from './doorphoneLists'
import { trackOwnCall } from './ownCall'
import type { IntercomCall } from './types'

const VIBRATION = [200, 100, 200]
/**
 * The longest time for which the user has to wait for the hub. Without this limit, the browser can
 * take minutes to report that the hub is out of reach.
 */
const TIMEOUT_MS = 5000
/** How far this device's clock may be ahead of the hub's. */
const CLOCK_TOLERANCE_MS = 60_000
/**
 * A call that has been ringing for this long is removed if the hub is offline. No visitor waits
 * longer, so the call must be over, and only the event for its end was missed.
 */
const MAX_RING_MS = 180_000
/** The wait before another request if the hub was busy or out of reach. */
const RETRY_MS = 10_000
/**
 * How long "Unlock" stays disabled after a tap, so that the user sees the result before trying
 * again.
 */
const UNLOCK_PAUSE_MS = 2000

const callDefaults: Pick<IntercomCall, 'cameraName' | 'direction'> = {
  cameraName: 'Camera',
  direction: 'inbound',
}

type EndAction = 'reject' | 'hangup'

const now = () => new Date().toISOString()
const isRingingCall = ({ status, direction }: IntercomCall) =>
  status === 'ringing' && direction === 'inbound'

const readCalls = async () =>
  parseRecords<IntercomCall>(await apiJson('/intercom/calls/active'), 'id', callDefaults)

/**
 * The calls at the door. Every device rings, and only the browser tab that answers joins the call.
 * If the hub answers the door by itself, all devices join, with the microphone off until the user
 * turns it on.
 */
export const useIntercomStore = defineStore('intercom', () => {
  /**
   * The calls that this tab shows: those that ring, the newest first, and the one that the tab is
   * in. Never change this list in place, always replace it: if it was replaced during a request for
   * the hub's list, the response is outdated.
   */
  const calls = shallowRef<IntercomCall[]>([])
  const doorOpening = ref(false)
  const error = ref<string | null>(null)
  const answeringCallId = ref<string | null>(null)
  const doorphones = doorphoneLists(error)
  const {
    ownCall,
    isInterrupted,
    setOwnCall,
    allowMicrophone,
    expectCall,
    findExpectedCall,
    stopExpecting,
  } = trackOwnCall((callId) => findCall(callId) !== undefined)

  /** The call that needs the user's attention: a ringing one, or else the one that the tab is in. */
  const activeCall = computed(() => calls.value.find(isRingingCall) ?? calls.value[0] ?? null)
  /** The call that was answered and still goes on, also while another door is ringing. */
  const ongoingCall = computed(() => calls.value.find(({ status }) => status === 'active') ?? null)
  const streamEndpoint = computed(() => ownCall.value?.stream ?? null)
  const isAnsweringCall = computed(() => answeringCallId.value !== null)
  const isInCall = computed(() => activeCall.value?.status === 'active')
  const hasIncomingCall = computed(() => calls.value.some(isRingingCall))

  /** True after `initialize`. Until then events are ignored, because nobody is signed in. */
  let isInitialized = false
  let deviceLoad = Promise.resolve()
  /**
   * The id of the latest call that was answered on another device. `callDevice` mustn't mistake it
   * for a call that this tab has placed.
   */
  let answeredElsewhereId: string | null = null
  /**
   * Calls that were rejected or ended here, but still go on at the hub, by id. This device doesn't
   * show them any more. If the hub was out of reach, the value is the request that has to be sent
   * again. It is null if there is nothing to send, because the hub doesn't allow this user to end
   * calls, or because the request is on its way.
   */
  const endedHere = new Map<string, EndAction | null>()
  const callLoads = latestWins()
  let newestLoad = Promise.resolve()

  const isOwnCall = (callId: string) => callId === ownCall.value?.id
  /**
   * True if this device joins a call without a tap, because the hub answers the doorphone by
   * itself. A tab that is in a call of its own doesn't join.
   */
  const joinsAutomatically = ({ cameraId, direction }: IntercomCall) =>
    !ownCall.value && direction === 'inbound' && doorphones.hasAutoAnswer(cameraId)

  const findCall = (callId: string) => calls.value.find(({ id }) => id === callId)

  function updateCall(callId: string, changes: Partial<IntercomCall>) {
    calls.value = calls.value.map((call) => (call.id === callId ? { ...call, ...changes } : call))
  }

  /** Removes a call that has ended or was answered on another device. */
  function removeCall(callId: string) {
    const wasShown = findCall(callId) !== undefined
    if (isOwnCall(callId)) setOwnCall(null)
    calls.value = calls.value.filter(({ id }) => id !== callId)
    if (wasShown) checkRingingCalls()
  }

  /**
   * Called when another call is about to be shown because it still rings. Loads the calls, because
   * some hubs don't send an event for the end of each call.
   */
  function checkRingingCalls() {
    if (hasIncomingCall.value) void loadActiveCalls()
  }

  /** Joins a call. If the tab was in a call with another door, that call is ended. */
  function joinCall(call: IntercomCall, mayOpenMicrophone: boolean, stream?: StreamSource) {
    const previousId = ownCall.value?.id
    if (previousId && previousId !== call.id) {
      removeCall(previousId)
      void rejectOrHangUp('hangup', previousId)
    }
    setOwnCall({ id: call.id, mayOpenMicrophone, stream })
    calls.value = [call, ...calls.value.filter(({ id }) => id !== call.id)]
  }

  function clearActiveCall() {
    setOwnCall(null)
    calls.value = []
  }

  /**
   * Called when a door has been ringing for too long. Removes ringing calls only if the hub is
   * offline, because then the events for their end may have been missed.
   */
  function removeMissedCalls() {
    if (!hubOnline.value) calls.value = calls.value.filter((call) => !isRingingCall(call))
  }
  const ringTimeout = useTimeoutFn(removeMissedCalls, MAX_RING_MS, { immediate: false })

  async function initialize() {
    isInitialized = true
    deviceLoad = doorphones.loadSIPDevices()
    await Promise.all([doorphones.loadCallHistory(), deviceLoad, loadActiveCalls()])
  }

  const retry = useTimeoutFn(initialize, RETRY_MS, { immediate: false })

  /** Updates the calls from the hub's list, because events may have been missed. */
  const loadActiveCalls = () => (newestLoad = syncCalls())

  async function syncCalls(): Promise<void> {
    retry.stop()
    const isLatest = callLoads()
    const callsBefore = calls.value
    try {
      const hubCalls = await readCalls()
      if (!hubCalls.every(isRingingCall)) await deviceLoad
      const expected = await findExpectedCall(hubCalls)
      // Wait for the response to "Answer", because this list may still show the call as ringing.
      await until(answeringCallId).toBeNull()
      if (!isLatest()) return await newestLoad
      if (calls.value !== callsBefore) return await loadActiveCalls()
      stopExpecting()
      if (expected) {
        // If "Answer" seemed to fail, the user may have tapped "Reject" after it. Show the call
        // nevertheless, because the visitor may be waiting in it alone.
        const isRejected = endedHere.delete(expected.call.id)
        joinCall(expected.call, expected.mayOpenMicrophone && !isRejected)
      }
      if (ownCall.value && !hubCalls.some(({ id }) => isOwnCall(id))) setOwnCall(null)
      const openCalls = hubCalls.filter(
        (call) =>
          !endedHere.has(call.id) &&
          (isOwnCall(call.id) || isRingingCall(call) || joinsAutomatically(call)),
      )
      // Keep the order, so that a ringing call that the user sees isn't replaced by another one.
      const findOpenCall = (callId: string) => openCalls.find(({ id }) => id === callId)
      const shownCalls = calls.value
        .filter(({ id }) => findOpenCall(id))
        .map((call) => ({ ...call, ...findOpenCall(call.id) }))
      const newCalls = openCalls.filter(({ id }) => !findCall(id))
      calls.value = [...shownCalls, ...newCalls]
      ringTimeout.start()
      void sendEndings(hubCalls)
    } catch (reason) {
      if (!isLatest()) return
      console.error('[IntercomStore] Error loading active calls:', reason)
      // Try again. Otherwise a call that has ended while the hub was out of reach would go on
      // ringing.
      if (isHubUnavailable(reason)) retry.start()
    }
  }

  /**
   * Called if the session has ended while "Answer" or "Call" was on its way. If the session was only
   * interrupted, this tab joins the call when it continues.
   */
  function joinLater(callId: string, tappedAt: number) {
    if (isInterrupted()) expectCall(tappedAt, ({ id }) => id === callId)
  }

  /** Throws if the call couldn't be answered. */
  async function answerCall(callId: string) {
    const isSame = sameSession()
    const wasOnline = hubOnline.value
    const tappedAt = Date.now()
    answeringCallId.value = callId
    error.value = null
    try {
      const path = apiPath`/intercom/calls/${callId}/answer`
      const answer = await apiSend<{ streamEndpoint?: StreamSource } | null>('POST', path)
      if (!isSame()) return joinLater(callId, tappedAt)
      answeringCallId.value = null
      // The call may have ended while the response was on its way.
      const call = findCall(callId)
      if (!call) return
      const answeredCall: IntercomCall = { ...call, status: 'active', answeredAt: now() }
      joinCall(answeredCall, true, answer?.streamEndpoint)
      checkRingingCalls()
    } catch (reason) {
      if (!isSame()) return
      answeringCallId.value = null
      error.value = (reason as Error).message || 'Failed to answer call'
      // If the hub was already out of reach at the tap, the request didn't get there. If the call is
      // active later, another user has answered it.
      if (wasOnline && isHubUnavailable(reason)) {
        expectCall(tappedAt, ({ id, status }) => id === callId && status === 'active')
      }
      // Check the hub's list before reporting a failure. The call is active all the same if only
      // the response was lost, or if the hub has answered the door by itself.
      await withTimeout(TIMEOUT_MS, loadActiveCalls())
      if (ongoingCall.value?.id !== callId) throw reason
    }
  }

  /** Rejects or ends a call. Returns true if the call is gone from this device. */
  async function rejectOrHangUp(action: EndAction, callId: string): Promise<boolean> {
    const isSame = sameSession()
    try {
      await apiJson(apiPath`/intercom/calls/${callId}/${action}`, {
        method: 'POST',
        signal: AbortSignal.timeout(TIMEOUT_MS),
      })
    } catch (reason) {
      if (!isSame()) {
        // If the session was only interrupted, end the call when it continues.
        if (isInterrupted()) {
          if (isOwnCall(callId)) setOwnCall(null)
          endedHere.set(callId, action)
        }
        return true
      }
      const task = action === 'reject' ? 'rejecting call' : 'hanging up'
      console.error(`[IntercomStore] Error ${task}:`, reason)
      const isForbidden = reason instanceof ApiError && reason.status === 403
      if (!isForbidden && !isHubUnavailable(reason)) {
        // The hub may have refused because the call is already over. Load the calls to find out.
        await loadActiveCalls()
        return !findCall(callId)
      }
      // Close the call here anyway. If the hub is out of reach, tell it later.
      endedHere.set(callId, isForbidden ? null : action)
      if (!isForbidden) retry.start()
    }
    if (isSame()) removeCall(callId)
    return true
  }

  /**
   * Sends the requests of `endedHere` again. A call that another user has answered meanwhile isn't
   * rejected, because some hubs would end it.
   */
  async function sendEndings(hubCalls: IntercomCall[]) {
    for (const [callId, action] of endedHere) {
      const call = hubCalls.find(({ id }) => id === callId)
      if (!call) endedHere.delete(callId)
      else if (action === 'hangup' || (action === 'reject' && isRingingCall(call))) {
        endedHere.set(callId, null)
        await rejectOrHangUp(action, callId)
      }
    }
  }

  async function openDoor(callId: string): Promise<boolean> {
    doorOpening.value = true
    try {
      const path = apiPath`/intercom/calls/${callId}/door-open`
      const answer = await apiSend<{ success?: boolean } | null>('POST', path)
      if (answer?.success !== true) throw new Error('The hub did not open the door')
      updateCall(callId, { doorOpened: true })
      return true
    } catch (reason) {
      console.error('[IntercomStore] Error opening door:', reason)
      // The door may be open after all, because only the response was lost, or because another user
      // has just opened it. The hub's list of calls shows whether it was opened.
      await withTimeout(TIMEOUT_MS, loadActiveCalls())
      return ongoingCall.value?.id === callId && ongoingCall.value.doorOpened === true
    } finally {
      setTimeout(() => (doorOpening.value = false), UNLOCK_PAUSE_MS)
    }
  }

  /** Calls a doorphone. Returns null if that fails; `error` then has the reason. */
  async function callDevice(cameraId: string): Promise<IntercomCall | null> {
    const isSame = sameSession()
    const wasOnline = hubOnline.value
    const callsBefore = calls.value
    const tappedAt = Date.now()
    const previousAnsweredId = answeredElsewhereId
    try {
      const answer = await apiSend<{ callId: string } & Partial<IntercomCall>>(
        'POST',
        apiPath`/intercom/cameras/${cameraId}/call`,
      )
      if (!isSame()) {
        joinLater(answer.callId, tappedAt)
        return null
      }
      const device = doorphones.sipDevices.value.find(({ id }) => id === cameraId)
      const call: IntercomCall = {
        id: answer.callId,
        sipCallId: answer.sipCallId,
        cameraId,
        cameraName: device?.cameraName ?? callDefaults.cameraName,
        direction: 'outbound',
        status: answer.status ?? 'ringing',
        startedAt: now(),
      }
      const isOutdated = calls.value !== callsBefore
      joinCall(call, true)
      if (isOutdated) void loadActiveCalls()
      return call
    } catch (reason) {
      if (!isSame()) return null
      if (wasOnline && isHubUnavailable(reason)) {
        // Perhaps only the response was lost, and the call has started. Look for it in the hub's
        // list, because an unnoticed call would keep the door's line busy.
        expectCall(
          tappedAt,
          (call) =>
            call.direction === 'outbound' &&
            call.cameraId === cameraId &&
            call.id !== previousAnsweredId &&
            Date.parse(call.startedAt ?? '') > tappedAt - CLOCK_TOLERANCE_MS,
        )
        await withTimeout(TIMEOUT_MS, loadActiveCalls())
        const call = calls.value.find(({ id }) => isOwnCall(id))
        if (call?.cameraId === cameraId) return call
      }
      error.value = (reason as Error).message || 'Failed to initiate call'
      return null
    }
  }

  function onIntercomEvent<P extends object>(event: string, handler: (payload: P) => void) {
    onHubEvent<P>(`intercom:${event}`, (payload) => {
      if (isInitialized) handler(payload)
    })
  }
  onIntercomEvent<IntercomCall>('incoming_call', (call) => {
    console.log('[IntercomStore] Incoming call:', call)
    // The hub's list may be faster than this event. Then the call may have been answered by now.
    if (findCall(call.id) || isOwnCall(call.id) || endedHere.has(call.id)) return
    calls.value = [{ ...fillDefaults(call, callDefaults), status: 'ringing' }, ...calls.value]
    ringTimeout.start()
    try {
      navigator.vibrate?.(VIBRATION)
    } catch {
      // Vibration is optional: the ringing dialog is shown anyway.
    }
  })
  onIntercomEvent<{ callId: string }>('call_answered', ({ callId }) => {
    if (callId === answeringCallId.value) return
    const call = findCall(callId)
    if (isOwnCall(callId) || (call && joinsAutomatically(call))) {
      updateCall(callId, { status: 'active', answeredAt: now() })
    } else {
      answeredElsewhereId = callId
      removeCall(callId)
    }
  })
  onIntercomEvent<{ callId: string }>('call_ended', ({ callId }) => removeCall(callId))
  onIntercomEvent<{ callId: string }>('call_missed', ({ callId }) => removeCall(callId))
  onIntercomEvent<{ callId: string }>('door_opened', ({ callId }) =>
    updateCall(callId, { doorOpened: true }),
  )
  onIntercomEvent('device_registered', () => void doorphones.loadSIPDevices())
  onIntercomEvent('device_unregistered', () => void doorphones.loadSIPDevices())

  onHubConnect(() => {
    if (!isInitialized) return
    deviceLoad = doorphones.loadSIPDevices()
    void loadActiveCalls()
  })

  onSessionEnd(() => {
    // Before the sign-in the store has only the call that the app was in when it was closed. That
    // call is needed after the sign-in.
    if (!isInitialized) return
    isInitialized = false
    retry.stop()
    callLoads.drop()
    newestLoad = Promise.resolve()
    answeringCallId.value = null
    error.value = null
    calls.value = []
    if (isInterrupted()) return
    stopExpecting()
    endedHere.clear()
    setOwnCall(null)
  })

  return {
    ...doorphones,
    calls,
    activeCall,
    ongoingCall,
    streamEndpoint,
    doorOpening,
    error,
    isAnsweringCall,
    hasIncomingCall,
    isInCall,
    /** False if the microphone has to stay off until the user turns it on. */
    mayOpenMicrophone: (callId: string) =>
      isOwnCall(callId) && ownCall.value?.mayOpenMicrophone === true,
    /** Remembers for the next reload whether the user has turned the microphone on or off. */
    rememberMicrophone: (callId: string, isOn: boolean) =>
      isOwnCall(callId) && allowMicrophone(isOn),
    initialize,
    loadActiveCalls,
    answerCall,
    rejectCall: (callId: string) => rejectOrHangUp('reject', callId),
    hangupCall: (callId: string) => rejectOrHangUp('hangup', callId),
    openDoor,
    callDevice,
    clearActiveCall,
  }
})
