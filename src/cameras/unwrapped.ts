import { isRecord } from '@/core/hubList'

/** Returns the content of a response about cameras. Older hubs wrap it in `{ data }`. */
export const unwrapped = (answer: unknown): unknown =>
  isRecord(answer) && 'data' in answer ? answer.data : answer
