import { isRecord } from '@/core/parseRecords'
import { ApiError } from '@/core/transport'

/**
 * Returns why a request failed: the hub's own text or, if its response has none, `fallback`. If
 * there was no response, the error's message is returned.
 */
export function requestErrorText(error: unknown, fallback: string): string {
  if (!(error instanceof ApiError) || error.status < 400)
    return (error as Error).message || fallback
  const { status, data, message } = error
  const reason = isRecord(data) ? data.message || data.error : data
  // The response may be the error page of a proxy in front of the hub. Don't show its markup.
  if (reason && !/^\s*(<|$)/.test(String(reason))) return String(reason)
  // For status 413, the message says that the file is too large.
  return status === 413 ? message : fallback
}
