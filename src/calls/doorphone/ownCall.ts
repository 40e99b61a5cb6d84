import { shallowRef, watch } from 'vue'
import type { StreamSource } from '@/cameras/whep'
import { hasSlept } from '@/core/async'
import type { TokenKey } from '@/core/cloudAccount'
import { isCloudMode } from '@/core/runtimeConfig'
import { HUB_UNREACHABLE, signOutReason } from '@/core/session'
import { hasSignedIn } from '@/core/signInAttempt'
import { readStored, tabStorage, writeStored } from '@/core/storage'
import { askOtherTabs } from './askOtherTabs'
import type { IntercomCall } from './types'

const STORAGE_KEY = 'yavo-door-call'
/**
 * If the response to "Answer" or "Call" was lost, this device can still join the call for two
 * minutes. Its microphone is on only if it joins within this time after the tap. Later, another user
 * may have answered.
 */
const MICROPHONE_WINDOW_MS = 3000

interface OwnCall {
  id: string
  /**
   * True if the user has just answered or placed the call in this tab. Otherwise the microphone
   * stays off until the user turns it on.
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
 * a reload. This is a part of `useIntercomStore`.
 */
export function trackOwnCall() {
  const reloadedId = wasReloaded() ? readStored(STORAGE_KEY, tabStorage) : null
  const ownCall = shallowRef<OwnCall | null>(
    reloadedId ? { id: reloadedId, mayOpenMicrophone: true } : null,
  )
  let expectedCall = reloadedId ? null : closedCall()
  const isInOtherTab = askOtherTabs((callId) => callId === ownCall.value?.id)

  function setOwnCall(call: OwnCall | null) {
    ownCall.value = call
    if (call) expectedCall = null
    // `tabStorage` is for a reload of this tab, the other entry for an app that was closed.
    writeStored(STORAGE_KEY, call?.mayOpenMicrophone ? call.id : null, tabStorage)
    writeStored(STORAGE_KEY, call?.id ?? null)
  }

  // If the sign-in has expired when the page is reloaded, another user may sign in, here or in another
  // tab. They must not be heard at the door.
  const isSignedOut = () => signOutReason.value !== null && signOutReason.value !== HUB_UNREACHABLE
  function muteForNewUser(mayBeNewUser: boolean) {
    if (mayBeNewUser && ownCall.value) setOwnCall({ ...ownCall.value, mayOpenMicrophone: false })
  }
  watch(() => hasSignedIn.value || isSignedOut(), muteForNewUser, {
    immediate: true,
    flush: 'sync',
  })
  // While the home can't be reached, only the stored tokens show that another user has signed in in
  // another tab.
  globalThis.addEventListener?.('storage', ({ key }) => muteForNewUser(key === signInKey()))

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
   * tab has to be in its call again. After a sign-in on this page, `muteForNewUser` wouldn't notice
   * the next user, so the call can't be kept.
   */
  const isInterrupted = () => signOutReason.value === HUB_UNREACHABLE && !hasSignedIn.value

  return {
    ownCall,
    isInterrupted,
    setOwnCall,
    expectCall,
    findExpectedCall,
    stopExpecting: () => (expectedCall = null),
  }
}

/** Returns the storage key of the token that changes only when a user signs in or out. */
function signInKey(): TokenKey {
  if (isCloudMode()) return 'cloudAccessToken'
  // If there is a refresh token, the access token is also renewed.
  return readStored('refreshToken') ? 'refreshToken' : 'accessToken'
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
