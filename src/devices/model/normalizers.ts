import { shallowReactive } from 'vue'
import { isRecord, recordsIn } from '@/core/hubList'
import type {
  Area,
  DashboardRecord,
  DashboardWidgetRecord,
  Device,
  DeviceValue,
  EnumOption,
  Integration,
  Room,
  Scene,
} from './types'

/*
 * The hub's calls and events name the same field in different ways. Whatever enters the client
 * passes here once and has one set of names from then on. A whole home does so before its first
 * screen, so each field is written out. Of two names, `||` also goes on past an empty text, a zero and
 * `false`; `??` only past what is missing.
 */

/** `never` fits every field: nobody checks what a hub sent, but only what is known to go wrong. */
type Sent = Record<string, never>

/** What people read and programs compare: a number is taken for its digits. */
function words(value: unknown): string {
  return (
    typeof value === 'number' ? String(value) : typeof value === 'string' ? value : undefined
  )!
}

/** By their names records are sorted and searched: one that has none must not end that. */
const nameIn = (value: unknown) => words(value) ?? ''

/** A missing time gives a date that is not valid. */
export function toDate(value: unknown): Date {
  return value instanceof Date ? value : new Date((value as string | number | null) ?? Number.NaN)
}

/** What has no `id` could not be told from others, nor be opened: it is left out. */
export const normalizeList = <T extends { id: string }>(
  answer: unknown,
  normalize: (record: object) => T,
): T[] =>
  recordsIn(answer)
    .map(normalize)
    .filter(({ id }) => id)

/** Values are known by their keys, too. */
export const normalizeValues = (answer: unknown): DeviceValue[] =>
  recordsIn(answer).map(normalizeDeviceValue)

export function normalizeDevice(sent: object): Device {
  const record = sent as Sent
  let sentValues: unknown = record.values || record.deviceValues
  let values: DeviceValue[] | undefined
  return {
    id: (record.id || record.deviceId || record.device_id)!,
    deviceName: nameIn(record.deviceName || record.device_name || record.name),
    roomId: record.roomId || record.room_id,
    integrationId: record.integrationId || record.integration_id,
    endpointId: record.endpointId || record.endpoint_id,
    endpoint: record.endpoint,
    deviceType: words(record.deviceType || record.device_type),
    deviceControl: words(record.deviceControl || record.device_control),
    icon: record.icon,
    enabled: record.enabled ?? true,
    config: record.config,
    metadata: record.metadata,
    settings: record.settings,
    logicScript: record.logicScript || record.logic_script,
    sortOrder: record.sortOrder ?? record.sort_order ?? 0,
    shortName: record.shortName ?? record.short_name ?? null,
    speechFullName: record.speechFullName ?? record.speech_full_name ?? null,
    speechShortName: record.speechShortName ?? record.speech_short_name ?? null,
    thumbnailUrl: record.thumbnailUrl ?? record.thumbnail_url ?? null,
    statusThumbnailUrls: record.statusThumbnailUrls ?? record.status_thumbnail_urls,
    /** A home has thousands, and a screen shows a few: they are read when first asked for. */
    get deviceValues() {
      if (Array.isArray(sentValues)) values = normalizeValues(sentValues)
      sentValues = undefined
      return values
    },
    createdAt: toDate(record.createdAt || record.created_at),
    updatedAt: toDate(record.updatedAt || record.updated_at),
  }
}

const readOptions = (sent: unknown) =>
  (Array.isArray(sent) ? sent.filter(isRecord) : []) as unknown[] as EnumOption[]

/**
 * Each value is reactive by itself: when it changes, only what shows this value is drawn again,
 * whatever list it stands in.
 */
export function normalizeDeviceValue(sent: object): DeviceValue {
  const record = sent as Sent
  const { enum_options: options } = record
  return shallowReactive<DeviceValue>({
    ...record,
    ...(options ? { enum_options: readOptions(options) } : {}),
    id: (record.id || record.valueId || record.value_id)!,
    deviceId: (record.deviceId || record.device_id)!,
    valueKey: (record.valueKey || record.value_key || record.key)!,
    currentValue: record.currentValue ?? record.current_value ?? record.value,
    createdAt: toDate(record.createdAt || record.created_at),
    updatedAt: toDate(record.updatedAt || record.updated_at),
  })
}

export function normalizeRoom(sent: object): Room {
  const record = sent as Sent
  return {
    ...record,
    id: (record.id || record.roomId || record.room_id)!,
    roomName: nameIn(record.roomName || record.room_name || record.name),
    areaId: record.areaId || record.area_id,
    sortOrder: record.sortOrder ?? record.sort_order ?? 0,
    createdAt: toDate(record.createdAt || record.created_at),
    updatedAt: toDate(record.updatedAt || record.updated_at),
  }
}

export function normalizeArea(sent: object): Area {
  const record = sent as Sent
  return {
    ...record,
    id: (record.id || record.areaId || record.area_id)!,
    areaName: nameIn(record.areaName || record.area_name || record.name),
    sortOrder: record.sortOrder ?? record.sort_order ?? 0,
    createdAt: toDate(record.createdAt || record.created_at),
    updatedAt: toDate(record.updatedAt || record.updated_at),
  }
}

export function normalizeScene(sent: object): Scene {
  const record = sent as Sent
  return {
    ...record,
    id: record.id!,
    sceneName: nameIn(record.sceneName || record.scene_name || record.name),
    createdAt: toDate(record.createdAt || record.created_at),
    updatedAt: toDate(record.updatedAt || record.updated_at),
  }
}

export function normalizeIntegration(sent: object): Integration {
  const record = sent as Sent
  const lastConnectedAt = record.lastConnectedAt || record.last_connected_at
  return {
    ...record,
    id: (record.id || record.integrationId || record.integration_id)!,
    integrationName: nameIn(record.integrationName || record.integration_name || record.name),
    integrationType: words(record.integrationType || record.integration_type || record.type),
    connected: record.connected ?? false,
    lastConnectedAt: lastConnectedAt ? toDate(lastConnectedAt) : undefined,
    createdAt: toDate(record.createdAt || record.created_at),
    updatedAt: toDate(record.updatedAt || record.updated_at),
  }
}

export function normalizeDashboard(sent: object): DashboardRecord {
  const record = sent as Sent
  const { widgets } = record
  return {
    ...record,
    id: (record.id || record.dashboard_id || record.dashboardId)!,
    isDefault: record.isDefault || record.is_default || false,
    isTemplate: record.isTemplate || record.is_template || false,
    templateId: record.templateId || record.template_id,
    layoutType: record.layoutType || record.layout_type,
    layoutConfig: record.layoutConfig || record.layout_config,
    sortOrder: record.sortOrder ?? record.sort_order ?? 0,
    widgets: Array.isArray(widgets) ? normalizeList(widgets, normalizeDashboardWidget) : undefined,
    createdAt: toDate(record.createdAt || record.created_at),
    updatedAt: toDate(record.updatedAt || record.updated_at),
  }
}

export function normalizeDashboardWidget(sent: object): DashboardWidgetRecord {
  const record = sent as Sent
  return {
    ...record,
    id: (record.id || record.widget_id || record.widgetId)!,
    dashboardId: (record.dashboardId || record.dashboard_id)!,
    widgetType: (record.widgetType || record.widget_type)!,
    widgetConfig: record.widgetConfig || record.widget_config,
    positionX: record.positionX ?? record.position_x ?? 0,
    positionY: record.positionY ?? record.position_y ?? 0,
    colSpan: record.colSpan ?? record.col_span ?? 1,
    rowSpan: record.rowSpan ?? record.row_span ?? 1,
    sortOrder: record.sortOrder ?? record.sort_order ?? 0,
    createdAt: toDate(record.createdAt || record.created_at),
    updatedAt: toDate(record.updatedAt || record.updated_at),
  }
}
