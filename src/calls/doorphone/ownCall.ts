import { shallowRef, watch } from 'vue'
import type { StreamSource } from '@/cameras/whep'
import { wasSessionLost } from '@/core/session'
import { readStored, tabStorage, writeStored } from '@/core/storage'
import { askOtherTabs } from './askOtherTabs'
import type { IntercomCall } from './types'

const STORAGE_KEY = 'yavo-door-call'
/**
 * If the response to "Answer" or "Call" was lost, this device can still join the call within this
 * time after the tap. Later, the user no longer expects to be heard at the door.
 */
const JOIN_WINDOW_MS = 30_000
/**
 * The microphone is on only if the device joins within this time after the tap. Later, another user
 * may have answered the call.
 */
const MICROPHONE_WINDOW_MS = 3000

interface OwnCall {
  id: string
  /**
   * True if the user has answered or placed the call in this tab. Otherwise the tab has joined the
   * call by itself, and the microphone stays off until the user turns it on.
   */
  isAnswered: boolean
  /** Where to get the call's picture and sound. If it is missing, the player requests it. */
  stream?: StreamSource
}

/** A call that this tab joins if the hub's list shows that it still goes on. */
interface ExpectedCall {
  matches: (call: IntercomCall) => boolean
  /** When the user has tapped "Answer" or "Call". Null if the app was closed during the call. */
  tappedAt: number | null
}

/**
 * True after a reload. False if the tab was just opened, or restored by the browser: a restored tab
 * also has its old `sessionStorage`, but another user may sit in front of it.
 */
const wasReloaded = () =>
  performance
    .getEntriesByType('navigation')
    .some((entry) => 'type' in entry && entry.type === 'reload')

/**
 * Remembers which call this tab is in. The id is stored, so that the tab is still in the call after
 * a reload. This is a part of `useIntercomStore`.
 */
export function trackOwnCall() {
  const reloadedId = wasReloaded() ? readStored(STORAGE_KEY, tabStorage) : null
  const ownCall = shallowRef<OwnCall | null>(
    reloadedId ? { id: reloadedId, isAnswered: true } : null,
  )
  let expectedCall = reloadedId ? null : closedCall()
  const isInOtherTab = askOtherTabs((callId) => callId === ownCall.value?.id)

  function setOwnCall(call: OwnCall | null) {
    ownCall.value = call
    if (call) expectedCall = null
    writeStored(STORAGE_KEY, call?.isAnswered ? call.id : null, tabStorage)
    writeStored(STORAGE_KEY, call?.id ?? null)
  }

  // If the sign-in has expired, another user may continue the call after a reload.
  watch(
    wasSessionLost,
    (isLost) => {
      if (isLost && ownCall.value) setOwnCall({ ...ownCall.value, isAnswered: false })
    },
    { immediate: true, flush: 'sync' },
  )

  /**
   * Call this if the user has answered or placed a call and the response was lost. If the request
   * did reach the hub, `matches` recognises the call in the hub's list.
   */
  function expectCall(tappedAt: number, matches: ExpectedCall['matches']) {
    expectedCall = { matches, tappedAt }
  }

  /** Returns the call of the hub's list that this tab should join. */
  async function findExpectedCall(hubCalls: IntercomCall[]) {
    if (!expectedCall) return null
    const { matches, tappedAt } = expectedCall
    const call = hubCalls.find(matches)
    if (!call) return null
    if (tappedAt === null) {
      return (await isInOtherTab(call.id)) ? null : { call, isAnswered: false }
    }
    const age = Date.now() - tappedAt
    return age < JOIN_WINDOW_MS ? { call, isAnswered: age < MICROPHONE_WINDOW_MS } : null
  }

  return {
    ownCall,
    setOwnCall,
    expectCall,
    findExpectedCall,
    stopExpecting: () => (expectedCall = null),
  }
}

/**
 * Returns the call that this device was in when the app was closed. The microphone is off then,
 * because another user may have opened the app.
 */
function closedCall(): ExpectedCall | null {
  const closedId = readStored(STORAGE_KEY)
  if (!closedId) return null
  return { matches: ({ id }) => id === closedId, tappedAt: null }
}
