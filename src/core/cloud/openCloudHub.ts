import { shallowRef } from 'vue'
import { latestWins } from '../async'
import { enterCloudMode, isCloudMode } from '../runtimeConfig'
import { onSessionEnd } from '../session'
import { useAuthStore } from '../useAuthStore'
import { useWebrtcStore } from './useWebrtcStore'

/** The cloud service needs this pause between closing one relay and opening the next. */
const PAUSE_AFTER_CLOSING_MS = 500

const latest = latestWins()
/**
 * Set while the app changes from another mode to cloud mode, until a cloud hub has responded. If no
 * hub responds, this function changes back to the hub that the app used before.
 */
let restorePreviousHub: (() => void) | null = null

/**
 * The home that could not be opened, and why. The list of hubs shows it, because the user is
 * redirected there.
 */
export const openFailure = shallowRef<{ hubId: string; reason: Error } | null>(null)
onSessionEnd(() => (openFailure.value = null))

/**
 * Connects to a hub of the cloud account, and waits until it responds. Returns false if the user
 * has chosen another hub meanwhile. Throws if the hub can't be reached. If the hub hasn't responded
 * at all, the error has no message, and the caller has to show one of its own.
 */
export async function openCloudHub(hubId: string): Promise<boolean> {
  const isNewest = latest()
  openFailure.value = null
  // If the user signs in to a local hub meanwhile, cloud mode ends, and this attempt is outdated.
  const isLatest = () => isNewest() && isCloudMode()
  if (!isCloudMode()) restorePreviousHub = switchToCloudMode()
  try {
    if (!(await openRelay(hubId, isLatest))) return false
    restorePreviousHub = null
    return true
  } catch (error) {
    if (!isLatest()) return false
    useWebrtcStore().disconnect()
    restorePreviousHub?.()
    restorePreviousHub = null
    throw error
  }
}

async function openRelay(hubId: string, isLatest: () => boolean): Promise<boolean> {
  const relay = useWebrtcStore()
  const isBusy = () => relay.connected || relay.connecting
  if (isBusy() && relay.hubId !== hubId) {
    relay.disconnect()
    await new Promise((resolve) => setTimeout(resolve, PAUSE_AFTER_CLOSING_MS))
    if (!isLatest()) return false
  }
  if (!isBusy()) await relay.connectToHub(hubId, useAuthStore().cloudAccessToken ?? '')
  const isOpen = await relay.whenOpen()
  if (!isLatest()) return false
  if (!isOpen) throw new Error()
  return true
}

function switchToCloudMode(): () => void {
  const leaveCloudMode = enterCloudMode()
  const signInAgain = useAuthStore().leaveHub()
  return () => {
    leaveCloudMode()
    signInAgain()
  }
}
