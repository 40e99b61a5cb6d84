import { hubList, isRecord } from '@/core/hubList'

/** A list that some hubs answer as it is, and others under a name. One that is missing is empty. */
export function listIn<T extends object>(
  answer: unknown,
  name: string,
  id: (string & keyof T) | null,
  defaults: Partial<T> = {},
): T[] {
  const list = isRecord(answer) ? answer[name] : answer
  return hubList<T>(list ?? [], id, defaults)
}
