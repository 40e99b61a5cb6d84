import { isRecord } from '@/core/parseRecords'
import { ApiError } from '@/core/transport'

/**
 * Returns why a request failed: the hub's own text or, if its response has none, `fallback`. If
 * there was no response, the error's message is returned.
 */
export function requestErrorText(error: unknown, fallback: string): string {
  const answer = error instanceof ApiError ? error.data : undefined
  if (isRecord(answer)) return String(answer.message || answer.error || fallback)
  return (typeof answer === 'string' && answer) || (error as Error).message || fallback
}
