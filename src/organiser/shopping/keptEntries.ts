import { keepTyped, readTyped } from '@/core/unsaved'

/** What is being entered into a list. In a shop there is often no reception. */
export interface Entry {
  name: string
  /** Entered while the hub still adds the one before, or refused with it. */
  waiting: string[]
}

export function readEntry(listId: string): Entry {
  const { name, waiting } = readTyped(`list-${listId}`)
  return {
    name: typeof name === 'string' ? name : '',
    waiting: Array.isArray(waiting) ? waiting.map(String) : [],
  }
}

export const keepEntry = (listId: string, { name, waiting }: Entry) =>
  keepTyped(`list-${listId}`, name.trim() || waiting.length > 0 ? { name, waiting } : null)
