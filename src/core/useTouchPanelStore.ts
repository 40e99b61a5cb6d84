import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { apiPath } from './apiPath'
import { singleFlight } from './async'
import { unlessAborted } from './signInAttempt'
import { transportHooks } from './transportHooks'
import { loadPanelPreference, savePanelPreference } from './panelPreferences'
import { chosenHub, hubHost, hubServingPage, setActiveHub, setTemporaryHub } from './runtimeConfig'
import { isDesktopShell, isNativeApp } from './shells'
import { apiJson, apiSend } from './transport'
import { deleteAllUnsaved, confirmSignOut } from './unsaved'
import { useAuthStore } from './useAuthStore'
import { useSocketStore } from './useSocketStore'

export type DeviceMode = 'touch' | 'play'

/** The address of the hub to pair with. */
export interface HubAddress {
  ip: string
  port: number
}

/** The error if the user cancels the pairing to save something first. */
const STILL_SIGNED_IN = 'You are still signed in'

interface Pairing {
  deviceToken: string
  panelId: string
  panel?: { roomId?: string | null } | null
}

/** Data of this panel that the hub stores, too. Null removes a value. */
interface PanelIdentity {
  id?: string
  roomId?: string | null
  adminPin?: string | null
}

/**
 * The state of a device that is paired with a hub, as a wall panel or as a player for a room. What
 * the hub sends to a panel is in `useThisPanelStore`, which is loaded with the panel's pages.
 */
export const useTouchPanelStore = defineStore('touchPanel', () => {
  const isPanelMode = ref(false)
  const panelId = ref<string | null>(null)
  const roomId = ref<string | null>(null)
  const adminPin = ref<string | null>(null)
  const deviceToken = ref<string | null>(null)
  const deviceMode = ref<DeviceMode | null>(null)
  const initialized = ref(false)
  /**
   * True if the hub has refused a request of this panel. Either the request was wrong, or the
   * pairing has ended.
   */
  const isPairingDoubtful = ref(false)
  /** True if the hub has ended the pairing, so that the device has to be paired again. */
  const isPairingEnded = ref(false)
  /** Changes from the panel's hub back to the hub that this browser used before. */
  let restoreOwnHub: (() => void) | undefined
  /**
   * The pairing request that was sent last. A PIN works only once. If the user leaves the page and
   * then enters the same PIN again, the response to the first request is used.
   */
  let pendingPairing: { key: string; answer: Promise<Pairing> } | undefined

  const isPaired = computed(() => Boolean(deviceToken.value))
  const isPlayMode = computed(() => isPaired.value && deviceMode.value === 'play')

  const pairWithPin = (pin: string, mode?: DeviceMode, at?: HubAddress) => pair({ pin }, mode, at)
  const pairWithQRToken = (qrToken: string, mode?: DeviceMode, at?: HubAddress) =>
    pair({ qrToken }, mode, at)

  /**
   * Pairs this device with the hub `at`, or with the present one. The app changes to another hub
   * only when that hub has accepted the device.
   */
  async function pair(
    proof: { pin: string } | { qrToken: string },
    mode: DeviceMode = 'touch',
    at?: HubAddress,
  ) {
    const hub = at && !isOwnHub(at) ? hubHost(at.ip, at.port) : undefined
    const pairing = await unlessAborted(requestPairing(proof, hub))
    pendingPairing = undefined
    if (!pairing?.deviceToken || !pairing.panelId) {
      throw new Error('Unexpected response from the hub')
    }
    // Sign out the user who has set up the device. Otherwise anybody who leaves the panel's pages
    // could use their account.
    deleteAllUnsaved('hub', 'cloud')
    const auth = useAuthStore()
    auth.logout()
    auth.logoutFromCloud()
    if (at && hub) switchHub(at)
    deviceToken.value = pairing.deviceToken
    initialized.value = true
    isPairingDoubtful.value = isPairingEnded.value = false
    await Promise.all([
      savePanelPreference('touch_device_token', pairing.deviceToken),
      savePanelPreference('touch_device_hub', chosenHub()),
      saveIdentity({ id: pairing.panelId, roomId: pairing.panel?.roomId ?? null }),
      setDeviceMode(mode),
    ])
    await enablePanelMode()
  }

  async function requestPairing(proof: object, hub: string | undefined) {
    if (!(await confirmSignOut('hub', 'cloud'))) throw new Error(STILL_SIGNED_IN)
    const body = JSON.stringify(proof)
    const key = `${hub ?? chosenHub()} ${body}`
    if (pendingPairing?.key !== key) {
      const options = { method: 'POST', body, credential: 'none', hub } as const
      pendingPairing = { key, answer: apiJson('/auth/pair-device', options) }
    }
    try {
      return await pendingPairing.answer
    } catch (refusal) {
      pendingPairing = undefined
      throw refusal
    }
  }

  /**
   * Remembers the hub that was chosen for pairing. Only the phone and desktop apps do this, because
   * they have no hub of their own. Browsers and panels keep their present hub until another one has
   * paired them.
   */
  async function chooseHub(hub: HubAddress) {
    const name = hubHost(hub.ip, hub.port)
    if (isPanelMode.value || !isInShell() || isOwnHub(hub)) return
    if (name !== chosenHub()) {
      if (!(await confirmSignOut('hub'))) throw new Error(STILL_SIGNED_IN)
      deleteAllUnsaved('hub')
      useAuthStore().logout()
    }
    setActiveHub(hub.ip, hub.port)
  }

  /**
   * Changes to the panel's hub. A browser returns to its own hub when it stops being a panel,
   * because its users sign in there.
   */
  function switchHub({ ip, port }: HubAddress) {
    restoreOwnHub?.()
    restoreOwnHub = undefined
    if (isInShell()) setActiveHub(ip, port)
    else restoreOwnHub = setTemporaryHub(hubHost(ip, port))
  }

  async function setDeviceMode(mode: DeviceMode) {
    deviceMode.value = mode
    await savePanelPreference('yavo_device_mode', mode)
  }

  async function enablePanelMode(options: { roomId?: string; pin?: string } = {}) {
    isPanelMode.value = true
    if (options.roomId) roomId.value = options.roomId
    if (options.pin) adminPin.value = options.pin
    await Promise.all([
      savePanelPreference('touch_panel_mode', 'true'),
      options.roomId && savePanelPreference('touch_panel_room_id', options.roomId),
      options.pin && savePanelPreference('touch_panel_admin_pin', options.pin),
    ])
    connectSocket()
  }

  const restoreState = singleFlight(async () => {
    if (initialized.value) return
    const [mode, id, room, pin, token, device, hub] = await Promise.all([
      loadPanelPreference('touch_panel_mode'),
      loadPanelPreference('touch_panel_id'),
      loadPanelPreference('touch_panel_room_id'),
      loadPanelPreference('touch_panel_admin_pin'),
      loadPanelPreference('touch_device_token'),
      loadPanelPreference('yavo_device_mode'),
      loadPanelPreference('touch_device_hub'),
    ])
    if (token) deviceToken.value = token
    if (device === 'touch' || device === 'play') deviceMode.value = device
    if (mode === 'true') {
      // Earlier versions didn't store the panel's hub. It is the hub that the app uses now, so
      // store that.
      if (hub === null) savePanelPreference('touch_device_hub', chosenHub()).catch(() => {})
      else if (hub !== chosenHub()) restoreOwnHub = setTemporaryHub(hub)
      isPanelMode.value = true
      panelId.value = id
      roomId.value = room
      adminPin.value = pin
      connectSocket()
    }
    initialized.value = true
  })

  /** Leaves the panel's screens; the device stays paired. */
  async function disablePanelMode() {
    isPanelMode.value = false
    const socket = useSocketStore()
    if (panelId.value) socket.emit('touch:disconnect', { panelId: panelId.value })
    // This connection is signed in as the panel. The next user needs a connection of their own.
    socket.disconnect()
    leaveHub()
    panelId.value = null
    await Promise.all([
      savePanelPreference('touch_panel_mode', null),
      savePanelPreference('touch_panel_id', null),
    ])
  }

  async function unpair() {
    useSocketStore().disconnect()
    deviceToken.value = null
    panelId.value = null
    deviceMode.value = null
    isPanelMode.value = false
    leaveHub()
    await Promise.all([
      savePanelPreference('touch_device_token', null),
      savePanelPreference('touch_device_hub', null),
      savePanelPreference('touch_panel_id', null),
      savePanelPreference('touch_panel_mode', null),
      savePanelPreference('yavo_device_mode', null),
    ])
  }

  function leaveHub() {
    restoreOwnHub?.()
    restoreOwnHub = undefined
    isPairingEnded.value = false
  }

  const connectSocket = () =>
    useSocketStore().connect(deviceToken.value ?? undefined, { isPanel: true })

  async function saveIdentity({ id, roomId: room, adminPin: pin }: PanelIdentity) {
    if (id !== undefined) panelId.value = id
    if (room !== undefined) roomId.value = room || null
    if (pin !== undefined) adminPin.value = pin || null
    await Promise.all([
      id !== undefined && savePanelPreference('touch_panel_id', id),
      room !== undefined && savePanelPreference('touch_panel_room_id', room || null),
      pin !== undefined && savePanelPreference('touch_panel_admin_pin', pin || null),
    ])
  }

  const verifyAdminPin = (entered: string) => !adminPin.value || adminPin.value === entered

  /**
   * Stores the PIN on this panel and at the hub, because the hub's PIN replaces the panel's at the
   * next start.
   */
  async function setLocalExitPin(pin: string) {
    if (panelId.value) {
      await apiSend('PUT', apiPath`/touch-panels/${panelId.value}`, { adminPin: pin })
    }
    await saveIdentity({ adminPin: pin })
  }

  return {
    isPanelMode,
    panelId,
    roomId,
    adminPin,
    deviceToken,
    deviceMode,
    initialized,
    isPairingDoubtful,
    isPairingEnded,
    isPaired,
    isPlayMode,
    chooseHub,
    pairWithPin,
    pairWithQRToken,
    setDeviceMode,
    enablePanelMode,
    disablePanelMode,
    restoreState,
    unpair,
    saveIdentity,
    verifyAdminPin,
    setLocalExitPin,
  }
})

transportHooks.panelCredential = () => {
  const panel = useTouchPanelStore()
  if (!panel.isPanelMode) return undefined
  if (!panel.deviceToken) {
    console.warn('[API] Panel mode but no device token available')
    return null
  }
  const handleRefusal = async () => {
    panel.isPairingDoubtful = true
    return null
  }
  return { token: panel.deviceToken, onRefused: handleRefusal }
}

const isInShell = () => isNativeApp() || isDesktopShell()

/**
 * True if this is the address of the hub that serves the page. The app already uses that hub, so it
 * needn't change to it.
 */
function isOwnHub({ ip, port }: HubAddress): boolean {
  const pageHub = hubServingPage()
  return pageHub?.ip === ip && pageHub.port === port
}
