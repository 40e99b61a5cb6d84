import { isRecord } from '@/core/parseRecords'
import { ApiError } from '@/core/transport'

/**
 * Returns why a request failed: the hub's own text or, if its response has none, `fallback`. If
 * there was no response, the error's message is returned.
 */
export function requestErrorText(error: unknown, fallback: string): string {
  // For status 413, the message says that the file is too large.
  const isRefusal = error instanceof ApiError && error.status >= 400 && error.status !== 413
  if (!isRefusal) return (error as Error).message || fallback
  const { data } = error
  if (isRecord(data)) return String(data.message || data.error || fallback)
  // The response may be the error page of a proxy in front of the hub. Don't show its markup.
  return typeof data === 'string' && !/^\s*(<|$)/.test(data) ? data : fallback
}
