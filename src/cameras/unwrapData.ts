import { isRecord } from '@/core/parseRecords'

/** Returns the content of a response about cameras. Older hubs wrap it in `{ data }`. */
export const unwrapData = (answer: unknown): unknown =>
  isRecord(answer) && 'data' in answer ? answer.data : answer
