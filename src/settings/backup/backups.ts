import { apiPath } from '@/core/apiPath'
import { parseRecords, isRecord, fillDefaults } from '@/core/parseRecords'
import { ApiError, apiDelete, apiJson, apiRequest, apiSend } from '@/core/transport'

export interface BackupFile {
  /** The file's name on the hub. It is saved under the same name on this device. */
  filename: string
  created: string
  /** Bytes. */
  size: number
}

export interface BackupCheck {
  warnings: string[]
  metadata: { version?: string; timestamp?: string } | null
  /** True if the backup can be restored into the hub's current database. */
  compatible: boolean
}

export const backupEndings = '.yavo_backup,.zediraro_backup,.zopr_backup'

export const listBackups = async () =>
  parseRecords<BackupFile>((await apiJson('/system/backups')) ?? [], 'filename', {
    created: '',
    size: 0,
  })

export const createBackup = () =>
  apiSend<{ filename: string }>('POST', '/system/backup', null, { slow: true })

export const deleteBackup = (filename: string) => apiDelete(apiPath`/system/backup/${filename}`)

/** Downloads a backup. Throws if the file is incomplete. */
export async function downloadBackup(filename: string): Promise<Blob> {
  const path = apiPath`/system/backup/${filename}/download`
  const response = await apiRequest(path, { bytes: true }).catch((error: unknown) => {
    throw error instanceof ApiError ? new Error('Download failed') : error
  })
  const content = await response.blob()
  const expectedSize = Number(response.headers.get('Content-Length'))
  if (expectedSize && !response.headers.get('Content-Encoding') && content.size !== expectedSize) {
    throw new Error('The file arrived incomplete')
  }
  return content
}

const sendFile = (path: string, file: File) => {
  const body = new FormData()
  body.set('backup', file)
  return apiJson(path, { method: 'POST', body })
}
export async function checkBackup(file: File): Promise<BackupCheck> {
  const answer = await sendFile('/system/backup/validate', file)
  const defaults: BackupCheck = { warnings: [], metadata: null, compatible: false }
  return fillDefaults(isRecord(answer) ? { ...defaults, ...answer } : defaults, defaults)
}
export const restoreBackup = (file: File) => sendFile('/system/restore', file)

/**
 * Formats a time for the user's region. If it isn't a valid time, the text is returned unchanged.
 */
export function localTime(time: string): string {
  const date = new Date(time)
  return Number.isNaN(date.getTime()) ? time : date.toLocaleString()
}
export const megabytes = (bytes: number) => `${(bytes / 1024 ** 2).toFixed(2)} MB`
