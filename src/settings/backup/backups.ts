import { apiPath } from '@/core/apiPath'
import { hubList } from '@/core/hubList'
import { apiJson, apiRequest } from '@/core/transport'

export interface BackupFile {
  /** The hub's name for it, and the name under which it is saved here. */
  filename: string
  created: string
  /** Bytes. */
  size: number
}

export interface BackupCheck {
  warnings?: string[]
  metadata?: { version?: string; timestamp?: string }
  /** Whether the backup fits the hub's database as it is now. */
  compatible?: boolean
}

export const backupTypes = '.yavo_backup,.zediraro_backup,.zopr_backup'

export const listBackups = async () =>
  hubList<BackupFile>((await apiJson('/system/backups')) ?? [], 'filename', {
    created: '',
    size: 0,
  })

export const createBackup = () =>
  apiJson<{ filename: string }>('/system/backup', { method: 'POST' })

export const deleteBackup = (filename: string) =>
  apiJson(apiPath`/system/backup/${filename}`, { method: 'DELETE' })

/** The whole file, or an error: nothing half is ever handed on. */
export async function readBackup(filename: string): Promise<Blob> {
  const response = await apiRequest(apiPath`/system/backup/${filename}/download`, { bytes: true })
  const content = await response.blob()
  const announced = Number(response.headers.get('Content-Length'))
  if (announced && !response.headers.get('Content-Encoding') && content.size !== announced) {
    throw new Error('The file did not arrive as a whole')
  }
  return content
}

const sendFile = <T>(path: string, file: File) => {
  const body = new FormData()
  body.set('backup', file)
  return apiJson<T>(path, { method: 'POST', body })
}
export const checkBackup = (file: File) =>
  sendFile<BackupCheck | null>('/system/backup/validate', file)
export const restoreBackup = (file: File) => sendFile('/system/restore', file)

export const megabytes = (bytes: number) => `${(bytes / 1024 ** 2).toFixed(2)} MB`
