/*
 * Wall panels as the hub keeps them. The same records travel in answers, in events and in the
 * editor's working copy; whatever else the hub puts into them stays there.
 */

export type PanelStatus = 'ONLINE' | 'SLEEPING' | 'OFFLINE'
export type PanelHardware = 'TABLET' | 'NSPANEL' | 'CUSTOM'
export type PanelPageType =
  'CUSTOM' | 'DEVICES' | 'SCENES' | 'CAMERAS' | 'SECURITY' | 'MEDIA' | 'INTERCOM' | 'PLAYER'
export type PanelWidgetType =
  'device-control' | 'device-button' | 'device-grid' | 'scene' | 'camera' | 'time' | 'weather'

export interface TouchPanel {
  id: string
  name: string
  status?: PanelStatus
  hardwareType?: PanelHardware
  ipAddress?: string | null
  lastSeen?: string | null
  roomId?: string | null
  room?: { roomName?: string } | null
  config?: PanelConfig | null
  pages?: PanelPage[]
  voiceEnabled?: boolean
  /** 0 to 100. */
  volume?: number
  mediaPlayerEnabled?: boolean
  /** Null accepts any entry. */
  adminPin?: string | null
  /** The device whose values carry the panel's sensor readings. */
  deviceId?: string | null
  appVersion?: string | null
  firmwareVersion?: string | null
}

export interface PanelConfig {
  /** Percent. */
  brightnessActive?: number
  /** Percent; in the dark and behind the screensaver. */
  brightnessIdle?: number
  autoBrightness?: boolean
  /** Seconds; 0 never starts it. */
  screensaverTimeout?: number
  screensaverSource?: 'clock' | 'photos'
  /** Seconds a photo. */
  screensaverSlideInterval?: number
  themeMode?: 'light' | 'dark'
  themeColor?: string
  /** Degrees, for the colour `custom`. */
  themeCustomHue?: number
  [key: string]: unknown
}

/** What holds where a panel's config says nothing. */
export const panelConfigDefaults = {
  brightnessActive: 80,
  brightnessIdle: 10,
  autoBrightness: true,
  screensaverTimeout: 60,
  screensaverSource: 'clock',
  screensaverSlideInterval: 15,
  themeMode: 'dark',
  themeColor: 'default',
  themeCustomHue: 200,
} as const satisfies PanelConfig

export interface PanelPage {
  id: string
  panelId: string
  name: string
  pageType?: PanelPageType
  icon?: string
  sortOrder: number
  config?: Record<string, unknown> | null
  gridConfig?: { columns: number; rows: number; gap: number }
  /** Only pages that say true are shown on the panel. */
  enabled?: boolean
  widgets?: PanelWidget[]
  createdAt?: string
  updatedAt?: string
}

export interface PanelWidget {
  id: string
  pageId: string
  widgetType: PanelWidgetType
  widgetConfig?: Record<string, unknown>
  /** Grid cells count from 1. */
  col: number
  row: number
  colSpan?: number
  rowSpan?: number
  sortOrder: number
  createdAt?: string
  updatedAt?: string
}
