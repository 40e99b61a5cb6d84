import { shallowRef } from 'vue'
import { latestWins } from '../async'
import { enterCloudMode, isCloudMode } from '../runtimeConfig'
import { onSessionEnd } from '../session'
import { useAuthStore } from '../useAuthStore'
import { useWebrtcStore } from './useWebrtcStore'

/** The cloud wants a relay to be gone before it helps to open the next one. */
const PAUSE_AFTER_CLOSING_MS = 500

const latest = latestWins()
/** To the hub that this run was at before it turned to the cloud, until one there has answered. */
let wayBack: (() => void) | null = null

/** Why the home that an address names can't be shown: the list of hubs tells, where people end up. */
export const unreached = shallowRef<{ hubId: string; reason: Error } | null>(null)
onSessionEnd(() => (unreached.value = null))

/**
 * Leads this run to a hub of the cloud account and waits until it answers. False when another hub
 * was chosen meanwhile; raises when the hub can't be reached, without words when it is silent.
 */
export async function openCloudHub(hubId: string): Promise<boolean> {
  const isNewest = latest()
  unreached.value = null
  // Whoever signs in to a hub of the local network meanwhile has left cloud mode.
  const isLatest = () => isNewest() && isCloudMode()
  if (!isCloudMode()) wayBack = leaveHub()
  try {
    if (!(await openRelay(hubId, isLatest))) return false
    wayBack = null
    return true
  } catch (error) {
    if (!isLatest()) return false
    useWebrtcStore().disconnect()
    wayBack?.()
    wayBack = null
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

function leaveHub(): () => void {
  const leaveCloudMode = enterCloudMode()
  const signInAgain = useAuthStore().leaveHub()
  return () => {
    leaveCloudMode()
    signInAgain()
  }
}
