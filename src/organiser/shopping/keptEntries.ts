import { reactive, watch } from 'vue'
import { onSessionEnd } from '@/core/session'
import { keepTyped, readTyped, typedNames, unsavedPlace } from '@/core/unsaved'
import type { ShoppingItem, ShoppingList } from './types'

/** What is being entered into a list. In a shop there is often no reception. */
interface Entry {
  name: string
  /** Entered while the hub still adds the one before, or refused with it. */
  waiting: string[]
  /** On its way to the hub. */
  sending: string
}

const PREFIX = 'list-'

const isBlank = ({ name, waiting, sending }: Entry) =>
  !name.trim() && waiting.length === 0 && !sending

/** What the page was closed over goes back to where it was typed, unless it is still to be bought. */
function readEntry(listId: string, items: ShoppingItem[]): Entry {
  const { name, waiting, sending } = readTyped(PREFIX + listId)
  const isThere = items.some((item) => item.name === sending && !item.checked)
  const entered = [name, isThere ? null : sending, ...(Array.isArray(waiting) ? waiting : [])]
  const [first = '', ...others] = entered.filter((text) => typeof text === 'string' && text.trim())
  return { name: String(first), waiting: others.map(String), sending: '' }
}

const keepEntry = (listId: string, entry: Entry) =>
  keepTyped(PREFIX + listId, isBlank(entry) ? null : entry)

/** What is being entered, by list. It outlasts the page, as the hub may refuse it later. */
export function keptEntries(itemsOf: (listId: string) => ShoppingItem[]) {
  const entries = reactive(new Map<string, Entry>())
  const readKept = (listId: string) => readEntry(listId, itemsOf(listId))
  // A page that was just loaded may show the lists before it is known whose they are.
  watch(unsavedPlace, () =>
    entries.forEach((entry, listId) => isBlank(entry) && Object.assign(entry, readKept(listId))),
  )
  watch(entries, () => entries.forEach((entry, listId) => keepEntry(listId, entry)))
  onSessionEnd(() => {
    // Nobody else adds what still waits.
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
