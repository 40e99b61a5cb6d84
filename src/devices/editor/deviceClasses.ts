import { apiPath, withQuery } from '@/core/apiPath'
import { parseRecords, recordsOrEmpty } from '@/core/parseRecords'
import { apiJson, apiSend } from '@/core/transport'
import type { DeviceValue, EnumOption } from '../model/types'

/**
 * A class of devices, as the hub defines it. The `deviceType` of a device is the id of its class.
 */
export interface DeviceClass {
  classId: string
  name: string
  category?: string
  /** In lower case: `knx`, `matter`, … */
  integrationTypes: string[]
}

/**
 * A class with its values and settings. The settings of a device can decide which values the device
 * has, so they are sent with the request for its class.
 */
export interface FullDeviceClass extends DeviceClass {
  description?: string
  icon?: string
  values?: ValueTemplate[]
  settings?: SettingDefinition[]
  settingDefinitions?: SettingDefinition[]
  defaultSettings?: Record<string, unknown>
  mappings?: IntegrationMapping[]
  /** Some classes have these instead of `mappings`: a separate list for each integration. */
  integrationMappings?: { knx?: IntegrationMapping[]; matter?: IntegrationMapping[] }
}

export type ValueTemplate = Pick<DeviceValue, 'valueKey'> & Partial<DeviceValue>

export interface SettingDefinition {
  settingKey: string
  label?: string
  description?: string
  settingType?: string
  type?: string
  options?: EnumOption[]
  visibleWhen?: { settingKey: string; operator: string; value: unknown }
  /** For a setting in which the user chooses a device value: offers only values that can be set. */
  writableOnly?: boolean
}

/**
 * Describes a datapoint that a value of this class can be linked to. A value can have several
 * mappings, such as one to read it and one to control it.
 */
export interface IntegrationMapping {
  valueKey: string
  referenceType: 'control' | 'status' | 'attribute'
  knxDpt?: Dpt | Dpt[]
  knxRole?: string
  transformer?: unknown
  matterClusterId?: number
  matterAttributeId?: number
  matterRole?: string
}

/** A KNX datapoint type: 9, "9.001" or "DPST-9-1". */
export type Dpt = number | string

export type Settings = Record<string, unknown>

const list = async (integration?: string, category?: string) =>
  parseRecords<DeviceClass>(
    await apiJson(withQuery('/device-classes', { integration, category })),
    'classId',
    { name: '', integrationTypes: [] },
  )

const listFields = ['values', 'settings', 'settingDefinitions', 'mappings'] as const

/** If a field should be a list but isn't one, it is treated as missing. */
function parseFullClass(answer: FullDeviceClass | null): FullDeviceClass | null {
  if (!answer) return null
  const parsedLists = listFields.map((name) => [
    name,
    Array.isArray(answer[name]) ? recordsOrEmpty(answer[name]) : undefined,
  ])
  return { ...answer, ...Object.fromEntries(parsedLists) }
}

export const deviceClassesApi = {
  getAll: list,
  getByIntegration: (integration: string) => list(integration),
  getByCategory: (category: string) => list(undefined, category),
  getById: async (classId: string, settings: Settings = {}) =>
    parseFullClass(
      await apiJson<FullDeviceClass | null>(
        withQuery(apiPath`/device-classes/${classId}`, {
          settings: Object.keys(settings).length > 0 ? JSON.stringify(settings) : null,
        }),
      ),
    ),
  validateSettings: (classId: string, settings: Settings) =>
    apiSend<{ valid: boolean; errors: string[] }>(
      'POST',
      apiPath`/device-classes/${classId}/validate-settings`,
      settings,
    ),
}
