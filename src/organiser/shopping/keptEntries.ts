import { reactive, watch } from 'vue'
import { onSessionEnd } from '@/core/session'
import { keepTyped, readTyped, typedNames, unsavedPlace } from '@/core/unsaved'
import type { ShoppingItem, ShoppingList } from './types'

/**
 * The items that are being added to a list. They are kept on this device until the hub has them,
 * because shops often have no reception.
 */
interface Entry {
  name: string
  /** Items that are sent after the current one, in this order. */
  waiting: string[]
  /** The item whose request is under way. */
  sending: string
}

const PREFIX = 'list-'

const isBlank = ({ name, waiting, sending }: Entry) =>
  !name.trim() && waiting.length === 0 && !sending

/**
 * Restores what was typed before the page was closed. An item whose request was under way is left
 * out if it is on the list now.
 */
function readEntry(listId: string, items: ShoppingItem[]): Entry {
  const { name, waiting, sending } = readTyped(PREFIX + listId)
  const isThere = items.some((item) => item.name === sending && !item.checked)
  const entered = [name, isThere ? null : sending, ...(Array.isArray(waiting) ? waiting : [])]
  const [first = '', ...others] = entered.filter((text) => typeof text === 'string' && text.trim())
  return { name: String(first), waiting: others.map(String), sending: '' }
}

const keepEntry = (listId: string, entry: Entry) =>
  keepTyped(PREFIX + listId, isBlank(entry) ? null : entry)

/**
 * The items that are being added, by the list's id. They survive a reload, and stay until the hub
 * has accepted them.
 */
export function keptEntries(itemsOf: (listId: string) => ShoppingItem[]) {
  const entries = reactive(new Map<string, Entry>())
  const readKept = (listId: string) => readEntry(listId, itemsOf(listId))
  // After a reload the lists can be shown before the user is known. Restore the items once they
  // are.
  watch(unsavedPlace, () =>
    entries.forEach((entry, listId) => isBlank(entry) && Object.assign(entry, readKept(listId))),
  )
  watch(entries, () => entries.forEach((entry, listId) => keepEntry(listId, entry)))
  onSessionEnd(() => {
    // Empty the queue that `ShoppingListCard` is sending, otherwise it would go on in the next
    // user's name.
    for (const { waiting } of entries.values()) waiting.length = 0
    entries.clear()
  })

  function entryOf(listId: string): Entry {
    if (!entries.has(listId)) entries.set(listId, readKept(listId))
    return entries.get(listId)!
  }

  /** Drops what was typed into lists that have been deleted, because no page shows it any more. */
  function dropDeleted(lists: ShoppingList[]) {
    const names = new Set(typedNames().filter((name) => name.startsWith(PREFIX)))
    for (const listId of entries.keys()) names.add(PREFIX + listId)
    for (const { id } of lists) names.delete(PREFIX + id)
    for (const name of names) {
      entries.delete(name.slice(PREFIX.length))
      keepTyped(name, null)
    }
  }

  return { entryOf, dropDeleted }
}
