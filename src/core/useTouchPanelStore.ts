import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { apiPath } from './apiPath'
import { singleFlight } from './async'
import { loadPanelPreference, savePanelPreference } from './panelPreferences'
import { apiJson, apiSend } from './transport'
import { useAuthStore } from './useAuthStore'
import { useSocketStore } from './useSocketStore'

export type DeviceMode = 'touch' | 'play'

interface Pairing {
  deviceToken: string
  panelId: string
  panel?: { roomId?: string | null } | null
}

/** What the hub keeps of this device; null takes an entry away. */
interface PanelIdentity {
  id?: string
  roomId?: string | null
  adminPin?: string | null
}

/**
 * Who this device is when it hangs on a wall, or plays for a room, instead of serving a person. What
 * the hub has to say to it then is `useThisPanelStore`'s, which comes with the panel's screens.
 */
export const useTouchPanelStore = defineStore('touchPanel', () => {
  const isPanelMode = ref(false)
  const panelId = ref<string | null>(null)
  const roomId = ref<string | null>(null)
  const adminPin = ref<string | null>(null)
  const deviceToken = ref<string | null>(null)
  const deviceMode = ref<DeviceMode | null>(null)
  const initialized = ref(false)

  const isPaired = computed(() => Boolean(deviceToken.value))
  const isPlayMode = computed(() => isPaired.value && deviceMode.value === 'play')

  const pairWithPin = (pin: string, mode?: DeviceMode) => pair({ pin }, mode)
  const pairWithQRToken = (qrToken: string, mode?: DeviceMode) => pair({ qrToken }, mode)

  async function pair(proof: { pin: string } | { qrToken: string }, mode: DeviceMode = 'touch') {
    const paired = await apiJson<Pairing>('/auth/pair-device', {
      method: 'POST',
      body: JSON.stringify(proof),
      credential: 'none',
    })
    if (!paired?.deviceToken || !paired.panelId) {
      throw new Error('The hub did not answer with a pairing')
    }
    deviceToken.value = paired.deviceToken
    panelId.value = paired.panelId
    initialized.value = true
    await Promise.all([
      savePanelPreference('touch_device_token', paired.deviceToken),
      savePanelPreference('touch_panel_id', paired.panelId),
      setDeviceMode(mode),
    ])
    // Whoever set the device up is not to be found signed in by the next one who leaves its screens.
    const auth = useAuthStore()
    auth.logout()
    auth.logoutFromCloud()
    await enablePanelMode({ roomId: paired.panel?.roomId ?? undefined })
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
    goOnline()
  }

  const restoreState = singleFlight(async () => {
    if (initialized.value) return
    const [mode, id, room, pin, token, device] = await Promise.all([
      loadPanelPreference('touch_panel_mode'),
      loadPanelPreference('touch_panel_id'),
      loadPanelPreference('touch_panel_room_id'),
      loadPanelPreference('touch_panel_admin_pin'),
      loadPanelPreference('touch_device_token'),
      loadPanelPreference('yavo_device_mode'),
    ])
    if (token) deviceToken.value = token
    if (device === 'touch' || device === 'play') deviceMode.value = device
    if (mode === 'true') {
      isPanelMode.value = true
      panelId.value = id
      roomId.value = room
      adminPin.value = pin
      goOnline()
    }
    initialized.value = true
  })

  /** Leaves the panel's screens; the device stays paired. */
  async function disablePanelMode() {
    isPanelMode.value = false
    const socket = useSocketStore()
    if (panelId.value) socket.emit('touch:disconnect', { panelId: panelId.value })
    // Whoever signs in next has to be known to the hub by his own name.
    socket.disconnect()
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
    await Promise.all([
      savePanelPreference('touch_device_token', null),
      savePanelPreference('touch_panel_id', null),
      savePanelPreference('touch_panel_mode', null),
      savePanelPreference('yavo_device_mode', null),
    ])
  }

  const goOnline = () => useSocketStore().connect(deviceToken.value ?? undefined)

  async function remember({ id, roomId: room, adminPin: pin }: PanelIdentity) {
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

  /** The hub keeps it, too: what it says of the panel at the next start is what counts. */
  async function setLocalExitPin(pin: string) {
    if (panelId.value) {
      await apiSend('PUT', apiPath`/touch-panels/${panelId.value}`, { adminPin: pin })
    }
    await remember({ adminPin: pin })
  }

  return {
    isPanelMode,
    panelId,
    roomId,
    adminPin,
    deviceToken,
    deviceMode,
    initialized,
    isPaired,
    isPlayMode,
    pairWithPin,
    pairWithQRToken,
    setDeviceMode,
    enablePanelMode,
    disablePanelMode,
    restoreState,
    unpair,
    remember,
    verifyAdminPin,
    setLocalExitPin,
  }
})
