import { shallowRef, watch } from 'vue'
import type { StreamSource } from '@/cameras/whep'
import { hasSlept } from '@/core/async'
import { HUB_UNREACHABLE, signOutReason } from '@/core/session'
import { hasSignedIn } from '@/core/signInAttempt'
import { readStored, tabStorage, writeStored } from '@/core/storage'
import { askOtherTabs } from './askOtherTabs'
import type { IntercomCall } from './types'

const STORAGE_KEY = 'yavo-door-call'
const MUTED_KEY = 'yavo-door-call-muted'
/**
 * If the response to "Answer" or "Call" was lost, this device can still join the call for two
 * minutes. Its microphone is on only if it joins within this time after the tap. Later, another user
 * may have answered.
 */
const MICROPHONE_WINDOW_MS = 3000
/**
 * After a reload, the microphone is on again only if the call is shown within this time. If the home
 * can't be reached for longer, another user may be in front of this device by then.
 */
const RELOAD_WINDOW_MS = 10_000

interface OwnCall {
  id: string
  /**
   * False if the microphone has to stay off until the user turns it on, because they have turned it
   * off or because another user may be in front of this device.
   */
  mayOpenMicrophone: boolean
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
 * a reload. This is a part of `useIntercomStore`. `isShown` returns whether this tab shows the call
 * with this id.
 */
export function trackOwnCall(isShown: (callId: string) => boolean) {
  const reloadedId = wasReloaded() ? readStored(STORAGE_KEY, tabStorage) : null
  const ownCall = shallowRef<OwnCall | null>(
    reloadedId ? { id: reloadedId, mayOpenMicrophone: !readStored(MUTED_KEY, tabStorage) } : null,
  )
  let expectedCall = reloadedId ? null : closedCall()
  const isInOtherTab = askOtherTabs((callId) => callId === ownCall.value?.id && isShown(callId))

  function setOwnCall(call: OwnCall | null) {
    // If only the microphone has changed, this tab can still join the expected call.
    if (call && call.id !== ownCall.value?.id) expectedCall = null
    ownCall.value = call
    // `tabStorage` is for a reload of this tab, the other entry for an app that was closed.
    writeStored(STORAGE_KEY, call?.id ?? null, tabStorage)
    writeStored(MUTED_KEY, call && !call.mayOpenMicrophone ? 'true' : null, tabStorage)
    writeStored(STORAGE_KEY, call?.id ?? null)
  }

  /** Sets whether the microphone is on when the call is shown again, for example after a reload. */
  function allowMicrophone(isAllowed: boolean) {
    if (ownCall.value) setOwnCall({ ...ownCall.value, mayOpenMicrophone: isAllowed })
  }
  // After an interruption or a sign-in, another user may be in front of this device. They must not
  // be heard at the door.
  watch(
    [signOutReason, hasSignedIn],
    ([reason, isNewUser]) => {
      if (reason || isNewUser) allowMicrophone(false)
    },
    { immediate: true, flush: 'sync' },
  )
  if (reloadedId) {
    setTimeout(() => {
      if (ownCall.value?.id === reloadedId && !isShown(reloadedId)) allowMicrophone(false)
    }, RELOAD_WINDOW_MS)
  }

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
      return (await isInOtherTab(call.id)) ? null : { call, mayOpenMicrophone: false }
    }
    if (hasSlept(tappedAt)) return null
    return { call, mayOpenMicrophone: Date.now() - tappedAt < MICROPHONE_WINDOW_MS }
  }

  /**
   * True if the session has ended only because the home can't be reached. When it continues, this
   * tab has to be in its call again.
   */
  const isInterrupted = () => signOutReason.value === HUB_UNREACHABLE

  return {
    ownCall,
    isInterrupted,
    setOwnCall,
    allowMicrophone,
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
