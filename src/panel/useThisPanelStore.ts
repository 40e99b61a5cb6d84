import { defineStore } from 'pinia'
import { computed, ref, shallowRef, watch } from 'vue'
import { onHubConnect, onHubEvent } from '@/core/hubEvents'
import { isRecord, fillDefaults } from '@/core/parseRecords'
import { tabStorage, readStored, writeStored } from '@/core/storage'
import { useSocketStore } from '@/core/useSocketStore'
import { useTouchPanelStore } from '@/core/useTouchPanelStore'
import { setAudioVolume } from '@/media/audio/audioQueue'
import { onPanelCommand } from './commands'
import { parsePages } from './parsePages'
import {
  panelConfigDefaults,
  type PanelConfig,
  type PanelPage,
  type PanelPageType,
  type PanelStatus,
  type TouchPanel,
} from './types'

const DEFAULT_VOLUME = 70
/** The settings that users can change on the panel itself, besides the volume. */
const LOCAL_SETTINGS = ['brightnessActive', 'screensaverTimeout'] as const
const MUTED_KEY = 'yavo_panel_muted'

/**
 * This panel's settings and pages. The store registers the device with the hub when it is first
 * used, and again on every new connection.
 */
export const useThisPanelStore = defineStore('thisPanel', () => {
  const identity = useTouchPanelStore()
  const socket = useSocketStore()

  const panelStatus = ref<PanelStatus>('OFFLINE')
  const registrationError = ref<string | null>(null)
  const pages = shallowRef<PanelPage[]>([])
  const panelConfig = shallowRef<PanelConfig>({})
  const voiceEnabled = ref(false)
  const mediaPlayerEnabled = ref(false)
  /** 0 to 100. */
  const volume = ref(DEFAULT_VOLUME)
  // The hub sends the command to mute only once, so remember it. Otherwise a reload at night would
  // turn the sound on again.
  const muted = ref(readStored(MUTED_KEY, tabStorage) !== null)

  /** The panel's config, with default values for fields that are missing or invalid. */
  const settings = computed(
    () =>
      fillDefaults<PanelConfig>(panelConfig.value, panelConfigDefaults) as Required<PanelConfig>,
  )
  const activePages = computed(() =>
    pages.value
      .filter(({ enabled }) => enabled === true)
      .sort((one, other) => one.sortOrder - other.sortOrder),
  )
  const isRegistered = computed(() => identity.panelId !== null && panelStatus.value !== 'OFFLINE')

  function registerWithServer() {
    if (!identity.isPanelMode) return
    const isSent = socket.emit('touch:register', {
      hardwareType: 'TABLET',
      roomId: identity.roomId,
      connected: true,
      ...(identity.panelId && { panelId: identity.panelId }),
    })
    registrationError.value = isSent ? null : 'Not connected to server'
  }

  function setMuted(isMuted: boolean) {
    muted.value = isMuted
    writeStored(MUTED_KEY, isMuted ? 'true' : null, tabStorage)
  }
  const applyVolume = () => setAudioVolume(muted.value ? 0 : volume.value / 100)

  function setVolume(level: number) {
    volume.value = Math.min(100, Math.max(0, level))
    applyVolume()
  }

  /** The value that the hub has last sent for each setting. */
  const lastHubValues = new Map<string, unknown>()

  /**
   * Returns the hub's value of a setting, or the one that was set on the panel. The hub sends all
   * settings again after each reconnect. If it sends the same value as last time, the panel keeps
   * its own value. Otherwise somebody has changed the setting at the hub, and the new value is
   * used.
   */
  function preferLocal<T>(name: string, hubValue: T, localValue: T): T {
    const isSame = lastHubValues.has(name) && lastHubValues.get(name) === hubValue
    lastHubValues.set(name, hubValue)
    return isSame ? localValue : hubValue
  }
  function keepLocalSettings(hubConfig: PanelConfig): PanelConfig {
    const config = { ...hubConfig }
    for (const name of LOCAL_SETTINGS) {
      if (name in hubConfig)
        config[name] = preferLocal(name, hubConfig[name], panelConfig.value[name])
    }
    return config
  }

  onHubEvent<{ panel?: TouchPanel } | null>('touch:registered', (answer) => {
    const panel = answer?.panel
    if (!isRecord(panel) || !identity.isPanelMode) return
    panelStatus.value = 'ONLINE'
    registrationError.value = null
    panelConfig.value = keepLocalSettings({
      brightnessActive: undefined,
      screensaverTimeout: undefined,
      ...panel.config,
    })
    voiceEnabled.value = panel.voiceEnabled ?? false
    mediaPlayerEnabled.value = panel.mediaPlayerEnabled ?? false
    setVolume(preferLocal('volume', panel.volume ?? DEFAULT_VOLUME, volume.value))
    void identity.saveIdentity({
      id: panel.id,
      roomId: panel.roomId,
      adminPin: panel.adminPin ?? null,
    })
    if (panel.pages) pages.value = parsePages(panel.pages)
  })

  onHubEvent<(Partial<TouchPanel> & Pick<PanelConfig, 'screensaverTimeout'>) | null>(
    'touch:config:updated',
    (changes) => {
      if (!isRecord(changes) || !identity.isPanelMode) return
      const { screensaverTimeout, config, roomId, adminPin } = changes
      if (changes.pages) pages.value = parsePages(changes.pages)
      panelConfig.value = {
        ...panelConfig.value,
        ...keepLocalSettings({
          ...config,
          ...(screensaverTimeout !== undefined && { screensaverTimeout }),
        }),
      }
      voiceEnabled.value = changes.voiceEnabled ?? voiceEnabled.value
      mediaPlayerEnabled.value = changes.mediaPlayerEnabled ?? mediaPlayerEnabled.value
      if (typeof changes.volume === 'number')
        setVolume(preferLocal('volume', changes.volume, volume.value))
      void identity.saveIdentity({ roomId, adminPin })
    },
  )

  onHubEvent<{ panelId: string; status: PanelStatus }>('touch:panel:status', (change) => {
    if (change.panelId === identity.panelId) panelStatus.value = change.status
  })

  onPanelCommand('media:set_volume', ({ level }) => {
    if (level === undefined || !Number.isFinite(Number(level))) return
    setVolume(Number(level))
    // Make the new volume audible even if the panel is muted, because the user who sets it wants to
    // hear something.
    setAudioVolume(volume.value / 100)
  })
  onPanelCommand('media:set_mute', (payload) => {
    setMuted(Boolean(payload.muted))
    applyVolume()
  })

  // When the device is paired again, forget the previous panel. Otherwise the device would start
  // with that panel's pages.
  watch(
    () => identity.isPanelMode && identity.deviceToken,
    () => {
      panelStatus.value = 'OFFLINE'
      pages.value = []
      lastHubValues.clear()
      // Restore the normal volume, too, in case the device is no longer used as a panel.
      setMuted(false)
      setAudioVolume(1)
    },
  )

  onHubConnect(registerWithServer)
  registerWithServer()

  function report(event: string, payload: object = {}): boolean {
    return identity.panelId ? socket.emit(event, { panelId: identity.panelId, ...payload }) : false
  }

  const sendHeartbeat = () => void report('touch:heartbeat')
  const updateSensorData = (readings: object) => void report('touch:sensor', readings)

  function reportSleeping(sleeping: boolean) {
    if (report('touch:sleeping', { sleeping })) {
      panelStatus.value = sleeping ? 'SLEEPING' : 'ONLINE'
    }
  }

  const getPageConfig = (type: PanelPageType): Record<string, unknown> =>
    pages.value.find(({ pageType }) => pageType === type)?.config ?? {}

  return {
    panelStatus,
    registrationError,
    pages,
    panelConfig,
    settings,
    voiceEnabled,
    mediaPlayerEnabled,
    volume,
    muted,
    activePages,
    isRegistered,
    registerWithServer,
    setVolume,
    sendHeartbeat,
    updateSensorData,
    reportSleeping,
    getPageConfig,
  }
})
