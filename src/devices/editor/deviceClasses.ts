import { apiPath, withQuery } from '@/core/apiPath'
import { hubList, recordsOf } from '@/core/hubList'
import { apiJson, apiSend } from '@/core/transport'
import type { DeviceValue, EnumOption } from '../model/types'

/** The hub's definition of a kind of device. A device carries the id of its class as `deviceType`. */
export interface DeviceClass {
  classId: string
  name: string
  category?: string
  /** In lower case: `knx`, `matter`, … */
  integrationTypes: string[]
}

/** A class as the hub resolves it for certain settings: they may decide which values there are. */
export interface FullDeviceClass extends DeviceClass {
  description?: string
  icon?: string
  values?: ValueTemplate[]
  settings?: SettingDefinition[]
  settingDefinitions?: SettingDefinition[]
  defaultSettings?: Record<string, unknown>
  mappings?: IntegrationMapping[]
  /** Some classes keep their mappings apart by integration. */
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
  /** A value picker offers only what can be set. */
  writableOnly?: boolean
}

/** How one value of a class leads to a datapoint of an integration. */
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
  hubList<DeviceClass>(
    await apiJson(withQuery('/device-classes', { integration, category })),
    'classId',
    { name: '', integrationTypes: [] },
  )

const lists = ['values', 'settings', 'settingDefinitions', 'mappings'] as const

/** A field that should be a list and isn't counts as missing. */
function fullClassOf(answer: FullDeviceClass | null): FullDeviceClass | null {
  if (!answer) return null
  const read = lists.map((name) => [
    name,
    Array.isArray(answer[name]) ? recordsOf(answer[name]) : undefined,
  ])
  return { ...answer, ...Object.fromEntries(read) }
}

export const deviceClassesApi = {
  getAll: list,
  getByIntegration: (integration: string) => list(integration),
  getByCategory: (category: string) => list(undefined, category),
  getById: async (classId: string, settings: Settings = {}) =>
    fullClassOf(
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
