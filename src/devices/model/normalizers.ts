import { shallowReactive } from 'vue'
import { hubList, isRecord } from '@/core/hubList'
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
 * passes here once and has one set of names from then on.
 */

type Sent = Record<string, unknown>

/** The first key that says something; an empty text, a zero and `false` say nothing. */
function filled<T>(record: Sent, ...keys: string[]): T {
  let value: unknown
  for (const key of keys) {
    value = record[key]
    if (value) break
  }
  return value as T
}

/** The same for what people read and programs compare: a number is taken for its digits. */
function words(record: Sent, ...keys: string[]): string {
  const value = filled<unknown>(record, ...keys)
  return (
    typeof value === 'number' ? String(value) : typeof value === 'string' ? value : undefined
  )!
}

/** The first key that is there at all. */
function present<T>(record: Sent, keys: string[], fallback?: T): T {
  for (const key of keys) {
    const value = record[key]
    if (value !== undefined && value !== null) return value as T
  }
  return (fallback === undefined ? record[keys.at(-1)!] : fallback) as T
}

/** A missing time gives a date that is not valid. */
export function toDate(value: unknown): Date {
  return value instanceof Date ? value : new Date((value as string | number | null) ?? Number.NaN)
}

const times = (record: Sent) => ({
  createdAt: toDate(filled(record, 'createdAt', 'created_at')),
  updatedAt: toDate(filled(record, 'updatedAt', 'updated_at')),
})

const sortOrder = (record: Sent) => present(record, ['sortOrder', 'sort_order'], 0)

export const normalizeList = <T>(answer: unknown, normalize: (record: Sent) => T): T[] =>
  hubList<Sent>(answer, null).map(normalize)

export function normalizeDevice(sent: object): Device {
  const record = sent as Sent
  const values = filled<unknown>(record, 'values', 'deviceValues')
  return {
    id: filled(record, 'id', 'deviceId', 'device_id'),
    deviceName: words(record, 'deviceName', 'device_name', 'name'),
    roomId: filled(record, 'roomId', 'room_id'),
    integrationId: filled(record, 'integrationId', 'integration_id'),
    endpointId: filled(record, 'endpointId', 'endpoint_id'),
    endpoint: record.endpoint,
    deviceType: words(record, 'deviceType', 'device_type'),
    deviceControl: words(record, 'deviceControl', 'device_control'),
    icon: record.icon as Device['icon'],
    enabled: present(record, ['enabled'], true),
    config: record.config as Device['config'],
    metadata: record.metadata as Device['metadata'],
    settings: record.settings as Device['settings'],
    logicScript: filled(record, 'logicScript', 'logic_script'),
    sortOrder: sortOrder(record),
    shortName: present(record, ['shortName', 'short_name'], null),
    speechFullName: present(record, ['speechFullName', 'speech_full_name'], null),
    speechShortName: present(record, ['speechShortName', 'speech_short_name'], null),
    thumbnailUrl: present(record, ['thumbnailUrl', 'thumbnail_url'], null),
    statusThumbnailUrls: present(record, ['statusThumbnailUrls', 'status_thumbnail_urls']),
    deviceValues: Array.isArray(values) ? normalizeList(values, normalizeDeviceValue) : undefined,
    ...times(record),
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
    id: filled(record, 'id', 'valueId', 'value_id'),
    deviceId: filled(record, 'deviceId', 'device_id'),
    valueKey: filled(record, 'valueKey', 'value_key', 'key'),
    currentValue: present(record, ['currentValue', 'current_value', 'value']),
    ...times(record),
  })
}

export function normalizeRoom(sent: object): Room {
  const record = sent as Sent
  return {
    ...record,
    id: filled(record, 'id', 'roomId', 'room_id'),
    roomName: words(record, 'roomName', 'room_name', 'name'),
    areaId: filled(record, 'areaId', 'area_id'),
    sortOrder: sortOrder(record),
    ...times(record),
  }
}

export function normalizeArea(sent: object): Area {
  const record = sent as Sent
  return {
    ...record,
    id: filled(record, 'id', 'areaId', 'area_id'),
    areaName: words(record, 'areaName', 'area_name', 'name'),
    sortOrder: sortOrder(record),
    ...times(record),
  }
}

export function normalizeScene(sent: object): Scene {
  const record = sent as Sent
  return {
    ...record,
    id: record.id as string,
    sceneName: words(record, 'sceneName', 'scene_name', 'name'),
    ...times(record),
  }
}

export function normalizeIntegration(sent: object): Integration {
  const record = sent as Sent
  const lastConnectedAt = filled<unknown>(record, 'lastConnectedAt', 'last_connected_at')
  return {
    ...record,
    id: filled(record, 'id', 'integrationId', 'integration_id'),
    integrationName: words(record, 'integrationName', 'integration_name', 'name'),
    integrationType: words(record, 'integrationType', 'integration_type', 'type'),
    connected: present(record, ['connected'], false),
    lastConnectedAt: lastConnectedAt ? toDate(lastConnectedAt) : undefined,
    ...times(record),
  }
}

export function normalizeDashboard(sent: object): DashboardRecord {
  const record = sent as Sent
  const { widgets } = record
  return {
    ...record,
    id: filled(record, 'id', 'dashboard_id', 'dashboardId'),
    isDefault: filled(record, 'isDefault', 'is_default') || false,
    isTemplate: filled(record, 'isTemplate', 'is_template') || false,
    templateId: filled(record, 'templateId', 'template_id'),
    layoutType: filled(record, 'layoutType', 'layout_type'),
    layoutConfig: filled(record, 'layoutConfig', 'layout_config'),
    sortOrder: sortOrder(record),
    widgets: Array.isArray(widgets) ? normalizeList(widgets, normalizeDashboardWidget) : undefined,
    ...times(record),
  }
}

export function normalizeDashboardWidget(sent: object): DashboardWidgetRecord {
  const record = sent as Sent
  return {
    ...record,
    id: filled(record, 'id', 'widget_id', 'widgetId'),
    dashboardId: filled(record, 'dashboardId', 'dashboard_id'),
    widgetType: filled(record, 'widgetType', 'widget_type'),
    widgetConfig: filled(record, 'widgetConfig', 'widget_config'),
    positionX: present(record, ['positionX', 'position_x'], 0),
    positionY: present(record, ['positionY', 'position_y'], 0),
    colSpan: present(record, ['colSpan', 'col_span'], 1),
    rowSpan: present(record, ['rowSpan', 'row_span'], 1),
    sortOrder: sortOrder(record),
    ...times(record),
  }
}
