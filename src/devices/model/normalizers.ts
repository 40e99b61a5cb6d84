import { shallowReactive } from 'vue'
import { isRecord, requireRecords } from '@/core/parseRecords'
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
 * The hub's responses and events use different names for the same fields. Every record passes
 * through these functions once and has uniform names from then on. They run for the whole home
 * before the first screen, so they name each field in the code, which is faster than a loop. `a ||
 * b` also skips an empty string, 0 and false; `a ?? b` skips only a missing field.
 */

/**
 * A record as the hub sent it. Its fields have the type `never`, because TypeScript lets `never` be
 * assigned to a field of any type. The fields aren't validated, except where hubs are known to send
 * something wrong.
 */
type SentRecord = Record<string, never>

/** Returns a string as it is and a number as a string. Anything else becomes undefined. */
function toText(value: unknown): string {
  return (
    typeof value === 'number' ? String(value) : typeof value === 'string' ? value : undefined
  )!
}

/**
 * Returns an empty string for a missing name, because sorting and searching would fail without one.
 */
const toName = (value: unknown) => toText(value) ?? ''

/** Returns an invalid date if the time is missing. */
export function toDate(value: unknown): Date {
  return value instanceof Date ? value : new Date((value as string | number | null) ?? Number.NaN)
}

/**
 * Normalizes the records of a list. Those without an `id` are left out, because they couldn't be
 * told apart or opened.
 */
export const normalizeList = <T extends { id: string }>(
  answer: unknown,
  normalize: (record: object) => T,
): T[] =>
  requireRecords(answer)
    .map(normalize)
    .filter(({ id }) => id)

/**
 * Unlike `normalizeList`, this keeps values without an `id`, because a value can also be identified
 * by its key.
 */
export const normalizeValues = (answer: unknown): DeviceValue[] =>
  requireRecords(answer).map(normalizeDeviceValue)

export function normalizeDevice(sent: object): Device {
  const record = sent as SentRecord
  let sentValues: unknown = record.values || record.deviceValues
  let values: DeviceValue[] | undefined
  return {
    id: (record.id || record.deviceId || record.device_id)!,
    deviceName: toName(record.deviceName || record.device_name || record.name),
    roomId: record.roomId || record.room_id,
    integrationId: record.integrationId || record.integration_id,
    endpointId: record.endpointId || record.endpoint_id,
    endpoint: record.endpoint,
    deviceType: toText(record.deviceType || record.device_type),
    deviceControl: toText(record.deviceControl || record.device_control),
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
    /**
     * The values are normalized when they are first read, because a home has thousands and a screen
     * shows only a few.
     */
    get deviceValues() {
      if (Array.isArray(sentValues)) values = normalizeValues(sentValues)
      sentValues = undefined
      return values
    },
    createdAt: toDate(record.createdAt || record.created_at),
    updatedAt: toDate(record.updatedAt || record.updated_at),
  }
}

const toEnumOptions = (sent: unknown) =>
  (Array.isArray(sent) ? sent.filter(isRecord) : []) as unknown[] as EnumOption[]

/**
 * Each value is a reactive object of its own. When it changes, only the components that show it
 * render again.
 */
export function normalizeDeviceValue(sent: object): DeviceValue {
  const record = sent as SentRecord
  const { enum_options: options } = record
  return shallowReactive<DeviceValue>({
    ...record,
    ...(options ? { enum_options: toEnumOptions(options) } : {}),
    id: (record.id || record.valueId || record.value_id)!,
    deviceId: (record.deviceId || record.device_id)!,
    valueKey: (record.valueKey || record.value_key || record.key)!,
    currentValue: record.currentValue ?? record.current_value ?? record.value,
    createdAt: toDate(record.createdAt || record.created_at),
    updatedAt: toDate(record.updatedAt || record.updated_at),
  })
}

export function normalizeRoom(sent: object): Room {
  const record = sent as SentRecord
  return {
    ...record,
    id: (record.id || record.roomId || record.room_id)!,
    roomName: toName(record.roomName || record.room_name || record.name),
    areaId: record.areaId || record.area_id,
    sortOrder: record.sortOrder ?? record.sort_order ?? 0,
    createdAt: toDate(record.createdAt || record.created_at),
    updatedAt: toDate(record.updatedAt || record.updated_at),
  }
}

export function normalizeArea(sent: object): Area {
  const record = sent as SentRecord
  return {
    ...record,
    id: (record.id || record.areaId || record.area_id)!,
    areaName: toName(record.areaName || record.area_name || record.name),
    sortOrder: record.sortOrder ?? record.sort_order ?? 0,
    createdAt: toDate(record.createdAt || record.created_at),
    updatedAt: toDate(record.updatedAt || record.updated_at),
  }
}

export function normalizeScene(sent: object): Scene {
  const record = sent as SentRecord
  return {
    ...record,
    id: record.id!,
    sceneName: toName(record.sceneName || record.scene_name || record.name),
    createdAt: toDate(record.createdAt || record.created_at),
    updatedAt: toDate(record.updatedAt || record.updated_at),
  }
}

export function normalizeIntegration(sent: object): Integration {
  const record = sent as SentRecord
  const lastConnectedAt = record.lastConnectedAt || record.last_connected_at
  return {
    ...record,
    id: (record.id || record.integrationId || record.integration_id)!,
    integrationName: toName(record.integrationName || record.integration_name || record.name),
    integrationType: toText(record.integrationType || record.integration_type || record.type),
    connected: record.connected ?? false,
    lastConnectedAt: lastConnectedAt ? toDate(lastConnectedAt) : undefined,
    createdAt: toDate(record.createdAt || record.created_at),
    updatedAt: toDate(record.updatedAt || record.updated_at),
  }
}

export function normalizeDashboard(sent: object): DashboardRecord {
  const record = sent as SentRecord
  const { widgets } = record
  return {
    ...record,
    id: (record.id || record.dashboard_id || record.dashboardId)!,
    isDefault: record.isDefault || record.is_default || false,
    isTemplate: record.isTemplate || record.is_template || false,
    templateId: record.templateId || record.template_id,
    layoutType: record.layoutType || record.layout_type,
    layoutConfig: record.layoutConfig || record.layout_config || undefined,
    sortOrder: record.sortOrder ?? record.sort_order ?? 0,
    widgets: Array.isArray(widgets) ? normalizeList(widgets, normalizeDashboardWidget) : undefined,
    createdAt: toDate(record.createdAt || record.created_at),
    updatedAt: toDate(record.updatedAt || record.updated_at),
  }
}

export function normalizeDashboardWidget(sent: object): DashboardWidgetRecord {
  const record = sent as SentRecord
  return {
    ...record,
    id: (record.id || record.widget_id || record.widgetId)!,
    dashboardId: (record.dashboardId || record.dashboard_id)!,
    widgetType: (record.widgetType || record.widget_type)!,
    widgetConfig: record.widgetConfig || record.widget_config || undefined,
    positionX: record.positionX ?? record.position_x ?? 0,
    positionY: record.positionY ?? record.position_y ?? 0,
    colSpan: record.colSpan ?? record.col_span ?? 1,
    rowSpan: record.rowSpan ?? record.row_span ?? 1,
    sortOrder: record.sortOrder ?? record.sort_order ?? 0,
    createdAt: toDate(record.createdAt || record.created_at),
    updatedAt: toDate(record.updatedAt || record.updated_at),
  }
}
