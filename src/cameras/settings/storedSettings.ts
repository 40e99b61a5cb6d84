import { ApiError } from '@/core/transport'
import { readRecord } from '@/core/useHubRecord'

/** Loads settings from the hub. A 404 means that none were ever saved, so the defaults apply. */
export async function readStoredSettings<T extends object>(path: string, defaults: T): Promise<T> {
  try {
    return await readRecord(path, defaults)
  } catch (error) {
    if (error instanceof ApiError && error.status === 404) return { ...defaults }
    throw error
  }
}
