import { parseRecords, isRecord } from '@/core/parseRecords'

/**
 * Returns the list in a response. Some hubs send the list itself, others an object with the list in
 * its field `name`. If the response has no list, an empty one is returned.
 */
export function listFromResponse<T extends object>(
  answer: unknown,
  name: string,
  id: (string & keyof T) | null,
  defaults: Partial<T> = {},
): T[] {
  const list = isRecord(answer) ? answer[name] : answer
  return parseRecords<T>(list ?? [], id, defaults)
}
