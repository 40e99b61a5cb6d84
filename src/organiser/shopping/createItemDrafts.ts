import { reactive, watch } from 'vue'
import { onSessionEnd } from '@/core/session'
import { saveDraft, readDraft, draftNames, unsavedKeyPrefix } from '@/core/unsaved'
import type { ShoppingItem, ShoppingList } from './types'

/**
 * The items that are being added to a list. They are kept on this device until the hub has them,
 * because shops often have no reception.
 */
interface ItemDraft {
  name: string
  /** Items that are sent after the current one, in this order. */
  waiting: string[]
  /** The item whose request is under way. */
  sending: string
}

const PREFIX = 'list-'

const isBlank = ({ name, waiting, sending }: ItemDraft) =>
  !name.trim() && waiting.length === 0 && !sending

/**
 * Restores what was typed before the page was closed. If an item was being sent at that time and is
 * on the list now, it isn't restored, because it would be added twice.
 */
function readItemDraft(listId: string, items: ShoppingItem[]): ItemDraft {
  const { name, waiting, sending } = readDraft(PREFIX + listId)
  const isThere = items.some((item) => item.name === sending && !item.checked)
  const unsentItems = [name, isThere ? null : sending, ...(Array.isArray(waiting) ? waiting : [])]
  const [firstItem = '', ...otherItems] = unsentItems.filter(
    (text) => typeof text === 'string' && text.trim(),
  )
  return { name: String(firstItem), waiting: otherItems.map(String), sending: '' }
}

const storeItemDraft = (listId: string, entry: ItemDraft) =>
  saveDraft(PREFIX + listId, isBlank(entry) ? null : entry)

/**
 * The items that are being added, by the list's id. They survive a reload, and stay until the hub
 * has accepted them.
 */
export function createItemDrafts(itemsOf: (listId: string) => ShoppingItem[]) {
  const itemDrafts = reactive(new Map<string, ItemDraft>())
  const readStoredDraft = (listId: string) => readItemDraft(listId, itemsOf(listId))
  // The storage key contains the user's id. After a reload the lists can be shown before the user
  // is known, so restore the items when the key changes.
  watch(unsavedKeyPrefix, () =>
    itemDrafts.forEach(
      (entry, listId) => isBlank(entry) && Object.assign(entry, readStoredDraft(listId)),
    ),
  )
  watch(itemDrafts, () => itemDrafts.forEach((entry, listId) => storeItemDraft(listId, entry)))
  onSessionEnd(() => {
    // `ShoppingListCard` may still be sending this queue. Empty it, otherwise the remaining items
    // would be sent in the next user's name.
    for (const { waiting } of itemDrafts.values()) waiting.length = 0
    itemDrafts.clear()
  })

  function itemDraftOf(listId: string): ItemDraft {
    if (!itemDrafts.has(listId)) itemDrafts.set(listId, readStoredDraft(listId))
    return itemDrafts.get(listId)!
  }

  /** Drops what was typed into lists that have been deleted, because no page shows it any more. */
  function dropDeleted(lists: ShoppingList[]) {
    const names = new Set(draftNames().filter((name) => name.startsWith(PREFIX)))
    for (const listId of itemDrafts.keys()) names.add(PREFIX + listId)
    for (const { id } of lists) names.delete(PREFIX + id)
    for (const name of names) {
      itemDrafts.delete(name.slice(PREFIX.length))
      saveDraft(name, null)
    }
  }

  return { itemDraftOf, dropDeleted }
}
