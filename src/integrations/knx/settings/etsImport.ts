import { apiPath } from '@/core/apiPath'
import { hubList, isRecord } from '@/core/hubList'
import { ApiError, apiJson } from '@/core/transport'

export interface ImportedDevice {
  id?: string
  deviceName: string
  category: string
}

export interface EtsImportResult {
  stats: { totalGroupAddresses?: number; devicesCreated?: number; devicesUpdated?: number }
  devices: ImportedDevice[]
  createdDeviceIds: string[]
}

const FAILED = 'Failed to import ETS project'

export async function importProject(
  integrationId: string,
  file: File,
  onUploadProgress: (fraction: number) => void,
): Promise<EtsImportResult> {
  const body = new FormData()
  body.append('file', file)
  const path = apiPath`/integrations/${integrationId}/ets-import`
  const answer = await apiJson(path, { method: 'POST', body, onUploadProgress })
  const { stats, devices, createdDeviceIds } = isRecord(answer) ? answer : {}
  return {
    stats: isRecord(stats) ? stats : {},
    devices: Array.isArray(devices)
      ? hubList<ImportedDevice>(devices, null, { deviceName: '', category: '' })
      : [],
    createdDeviceIds: Array.isArray(createdDeviceIds) ? createdDeviceIds : [],
  }
}

/** Why a project was not taken, in the hub's own words where it has any. */
export function reasonAgainst(error: unknown): string {
  if (!(error instanceof ApiError)) return (error as Error).message || FAILED
  const { data, message } = error
  if (typeof data === 'string') return data || FAILED
  if (!isRecord(data)) return message
  const isText = (text: unknown): text is string => typeof text === 'string' && text !== ''
  return [data.message, data.error].find(isText) ?? FAILED
}

/** "1.5 KB": at most two decimals, and none that says nothing. */
export function fileSize(bytes: number): string {
  if (bytes === 0) return '0 Bytes'
  const unit = Math.min(2, Math.floor(Math.log(bytes) / Math.log(1024)))
  return `${Number((bytes / 1024 ** unit).toFixed(2))} ${['Bytes', 'KB', 'MB'][unit]}`
}
