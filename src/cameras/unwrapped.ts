import { isRecord } from '@/core/hubList'

/** Older hubs wrap what they answer about cameras. */
export const unwrapped = (answer: unknown): unknown =>
  isRecord(answer) && 'data' in answer ? answer.data : answer
