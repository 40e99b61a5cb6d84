import { isRecord } from '@/core/hubList'
import { ApiError } from '@/core/transport'

/** Why a request failed: in the hub's own words, else in those given for its refusals. */
export function refusalText(error: unknown, fallback: string): string {
  const answer = error instanceof ApiError ? error.data : undefined
  if (isRecord(answer)) return String(answer.message || answer.error || fallback)
  return (typeof answer === 'string' && answer) || (error as Error).message || fallback
}
