import { apiPath, withQuery } from '@/core/apiPath'
import { parseRecords, isRecord, fillDefaults } from '@/core/parseRecords'
import { apiDelete, apiJson, apiSend } from '@/core/transport'

/** Describes one setting of a pattern. */
export interface AutomationSetting {
  key: string
  label: string
  /** `number`, `boolean`, `select` or `time`; anything else is text. */
  type: string
  default?: unknown
  min?: number
  max?: number
  step?: number
  unit?: string
  required?: boolean
  /** The choices of a `select`. */
  options?: (SettingValue | { value: SettingValue; label: string })[]
  description?: string
}
export type SettingValue = string | number | boolean

/** A pattern that the hub offers, such as a light that follows motion. */
export interface AutomationTypeMeta {
  automationType: string
  name: string
  description: string
  icon?: string
  /** The roles to which device values are bound, in the order in which they are shown and sent. */
  requiredBindings: string[]
  optionalBindings: string[]
  /** A role with `localOnly` can only be bound to values of the automation's own device. */
  bindingMetadata: { role: string; localOnly?: boolean }[]
  configSchema: AutomationSetting[]
}

export interface AutomationBinding {
  bindingRole: string
  valueId: string
}

/** The fields of an automation that can be changed after it was created. */
export interface AutomationChange {
  name: string
  enabled: boolean
  config: Record<string, unknown>
  bindings: AutomationBinding[]
}

/**
 * An automation of one device, made from a pattern. `readAutomations` returns only the number of
 * its bindings, and `readAutomation` returns the bindings too.
 */
export interface DeviceAutomation {
  id: string
  name: string
  automationType: string
  enabled: boolean
  config: Record<string, unknown>
  deviceId: string
  binding_count?: number
  bindings?: (AutomationBinding & {
    deviceName?: string
    valueName?: string | null
    valueKey?: string
  })[]
}

const defaults: Partial<DeviceAutomation> = {
  name: '',
  automationType: '',
  enabled: false,
  config: {},
  binding_count: 0,
}

export async function readAutomations(deviceId: string): Promise<DeviceAutomation[]> {
  const path = withQuery('/device-automations', { deviceId })
  return parseRecords(
    await logFailure('Failed to load device automations', apiJson(path)),
    'id',
    defaults,
  )
}

/**
 * Loads an automation with its bindings. Fields that are missing in the response are taken from
 * `listedAutomation`.
 */
export async function readAutomation(
  listedAutomation: DeviceAutomation,
): Promise<DeviceAutomation> {
  const answer = await logFailure(
    'Failed to load automation data',
    apiJson(pathOf(listedAutomation.id)),
  )
  if (!isRecord(answer)) throw new TypeError('Unexpected response from the hub')
  const { bindings, ...record } = fillDefaults(
    answer as unknown as DeviceAutomation,
    listedAutomation,
  )
  return { ...record, bindings: parseRecords(bindings ?? [], 'valueId') }
}

/** Loads the patterns for a type of device, or all patterns if no type is given. */
export async function readAutomationTypes(deviceType?: string): Promise<AutomationTypeMeta[]> {
  const path = withQuery('/device-automations/meta/types', { deviceType })
  const types = parseRecords<AutomationTypeMeta>(
    await logFailure('Failed to load automation types', apiJson(path)),
    'automationType',
    {
      name: '',
      description: '',
      requiredBindings: [],
      optionalBindings: [],
      bindingMetadata: [],
      configSchema: [],
    },
  )
  return types.map((type) => ({
    ...type,
    bindingMetadata: parseRecords(type.bindingMetadata, null),
    configSchema: parseRecords<AutomationSetting>(type.configSchema, 'key', {
      label: '',
      type: '',
    }),
  }))
}

export type NewAutomation = AutomationChange & { automationType: string; deviceId: string }

export const createAutomation = (automation: NewAutomation) =>
  logFailure('Failed to create automation', apiSend('POST', '/device-automations', automation))

export const saveAutomation = (id: string, change: AutomationChange) =>
  logFailure('Failed to save automation', apiSend('PUT', pathOf(id), change))

export const switchAutomation = (id: string, enabled: boolean) =>
  logFailure('Failed to toggle automation', apiSend('PUT', pathOf(id), { enabled }))

export const deleteAutomation = (id: string) =>
  logFailure('Failed to delete automation', apiDelete(pathOf(id)))

const pathOf = (id: string) => apiPath`/device-automations/${id}`

async function logFailure(failure: string, request: Promise<unknown>): Promise<unknown> {
  try {
    return await request
  } catch (error) {
    console.error(`${failure}:`, error)
    throw error
  }
}
