import { ApiError } from '@/core/transport'
import { readRecord } from '@/core/useHubRecord'

/** Settings of the hub; one that never stored any is known to go by the defaults. */
export async function readStoredSettings<T extends object>(path: string, defaults: T): Promise<T> {
  try {
    return await readRecord(path, defaults)
  } catch (error) {
    if (error instanceof ApiError && error.status === 404) return { ...defaults }
    throw error
  }
}
