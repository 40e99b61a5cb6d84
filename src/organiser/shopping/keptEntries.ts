import { keepTyped, readTyped } from '@/core/unsaved'
import type { ShoppingItem } from './types'

/** What is being entered into a list. In a shop there is often no reception. */
export interface Entry {
  name: string
  /** Entered while the hub still adds the one before, or refused with it. */
  waiting: string[]
  /** On its way to the hub. */
  sending: string
}

export const isBlank = ({ name, waiting, sending }: Entry) =>
  !name.trim() && waiting.length === 0 && !sending

/** What the page was closed over goes back to where it was typed, unless it is still to be bought. */
export function readEntry(listId: string, items: ShoppingItem[]): Entry {
  const { name, waiting, sending } = readTyped(`list-${listId}`)
  const isThere = items.some((item) => item.name === sending && !item.checked)
  const entered = [name, isThere ? null : sending, ...(Array.isArray(waiting) ? waiting : [])]
  const [first = '', ...others] = entered.filter((text) => typeof text === 'string' && text.trim())
  return { name: String(first), waiting: others.map(String), sending: '' }
}

export const keepEntry = (listId: string, entry: Entry) =>
  keepTyped(`list-${listId}`, isBlank(entry) ? null : entry)
