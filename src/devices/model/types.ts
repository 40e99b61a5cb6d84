/*
 * The hub's records in the form that `normalizers.ts` returns. The demonstration hub uses these
 * types too.
 */

export type LoggingType = 'None' | 'Analog' | 'Digital' | 'Counter' | 'Setpoint'

export interface EnumOption {
  value: string | number | boolean
  label: string
}

/**
 * `normalizeDeviceValue` makes this object shallowly reactive. Assigning one of its fields updates
 * the components that read it, but a change inside `metadata` goes unnoticed, so replace the whole
 * object there.
 */
export interface DeviceValue {
  id: string
  deviceId: string
  /** Unique within the device. Requests and events identify the value by this key. */
  valueKey: string
  /**
   * The first of the hub's names for it that isn't null or undefined, so 0, false and an empty
   * string are kept as real values.
   */
  currentValue: unknown
  name?: string
  valueType?: string
  unit?: string | null
  decimalPlaces?: number | null
  /** False marks a value that can only be read. */
  modeSettable?: boolean
  loggingType?: LoggingType
  metadata?: {
    min_value?: number
    max_value?: number
    step?: number
    [key: string]: unknown
  } | null
  references?: unknown[] | null
  source?: string
  lastUpdated?: string
  property_key?: string
  min_value?: number
  max_value?: number
  step?: number
  enum_options?: EnumOption[]
  /**
   * An invalid date if the hub sent none: `getTime()` gives NaN and `toISOString()` throws.
   */
  createdAt: Date
  updatedAt: Date
  [key: string]: unknown
}

/**
 * Has no index signature, unlike the other records, because `normalizeDevice` copies only the
 * fields it names. A new field needs a line there as well.
 */
export interface Device {
  id: string
  deviceName: string
  roomId?: string | null
  integrationId?: string | null
  endpointId?: string | null
  endpoint?: unknown
  /** The id of the device's class, such as `light`. */
  deviceType?: string
  /** Decides which widget shows the device, such as `light` or `light_dimmer`. */
  deviceControl?: string
  icon?: string | null
  enabled: boolean
  config?: Record<string, unknown> | null
  metadata?: Record<string, unknown> | null
  settings?: Record<string, unknown> | null
  logicScript?: string | null
  sortOrder: number
  shortName: string | null
  speechFullName: string | null
  speechShortName: string | null
  thumbnailUrl: string | null
  statusThumbnailUrls?: string[] | null
  /**
   * Undefined if the hub sent no list, which differs from an empty list. `normalizeDevice`
   * supplies this as a getter, so copying a device with a spread normalizes its values at that
   * moment.
   */
  deviceValues?: DeviceValue[]
  createdAt: Date
  updatedAt: Date
}

export interface Room {
  id: string
  roomName: string
  areaId?: string | null
  sortOrder: number
  icon?: string | null
  floorNumber?: number | null
  deviceCount?: number
  thumbnailUrl?: string | null
  coverImageUrl?: string | null
  createdAt: Date
  updatedAt: Date
  [key: string]: unknown
}

export interface Area {
  id: string
  areaName: string
  sortOrder: number
  icon?: string | null
  parentAreaId?: string | null
  createdAt: Date
  updatedAt: Date
  [key: string]: unknown
}

export interface Scene {
  id: string
  sceneName: string
  roomId?: string | null
  icon?: string | null
  enabled?: boolean
  thumbnailUrl?: string | null
  actionCount?: number
  createdAt: Date
  updatedAt: Date
  [key: string]: unknown
}

export interface Integration {
  id: string
  integrationName: string
  integrationType: string
  connected: boolean
  enabled?: boolean
  config?: Record<string, unknown> | null
  /**
   * Stays undefined if the hub sent no time, whereas `createdAt` becomes an invalid date.
   */
  lastConnectedAt?: Date
  createdAt: Date
  updatedAt: Date
  [key: string]: unknown
}

export interface DashboardWidgetRecord {
  id: string
  dashboardId?: string
  widgetType: string
  widgetConfig?: Record<string, unknown>
  positionX: number
  positionY: number
  /**
   * Defaults to 1, as does `rowSpan`, while positions default to 0.
   */
  colSpan: number
  rowSpan: number
  sortOrder: number
  createdAt: Date
  updatedAt: Date
  [key: string]: unknown
}

export interface DashboardRecord {
  id: string
  name?: string
  icon?: string | null
  isDefault: boolean
  isTemplate: boolean
  templateId?: string | null
  layoutType?: string
  layoutConfig?: Record<string, unknown>
  sortOrder: number
  /**
   * Undefined if the hub sent no list. Widgets without an `id` are left out.
   */
  widgets?: DashboardWidgetRecord[]
  cameraBackgroundId?: string | null
  backgroundStreamType?: string | null
  createdAt: Date
  updatedAt: Date
  [key: string]: unknown
}

/** The payload of `device_value_changed` and `value_changed`. */
export interface DeviceValueChange {
  deviceId: string
  /**
   * Compared in its exact case: a report for `On_Off` leaves `on_off` unchanged.
   */
  valueKey: string
  value: unknown
}
