import { apiPath } from '@/core/apiPath'
import { ApiError, apiDelete, apiJson, apiSend, nullIfNoRecord } from '@/core/transport'
import { normalizeDevice, normalizeDeviceValue, normalizeValues } from '../model/normalizers'
import type { Device, DeviceValue } from '../model/types'
import type { DeviceForm } from './deviceForm'
import type { ValueReference } from './references/references'

export interface NewValue {
  valueKey: string
  name: string
  valueType: string
  unit: string | null
  settable: boolean
}

/** The links to change: null removes a link, and a missing one stays as it is. */
export interface ValueLinks {
  status?: ValueReference | null
  control?: ValueReference | null
}

const parseValues = (answer: object | null): DeviceValue[] => {
  const { values } = (answer ?? {}) as { values?: unknown }
  return normalizeValues(values ?? [])
}

export const readValues = async (deviceId: string) =>
  parseValues(await apiJson<object>(apiPath`/devices/${deviceId}`))

/** The fields that can be changed after a device was created. */
const changeableFields = [
  'deviceName',
  'shortName',
  'speechFullName',
  'speechShortName',
  'roomId',
  'icon',
  'enabled',
  'settings',
  'logicScript',
] as const satisfies (keyof DeviceForm)[]

/** Saves a device and returns it. Some hubs respond only "OK"; then it has only the sent fields. */
export async function updateDevice(deviceId: string, form: DeviceForm): Promise<Device> {
  const changes = Object.fromEntries(changeableFields.map((name) => [name, form[name]]))
  const answer = await apiSend<object | null>('PATCH', apiPath`/devices/${deviceId}`, changes)
  return normalizeDevice(nullIfNoRecord(answer) ?? { id: deviceId, ...changes })
}

/**
 * Creates a device. Returns the hub's record, or the form's data if the hub created the device but
 * didn't return a readable record.
 */
export async function createDevice(data: DeviceForm): Promise<object> {
  try {
    return (await apiSend<object | null>('POST', '/devices', data)) ?? data
  } catch (error) {
    const isCreated = error instanceof ApiError && error.status < 300
    if (isCreated) return data
    throw error
  }
}

export const deleteDevice = (deviceId: string) => apiDelete(apiPath`/devices/${deviceId}`)

/**
 * Lets the hub delete the values of the device's class and create them again, without their links.
 * Values that users added stay.
 */
export async function recreateValues(deviceId: string): Promise<DeviceValue[]> {
  const answer = await apiSend<object | null>('POST', apiPath`/devices/${deviceId}/reinit-values`)
  return nullIfNoRecord(answer) ? parseValues(answer) : readValues(deviceId)
}

export async function addValue(deviceId: string, value: NewValue): Promise<DeviceValue> {
  const answer = await apiSend<object | null>('POST', apiPath`/devices/${deviceId}/values`, value)
  if (nullIfNoRecord(answer)) return normalizeDeviceValue(answer!)
  const values = await readValues(deviceId)
  const added = values.find(({ valueKey }) => valueKey === value.valueKey)
  if (!added) throw new TypeError('Unexpected response from the hub')
  return added
}

export const deleteValue = (deviceId: string, valueId: string) =>
  apiDelete(apiPath`/devices/${deviceId}/values/${valueId}`)

export const linkValue = (deviceId: string, valueId: string, links: ValueLinks) =>
  apiSend('PATCH', apiPath`/devices/${deviceId}/values/${valueId}/references`, links)
