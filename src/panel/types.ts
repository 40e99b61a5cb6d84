/*
 * The hub's records of wall panels. They have the same fields in responses, in events and in the
 * editor. The hub can store further fields, which aren't declared here. They are kept when a record
 * is saved.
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
  /** The PIN to leave the panel mode. If it is null, any PIN is accepted. */
  adminPin?: string | null
  /**
   * The id of the device that represents the panel in the home. The panel's sensor readings are
   * values of this device.
   */
  deviceId?: string | null
  appVersion?: string | null
  firmwareVersion?: string | null
}

export interface PanelConfig {
  /** Percent. */
  brightnessActive?: number
  /** Percent, in a dark room and while the panel is asleep. */
  brightnessIdle?: number
  autoBrightness?: boolean
  /** Seconds. 0 turns the screensaver off. */
  screensaverTimeout?: number
  screensaverSource?: 'clock' | 'photos'
  /** Seconds per photo. */
  screensaverSlideInterval?: number
  themeMode?: 'light' | 'dark'
  themeColor?: string
  /** The hue in degrees. It is only used if `themeColor` is `custom`. */
  themeCustomHue?: number
  [key: string]: unknown
}

/** The default values for fields that are missing in a panel's config. */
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
  /** The page is only shown on the panel if this is true. */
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
  /** The first column and the first row have the number 1. */
  col: number
  row: number
  colSpan?: number
  rowSpan?: number
  sortOrder: number
  createdAt?: string
  updatedAt?: string
}
