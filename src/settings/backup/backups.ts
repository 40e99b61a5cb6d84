import { apiPath } from '@/core/apiPath'
import { hubList, isRecord, withDefaults } from '@/core/hubList'
import { ApiError, apiJson, apiRequest, apiSend } from '@/core/transport'

export interface BackupFile {
  /** The hub's name for it, and the name under which it is saved here. */
  filename: string
  created: string
  /** Bytes. */
  size: number
}

export interface BackupCheck {
  warnings: string[]
  metadata: { version?: string; timestamp?: string } | null
  /** Whether the backup fits the hub's database as it is now. */
  compatible: boolean
}

export const backupTypes = '.yavo_backup,.zediraro_backup,.zopr_backup'

export const listBackups = async () =>
  hubList<BackupFile>((await apiJson('/system/backups')) ?? [], 'filename', {
    created: '',
    size: 0,
  })

export const createBackup = () =>
  apiSend<{ filename: string }>('POST', '/system/backup', null, { slow: true })

export const deleteBackup = (filename: string) =>
  apiSend('DELETE', apiPath`/system/backup/${filename}`)

/** The whole file, or an error: nothing half is ever handed on. */
export async function readBackup(filename: string): Promise<Blob> {
  const path = apiPath`/system/backup/${filename}/download`
  const response = await apiRequest(path, { bytes: true }).catch((error: unknown) => {
    throw error instanceof ApiError ? new Error('Download failed') : error
  })
  const content = await response.blob()
  const announced = Number(response.headers.get('Content-Length'))
  if (announced && !response.headers.get('Content-Encoding') && content.size !== announced) {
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
  const untold: BackupCheck = { warnings: [], metadata: null, compatible: false }
  return withDefaults(isRecord(answer) ? { ...untold, ...answer } : untold, untold)
}
export const restoreBackup = (file: File) => sendFile('/system/restore', file)

/** A time in the viewer's own form; what can't be read as one, as the hub wrote it. */
export function localTime(time: string): string {
  const date = new Date(time)
  return Number.isNaN(date.getTime()) ? time : date.toLocaleString()
}
export const megabytes = (bytes: number) => `${(bytes / 1024 ** 2).toFixed(2)} MB`
