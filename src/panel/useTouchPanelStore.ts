/*
 * Keeps a device's identity as a panel in refs, with a stored copy that survives a restart.
 * Pairing trades a PIN or QR token for a device token and panel id, then enters panel mode;
 * restoreState reads the stored values back instead. Both paths end in goOnline, which registers
 * at once or opens a connection whose connect handler registers. Reports to the hub need the panel
 * id. The list of the home's panels is separate: it belongs to the current session and is emptied
 * when that ends.
 */
import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { singleFlight } from '@/core/async'
import { onHubConnect } from '@/core/hubEvents'
import { hubList } from '@/core/hubList'
import { onSessionEnd, sameSession } from '@/core/session'
import { apiJson } from '@/core/transport'
import { useSocketStore } from '@/core/useSocketStore'
import { loadPanelPreference, savePanelPreference } from './preferences'
import type { PanelConfig, PanelPage, PanelPageType, PanelStatus, TouchPanel } from './types'

export type DeviceMode = 'touch' | 'play'

interface Pairing {
  deviceToken: string
  panelId: string
  panel?: Pick<TouchPanel, 'roomId'> | null
}

/** Who this device is when it hangs on a wall, or plays for a room, instead of serving a person. */
export const useTouchPanelStore = defineStore('touchPanel', () => {
  const isPanelMode = ref(false)
  const panelId = ref<string | null>(null)
  const roomId = ref<string | null>(null)
  const adminPin = ref<string | null>(null)
  const deviceToken = ref<string | null>(null)
  const deviceMode = ref<DeviceMode | null>(null)
  const initialized = ref(false)

  const panelStatus = ref<PanelStatus>('OFFLINE')
  const pages = shallowRef<PanelPage[]>([])
  const panelConfig = shallowRef<PanelConfig>({})
  const registrationError = ref<string | null>(null)

  /** All panels of the home, for whoever looks after them. */
  const panels = shallowRef<TouchPanel[]>([])
  const loading = ref(false)

  // `filter` makes a new array, so `sort` doesn't reorder `pages` itself.
  const activePages = computed(() =>
    pages.value.filter(({ enabled }) => enabled).sort((a, b) => a.sortOrder - b.sortOrder),
  )
  const isPaired = computed(() => Boolean(deviceToken.value))
  const isRegistered = computed(() => panelId.value !== null && panelStatus.value !== 'OFFLINE')
  // A stored mode alone isn't enough: without a device token this is false.
  const isPlayMode = computed(() => isPaired.value && deviceMode.value === 'play')

  const pairWithPin = (pin: string) => pair({ pin })
  const pairWithQRToken = (qrToken: string) => pair({ qrToken })

  // Nothing is assigned until the answer has both a token and a panel id, so a refused pairing
  // leaves the earlier identity intact. The old connection must be closed before enablePanelMode,
  // or goOnline would register over it instead of connecting with the new token.
  async function pair(proof: { pin: string } | { qrToken: string }) {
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
    await Promise.all([
      savePanelPreference('touch_device_token', paired.deviceToken),
      savePanelPreference('touch_panel_id', paired.panelId),
    ])
    // It may still be open in a person's name.
    useSocketStore().disconnect()
    await enablePanelMode({ roomId: paired.panel?.roomId ?? undefined })
  }

  async function setDeviceMode(mode: DeviceMode) {
    deviceMode.value = mode
    await savePanelPreference('yavo_device_mode', mode)
  }

  // A missing or empty room or PIN leaves the present one unchanged, in memory and in storage. The
  // mode is set before goOnline, because the connect handler registers only in panel mode. If
  // saving fails, the device doesn't go online here.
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

  // `initialized` is set at the very end, so it can't hold back a second call made while the
  // values are loading; singleFlight covers that case. If loading fails, the flag stays false and
  // a later call tries again.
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
    // The token is restored even outside panel mode, because disablePanelMode keeps the pairing.
    // It must be set before goOnline, which passes it to the socket.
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
    // Cleared first, so that a reconnect during the saving below doesn't register the panel again.
    isPanelMode.value = false
    panelStatus.value = 'OFFLINE'
    // The message needs the id, so it is sent before panelId is cleared.
    if (panelId.value) useSocketStore().emit('touch:disconnect', { panelId: panelId.value })
    // Saving null removes the entry, so the next restoreState doesn't return to panel mode.
    await Promise.all([
      savePanelPreference('touch_panel_mode', null),
      savePanelPreference('touch_panel_id', null),
    ])
    panelId.value = null
  }

  async function unpair() {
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

  // An open connection won't trigger the connect handler, so registration happens here. Otherwise
  // the handler does it once the socket is connected.
  function goOnline() {
    const socket = useSocketStore()
    if (socket.connected) registerWithServer()
    else socket.connect(deviceToken.value ?? undefined)
  }

  onHubConnect(() => {
    // The handler exists wherever this store is used, also on devices that aren't in panel mode.
    if (isPanelMode.value) registerWithServer()
  })

  function registerWithServer() {
    const sent = useSocketStore().emit('touch:register', {
      hardwareType: 'TABLET',
      roomId: roomId.value,
      connected: true,
      ...(panelId.value && { panelId: panelId.value }),
    })
    // This tells whether the message could be sent, not whether the hub accepted it.
    registrationError.value = sent ? null : 'Not connected to server'
  }

  // With no PIN set, any entry passes, even an empty one.
  const verifyAdminPin = (entered: string) => !adminPin.value || adminPin.value === entered

  async function setLocalExitPin(pin: string) {
    adminPin.value = pin
    await savePanelPreference('touch_panel_admin_pin', pin)
  }

  const getPageConfig = (type: PanelPageType): Record<string, unknown> =>
    pages.value.find(({ pageType }) => pageType === type)?.config ?? {}

  async function loadPanels() {
    // Remembers the session before the request. If it has changed by the time the answer arrives,
    // the list is dropped, so one person's panels don't appear for the next.
    const isSame = sameSession()
    loading.value = true
    try {
      const answer = hubList<TouchPanel>(await apiJson('/touch-panels'), 'id', { name: '' })
      if (isSame()) panels.value = answer
    } finally {
      loading.value = false
    }
  }
  onSessionEnd(() => {
    panels.value = []
  })

  // True means that there is a panel id and a socket object, not that the hub received the event.
  function report(event: string, payload: object = {}): boolean {
    if (!panelId.value || !useSocketStore().socket) return false
    useSocketStore().emit(event, { panelId: panelId.value, ...payload })
    return true
  }

  const sendHeartbeat = () => void report('touch:heartbeat')
  const updateSensorData = (readings: object) => void report('touch:sensor', readings)

  function reportSleeping(sleeping: boolean) {
    // Without a panel id or socket, the status stays as it was.
    if (report('touch:sleeping', { sleeping })) {
      panelStatus.value = sleeping ? 'SLEEPING' : 'ONLINE'
    }
  }

  return {
    isPanelMode,
    panelId,
    roomId,
    adminPin,
    deviceToken,
    deviceMode,
    initialized,
    panelStatus,
    pages,
    panelConfig,
    registrationError,
    panels,
    loading,
    activePages,
    isPaired,
    isRegistered,
    isPlayMode,
    pairWithPin,
    pairWithQRToken,
    setDeviceMode,
    enablePanelMode,
    disablePanelMode,
    restoreState,
    unpair,
    registerWithServer,
    verifyAdminPin,
    setLocalExitPin,
    getPageConfig,
    loadPanels,
    sendHeartbeat,
    updateSensorData,
    reportSleeping,
  }
})
