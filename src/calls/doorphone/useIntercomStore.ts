import { useTimeoutFn } from '@vueuse/core'
import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import type { StreamSource } from '@/cameras/whep'
import { apiPath } from '@/core/apiPath'
import { latestWins, withTimeout } from '@/core/async'
import { hubOnline, onHubConnect, onHubEvent } from '@/core/hubEvents'
import { parseRecords, fillDefaults } from '@/core/parseRecords'
import { onSessionEnd, sameSession } from '@/core/session'
import { tabStorage, readStored, writeStored } from '@/core/storage'
import { ApiError, apiJson, apiSend, isHubUnavailable } from '@/core/transport'
import { askOtherTabs } from './askOtherTabs'
import { doorphoneLists } from './doorphoneLists'
import type { IntercomCall } from './types'

const OWN_CALL_KEY = 'yavo-door-call'
const VIBRATION = [200, 100, 200]
/**
 * The longest time for which the user has to wait for the hub. Without this limit, the browser can
 * take minutes to report that the hub is out of reach.
 */
const TIMEOUT_MS = 5000
/**
 * If the response to "Answer" or "Call" was lost, this device can still join the call for this
 * long. After that, the user no longer expects to be heard at the door.
 */
const JOIN_WINDOW_MS = 30_000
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
/**
 * True after a reload. False if the tab was just opened, or restored by the browser: a restored tab
 * also has its old `sessionStorage`, but another user may sit in front of it.
 */
const wasReloaded = () =>
  performance
    .getEntriesByType('navigation')
    .some((entry) => 'type' in entry && entry.type === 'reload')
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
  const activeCall = shallowRef<IntercomCall | null>(null)
  const streamEndpoint = shallowRef<StreamSource | null>(null)
  const doorOpening = ref(false)
  const error = ref<string | null>(null)
  const answeringCallId = ref<string | null>(null)
  const doorphones = doorphoneLists(error)

  const isAnsweringCall = computed(() => answeringCallId.value !== null)
  const isInCall = computed(() => activeCall.value?.status === 'active')
  const hasIncomingCall = computed(
    () => activeCall.value !== null && isRingingCall(activeCall.value),
  )

  const interruptedCall = shallowRef<IntercomCall | null>(null)
  /**
   * The call that was answered and still goes on. If another door rings during this call,
   * `activeCall` becomes the ringing call, and `interruptedCall` holds this one.
   */
  const ongoingCall = computed(() => (isInCall.value ? activeCall.value : interruptedCall.value))

  /** True after `initialize`. Until then events are ignored, because nobody is signed in. */
  let isInitialized = false
  let deviceLoad = Promise.resolve()
  /**
   * The id of the call that the user has answered or placed in this tab. It is stored, so that the
   * tab is still in the call after a reload.
   */
  const answeredCallId = ref(wasReloaded() ? readStored(OWN_CALL_KEY, tabStorage) : null)
  /** The id of the call that this tab is in: `answeredCallId`, or a call that it has joined again. */
  const ownCallId = ref(answeredCallId.value)
  /**
   * True if there may be further calls besides `activeCall`. They are loaded once `activeCall` is
   * answered or over.
   */
  let hasOtherCalls = false
  /**
   * Set if this tab has answered or placed a call and the response was lost. If the request did
   * reach the hub, `matches` recognises the call in the hub's list, and this tab joins the call.
   */
  let unconfirmedCall: { matches: (call: IntercomCall) => boolean; expiresAt: number } | null = null
  /**
   * The id of the call that this device was in when the app was closed. If the call still goes on,
   * and no other tab is in it, this tab joins it. The microphone is off then, because another user
   * may have opened the app.
   */
  let closedCallId = ownCallId.value ? null : readStored(OWN_CALL_KEY)
  /**
   * The id of the latest call that was answered on another device. `callDevice` mustn't mistake it
   * for a call that this tab has placed.
   */
  let answeredElsewhereId: string | null = null
  /**
   * Calls that were rejected or ended here while the hub was out of reach, by id. The requests are
   * sent again when the hub is back, see `sendEndings`.
   */
  const unsentEndings = new Map<string, EndAction>()
  /**
   * Counts the changes of calls. If a call changes while the hub's list is being requested, the
   * list is outdated and is requested again.
   */
  let changeCount = 0
  const callLoads = latestWins()
  let newestLoad = Promise.resolve()

  const isOwnCall = computed(() => activeCall.value?.id === ownCallId.value)
  /**
   * True if the user has answered or placed the call in this tab. Otherwise the tab has joined the
   * call by itself, and the microphone stays off until the user turns it on.
   */
  const hasAnswered = (callId: string) => callId === answeredCallId.value
  const isInOtherTab = askOtherTabs((callId) => callId === ownCallId.value)
  /**
   * True if this device joins a call without a tap, because the hub answers the doorphone by
   * itself. A tab that is in a call of its own doesn't join.
   */
  const joinsAutomatically = ({ cameraId, direction }: IntercomCall) =>
    !ownCallId.value && direction === 'inbound' && doorphones.hasAutoAnswer(cameraId)

  const isActiveCall = (callId: string) => activeCall.value?.id === callId

  function setActiveCall(call: IntercomCall | null) {
    changeCount++
    activeCall.value = call
    streamEndpoint.value = null
    if (call && isRingingCall(call)) ringTimeout.start(call.id)
    else ringTimeout.stop()
  }

  /**
   * Called when a call has been ringing for too long. Removes the call only if the hub is offline,
   * because then the event for the call's end may have been missed.
   */
  function removeMissedCall(callId: string) {
    if (hasIncomingCall.value && !hubOnline.value) removeCall(callId)
  }
  const ringTimeout = useTimeoutFn(removeMissedCall, MAX_RING_MS, { immediate: false })

  const clearActiveCall = () => setActiveCall(null)

  function updateActiveCall(callId: string, changes: Partial<IntercomCall>) {
    changeCount++
    if (activeCall.value && isActiveCall(callId))
      activeCall.value = { ...activeCall.value, ...changes }
  }

  function setOwnCall(callId: string | null, isAnswered = false) {
    ownCallId.value = callId
    answeredCallId.value = isAnswered ? callId : null
    interruptedCall.value = null
    closedCallId = null
    writeStored(OWN_CALL_KEY, answeredCallId.value, tabStorage)
    writeStored(OWN_CALL_KEY, callId)
  }

  /**
   * Joins a call that the user has answered or placed. If the tab was in a call with another door,
   * that call is ended.
   */
  function joinCall(callId: string) {
    const previousCallId = ownCallId.value
    setOwnCall(callId, true)
    if (previousCallId && previousCallId !== callId) void rejectOrHangUp('hangup', previousCallId)
  }

  function markAnswered(callId: string) {
    updateActiveCall(callId, { status: 'active', answeredAt: now() })
    // Another door may still be ringing. If so, show its call now.
    if (hasOtherCalls) void loadActiveCalls()
  }

  /** Removes a call that has ended or was answered on another device. */
  function removeCall(callId: string) {
    changeCount++
    if (callId === ownCallId.value) setOwnCall(null)
    if (callId === interruptedCall.value?.id) interruptedCall.value = null
    if (!isActiveCall(callId)) return
    clearActiveCall()
    if (hasOtherCalls) void loadActiveCalls()
  }

  async function initialize() {
    isInitialized = true
    deviceLoad = doorphones.loadSIPDevices()
    const callLoad = sendEndings().then(loadActiveCalls)
    await Promise.all([doorphones.loadCallHistory(), deviceLoad, callLoad])
  }

  const retry = useTimeoutFn(initialize, RETRY_MS, { immediate: false })

  /** Updates the calls from the hub's list, because events may have been missed. */
  const loadActiveCalls = () => (newestLoad = syncCalls())

  async function syncCalls(): Promise<void> {
    retry.stop()
    const isLatest = callLoads()
    const initialChangeCount = changeCount
    try {
      const calls = await readCalls()
      if (!calls.every(isRingingCall)) await deviceLoad
      const closedCall = calls.find(({ id }) => id === closedCallId)
      const canRejoin = closedCall !== undefined && !(await isInOtherTab(closedCall.id))
      if (!isLatest()) return await newestLoad
      if (initialChangeCount !== changeCount) return await loadActiveCalls()
      // Ignore this list while "Answer" is being sent. The list may still show the call as ringing,
      // and the response to "Answer" will be newer.
      if (answeringCallId.value) return
      const confirmedCall =
        unconfirmedCall &&
        Date.now() < unconfirmedCall.expiresAt &&
        calls.find(unconfirmedCall.matches)
      unconfirmedCall = null
      if (confirmedCall) joinCall(confirmedCall.id)
      else if (canRejoin && closedCallId) setOwnCall(closedCallId)
      closedCallId = null
      if (ownCallId.value && !calls.some(({ id }) => id === ownCallId.value)) setOwnCall(null)
      const openCalls = calls.filter(
        (call) => call.id === ownCallId.value || isRingingCall(call) || joinsAutomatically(call),
      )
      const talks = openCalls.filter(({ status }) => status === 'active')
      interruptedCall.value =
        talks.find(({ id }) => id === ongoingCall.value?.id) ?? talks[0] ?? null
      const currentCall = openCalls.find(({ id }) => isActiveCall(id))
      const ringingCall = openCalls.find(isRingingCall)
      // If another door is ringing, it becomes the `activeCall`, and the current call continues as
      // `interruptedCall`.
      if (currentCall && !(ringingCall && talks.includes(currentCall)))
        updateActiveCall(currentCall.id, currentCall)
      else setActiveCall(ringingCall ?? openCalls[0] ?? null)
      hasOtherCalls = openCalls.length > 1
    } catch (reason) {
      if (!isLatest()) return
      console.error('[IntercomStore] Error loading active calls:', reason)
      // Try again. Otherwise a call that has ended while the hub was out of reach would go on
      // ringing.
      if (isHubUnavailable(reason)) retry.start()
    }
  }

  function expectLostCall(matches: (call: IntercomCall) => boolean) {
    unconfirmedCall = { matches, expiresAt: Date.now() + JOIN_WINDOW_MS }
  }

  /** Throws if the call couldn't be answered. */
  async function answerCall(callId: string) {
    const isSame = sameSession()
    const wasOnline = hubOnline.value
    answeringCallId.value = callId
    error.value = null
    try {
      const path = apiPath`/intercom/calls/${callId}/answer`
      const answer = await apiSend<{ streamEndpoint?: StreamSource } | null>('POST', path)
      if (!isSame()) return
      answeringCallId.value = null
      streamEndpoint.value = answer?.streamEndpoint ?? null
      joinCall(callId)
      markAnswered(callId)
    } catch (reason) {
      if (!isSame()) return
      answeringCallId.value = null
      error.value = (reason as Error).message || 'Failed to answer call'
      // If the hub was already out of reach at the tap, the request didn't get there. If the call is
      // active later, another user has answered it.
      if (wasOnline && isHubUnavailable(reason)) {
        expectLostCall(({ id, status }) => id === callId && status === 'active')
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
      if (!isSame()) return true
      const task = action === 'reject' ? 'rejecting call' : 'hanging up'
      console.error(`[IntercomStore] Error ${task}:`, reason)
      if (reason instanceof ApiError) {
        // The hub may have refused because the call is already over. Load the calls to find out.
        await loadActiveCalls()
        return !isActiveCall(callId)
      }
      // The hub is out of reach. Close the call here anyway, and tell the hub when it is back.
      unsentEndings.set(callId, action)
    }
    if (isSame()) removeCall(callId)
    return true
  }

  /**
   * Sends the requests of `unsentEndings`. A call that another user has answered meanwhile isn't
   * rejected, because some hubs would end it. If the hub's list can't be loaded, the requests are
   * kept.
   */
  async function sendEndings() {
    if (unsentEndings.size === 0) return
    const calls = await readCalls().catch(() => null)
    if (!calls) return
    const endings = [...unsentEndings]
    unsentEndings.clear()
    for (const [callId, action] of endings) {
      const isRinging = calls.some((call) => call.id === callId && isRingingCall(call))
      if (action === 'hangup' || isRinging) await rejectOrHangUp(action, callId)
    }
  }

  async function openDoor(callId: string): Promise<boolean> {
    doorOpening.value = true
    try {
      const path = apiPath`/intercom/calls/${callId}/door-open`
      const answer = await apiSend<{ success?: boolean } | null>('POST', path)
      if (answer?.success !== true) throw new Error('The hub did not open the door')
      updateActiveCall(callId, { doorOpened: true })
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
    const initialChangeCount = changeCount
    const earliestStart = Date.now() - CLOCK_TOLERANCE_MS
    const previousAnsweredId = answeredElsewhereId
    try {
      const answer = await apiSend<{ callId: string } & Partial<IntercomCall>>(
        'POST',
        apiPath`/intercom/cameras/${cameraId}/call`,
      )
      if (!isSame()) return null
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
      const isOutdated = initialChangeCount !== changeCount
      joinCall(call.id)
      setActiveCall(call)
      if (isOutdated) void loadActiveCalls()
      return call
    } catch (reason) {
      if (!isSame()) return null
      if (wasOnline && isHubUnavailable(reason)) {
        // Perhaps only the response was lost, and the call has started. Look for it in the hub's
        // list, because an unnoticed call would keep the door's line busy.
        expectLostCall(
          (call) =>
            call.direction === 'outbound' &&
            call.cameraId === cameraId &&
            call.id !== previousAnsweredId &&
            Date.parse(call.startedAt ?? '') > earliestStart,
        )
        await withTimeout(TIMEOUT_MS, loadActiveCalls())
        const call = activeCall.value
        if (call?.cameraId === cameraId && isOwnCall.value) return call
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
    hasOtherCalls = activeCall.value !== null
    interruptedCall.value = ongoingCall.value
    setActiveCall({ ...fillDefaults(call, callDefaults), status: 'ringing' })
    try {
      navigator.vibrate?.(VIBRATION)
    } catch {
      // Vibration is optional: the ringing dialog is shown anyway.
    }
  })
  onIntercomEvent<{ callId: string }>('call_answered', ({ callId }) => {
    if (callId === answeringCallId.value) return
    const call = activeCall.value
    if (callId === ownCallId.value || (call?.id === callId && joinsAutomatically(call))) {
      markAnswered(callId)
    } else {
      answeredElsewhereId = callId
      removeCall(callId)
    }
  })
  onIntercomEvent<{ callId: string }>('call_ended', ({ callId }) => removeCall(callId))
  onIntercomEvent<{ callId: string }>('call_missed', ({ callId }) => removeCall(callId))
  onIntercomEvent<{ callId: string }>('door_opened', ({ callId }) =>
    updateActiveCall(callId, { doorOpened: true }),
  )
  onIntercomEvent('device_registered', () => void doorphones.loadSIPDevices())
  onIntercomEvent('device_unregistered', () => void doorphones.loadSIPDevices())

  onHubConnect(async () => {
    if (!isInitialized) return
    deviceLoad = doorphones.loadSIPDevices()
    await sendEndings()
    await loadActiveCalls()
  })

  onSessionEnd(() => {
    // Before the sign-in the store has only `closedCallId`, which is needed after the sign-in.
    if (!isInitialized) return
    isInitialized = false
    retry.stop()
    callLoads.drop()
    newestLoad = Promise.resolve()
    unconfirmedCall = null
    unsentEndings.clear()
    setOwnCall(null)
    clearActiveCall()
    answeringCallId.value = null
    error.value = null
  })

  return {
    ...doorphones,
    activeCall,
    ongoingCall,
    streamEndpoint,
    doorOpening,
    error,
    isAnsweringCall,
    hasIncomingCall,
    isInCall,
    isOwnCall,
    hasAnswered,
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
