/*
 * Uploads a project file to the hub and turns the answer into a result whose parts are present
 * even if the hub left them out. It also formats file sizes for display.
 */
import { apiPath } from '@/core/apiPath'
import { parseRecords, isRecord } from '@/core/parseRecords'
import { apiJson } from '@/core/transport'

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
      ? parseRecords<ImportedDevice>(devices, null, { deviceName: '', category: '' })
      : [],
    createdDeviceIds: Array.isArray(createdDeviceIds) ? createdDeviceIds : [],
  }
}

/** Returns "1.5 KB". It has at most two decimals, and no zeros at the end. */
export function fileSize(bytes: number): string {
  // The logarithm of 0 is -Infinity, which gives no usable unit.
  if (bytes === 0) return '0 Bytes'
  // 1536 bytes give unit 1 and so "1.5 KB". The limit of 2 keeps larger files in MB: 5 * 1024 ** 3
  // bytes are shown as "5120 MB".
  const unit = Math.min(2, Math.floor(Math.log(bytes) / Math.log(1024)))
  return `${Number((bytes / 1024 ** unit).toFixed(2))} ${['Bytes', 'KB', 'MB'][unit]}`
}
