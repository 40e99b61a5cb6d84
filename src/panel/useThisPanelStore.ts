import { defineStore } from 'pinia'
import { computed, ref, shallowRef, watch } from 'vue'
import { onHubConnect, onHubEvent } from '@/core/hubEvents'
import { isRecord, withDefaults } from '@/core/hubList'
import { ofThisTab, readStored, writeStored } from '@/core/storage'
import { useSocketStore } from '@/core/useSocketStore'
import { useTouchPanelStore } from '@/core/useTouchPanelStore'
import { setAudioVolume } from '@/media/audio/audioQueue'
import { onPanelCommand } from './commands'
import { readPages } from './readPages'
import {
  panelConfigDefaults,
  type PanelConfig,
  type PanelPage,
  type PanelPageType,
  type PanelStatus,
  type TouchPanel,
} from './types'

const VOLUME = 70
/** What people change in front of the panel, beside its volume. */
const SET_HERE = ['brightnessActive', 'screensaverTimeout'] as const
const MUTED_KEY = 'yavo_panel_muted'

/**
 * This panel as the hub keeps it: its settings and pages. The device registers as soon as this store
 * listens, and again on every new connection.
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
  const volume = ref(VOLUME)
  // The hub asks for it once: a page that is loaded anew at night must not begin to sound.
  const muted = ref(readStored(MUTED_KEY, ofThisTab) !== null)

  /** The config as it holds: with the defaults where it says nothing, or nothing of use. */
  const settings = computed(
    () =>
      withDefaults<PanelConfig>(panelConfig.value, panelConfigDefaults) as Required<PanelConfig>,
  )
  const activePages = computed(() =>
    pages.value
      .filter(({ enabled }) => enabled === true)
      .sort((one, other) => one.sortOrder - other.sortOrder),
  )
  const isRegistered = computed(() => identity.panelId !== null && panelStatus.value !== 'OFFLINE')

  function registerWithServer() {
    if (!identity.isPanelMode) return
    const sent = socket.emit('touch:register', {
      hardwareType: 'TABLET',
      roomId: identity.roomId,
      connected: true,
      ...(identity.panelId && { panelId: identity.panelId }),
    })
    registrationError.value = sent ? null : 'Not connected to server'
  }

  function mute(isMuted: boolean) {
    muted.value = isMuted
    writeStored(MUTED_KEY, isMuted ? 'true' : null, ofThisTab)
  }
  const applyVolume = () => setAudioVolume(muted.value ? 0 : volume.value / 100)

  function setVolume(level: number) {
    volume.value = Math.min(100, Math.max(0, level))
    applyVolume()
  }

  /** The values that the hub sent last, by their names. */
  const lastSent = new Map<string, unknown>()

  /**
   * Returns the value to use from now on. The hub sends its settings again after each reconnect, so what
   * was set at the panel stays unless the hub's own value has changed.
   */
  function newest<T>(name: string, sent: T, own: T): T {
    const isSame = lastSent.has(name) && lastSent.get(name) === sent
    lastSent.set(name, sent)
    return isSame ? own : sent
  }
  function withOwnSettings(sent: PanelConfig): PanelConfig {
    const config = { ...sent }
    for (const name of SET_HERE) {
      if (name in sent) config[name] = newest(name, sent[name], panelConfig.value[name])
    }
    return config
  }

  onHubEvent<{ panel?: TouchPanel } | null>('touch:registered', (answer) => {
    const panel = answer?.panel
    if (!isRecord(panel) || !identity.isPanelMode) return
    panelStatus.value = 'ONLINE'
    registrationError.value = null
    panelConfig.value = withOwnSettings({
      brightnessActive: undefined,
      screensaverTimeout: undefined,
      ...panel.config,
    })
    voiceEnabled.value = panel.voiceEnabled ?? false
    mediaPlayerEnabled.value = panel.mediaPlayerEnabled ?? false
    setVolume(newest('volume', panel.volume ?? VOLUME, volume.value))
    void identity.remember({ id: panel.id, adminPin: panel.adminPin ?? null })
    if (panel.pages) pages.value = readPages(panel.pages)
  })

  onHubEvent<(Partial<TouchPanel> & Pick<PanelConfig, 'screensaverTimeout'>) | null>(
    'touch:config:updated',
    (changes) => {
      if (!isRecord(changes) || !identity.isPanelMode) return
      const { screensaverTimeout, config, roomId, adminPin } = changes
      if (changes.pages) pages.value = readPages(changes.pages)
      panelConfig.value = {
        ...panelConfig.value,
        ...withOwnSettings({
          ...config,
          ...(screensaverTimeout !== undefined && { screensaverTimeout }),
        }),
      }
      voiceEnabled.value = changes.voiceEnabled ?? voiceEnabled.value
      mediaPlayerEnabled.value = changes.mediaPlayerEnabled ?? mediaPlayerEnabled.value
      if (typeof changes.volume === 'number')
        setVolume(newest('volume', changes.volume, volume.value))
      void identity.remember({ roomId, adminPin })
    },
  )

  onHubEvent<{ panelId: string; status: PanelStatus }>('touch:panel:status', (change) => {
    if (change.panelId === identity.panelId) panelStatus.value = change.status
  })

  onPanelCommand('media:set_volume', ({ level }) => {
    if (level === undefined || !Number.isFinite(Number(level))) return
    setVolume(Number(level))
    // Whoever turns it up wants to hear it, also where it is muted.
    setAudioVolume(volume.value / 100)
  })
  onPanelCommand('media:set_mute', (payload) => {
    mute(Boolean(payload.muted))
    applyVolume()
  })

  // Whoever is paired next must not begin with another panel's pages.
  watch(
    () => identity.isPanelMode && identity.deviceToken,
    () => {
      panelStatus.value = 'OFFLINE'
      pages.value = []
      lastSent.clear()
      // Nor does a person's device keep to the volume that this one had on its wall.
      mute(false)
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
