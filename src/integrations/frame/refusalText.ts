import { isRecord } from '@/core/hubList'
import { ApiError } from '@/core/transport'

/** Why a request failed: in the hub's own words, else in those given for its refusals. */
export function refusalText(error: unknown, fallback: string): string {
  const answer = error instanceof ApiError && isRecord(error.data) ? error.data : undefined
  if (!answer) return (error as Error).message || fallback
  return String(answer.message || answer.error || fallback)
}
