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

/** The records in a part of an answer: a node that is only half known lacks some, or all of them. */
export const recordsOf = <T extends object>(list: unknown): T[] =>
  Array.isArray(list) ? (list.filter(isRecord) as T[]) : []
