import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { latestWins } from '@/core/async'
import { createOnce } from '@/core/createOnce'
import { onSessionEnd } from '@/core/session'
import { createPendingValues } from './createPendingValues'
import { createItemDrafts } from './createItemDrafts'
import * as requests from './shoppingRequests'
import type {
  NewList,
  NewStore,
  RetailerProduct,
  ShoppingItem,
  ShoppingList,
  ShoppingStore,
} from './types'

/**
 * The household's shopping lists and shops. The hub sends no event when another user changes them,
 * so they are reloaded after most changes.
 */
export const useShoppingListsStore = defineStore('shoppingLists', () => {
  /** The lists as the hub last returned them, or null until they are loaded. */
  const hubLists = ref<ShoppingList[] | null>(null)
  const stores = ref<ShoppingStore[]>([])
  const error = ref('')
  const latestLists = latestWins()
  const latestStores = latestWins()
  /**
   * Counts the changes that are made in `hubLists` on this device. If the count grows while
   * `loadLists` waits for a response, the response may be outdated.
   */
  let changeCount = 0

  const ticks = createPendingValues(sendTick)
  const counts = createPendingValues(sendCount)

  const lists = computed(() =>
    hubLists.value?.map((list) => ({ ...list, items: list.items.map(withPendingValues) })),
  )
  function withPendingValues(item: ShoppingItem): ShoppingItem {
    const { id, checked, count } = item
    if (!ticks.pending.has(id) && !counts.pending.has(id)) return item
    return {
      ...item,
      checked: ticks.pending.get(id) ?? checked,
      count: counts.pending.get(id) ?? count,
    }
  }

  const readItem = async (id: string) =>
    (await requests.readLists()).flatMap(({ items }) => items).find((item) => item.id === id)

  /**
   * Ticks or unticks an item. The hub can only toggle, so first read the current state: another
   * user may have ticked it already.
   */
  async function sendTick(id: string, checked: boolean) {
    if ((await readItem(id))?.checked === checked) return checked
    const toggledItem = await requests.toggleItem(id)
    // If another user has toggled the item at the same moment, this request has toggled it back. So
    // toggle the item once more.
    if (toggledItem?.checked === !checked) await requests.toggleItem(id)
    return checked
  }

  /**
   * Saves an item's count. Another user may have changed it meanwhile, so add the difference to the
   * hub's current count.
   */
  async function sendCount(id: string, count: number, oldCount: number) {
    const hubCount = (await readItem(id))?.count ?? oldCount
    const newCount = Math.max(1, hubCount + count - oldCount)
    if (newCount !== hubCount) await requests.setItemCount(id, newCount)
    return newCount
  }

  /**
   * Loads the lists. Doesn't throw: after a failure `error` has the message, and the old lists
   * stay. With `quiet`, the failure is only logged if there are lists to show.
   */
  async function loadLists({ quiet = false } = {}) {
    const isLatest = latestLists()
    const oldChangeCount = changeCount
    if (!quiet) error.value = ''
    try {
      const answer = await requests.readLists()
      if (!isLatest()) return
      // If the lists were changed on this device during the request, the response may be outdated.
      // So load the lists again.
      if (oldChangeCount !== changeCount) return await loadLists({ quiet })
      hubLists.value = answer
      dropDeleted(answer)
      error.value = ''
    } catch (reason) {
      console.error('Error loading lists:', reason)
      if (!isLatest() || (quiet && hubLists.value)) return
      error.value = (reason as Error).message || 'Failed to load shopping lists'
    }
  }
  async function loadStores() {
    const isLatest = latestStores()
    try {
      const answer = await requests.readStores()
      if (isLatest()) stores.value = answer
    } catch (reason) {
      console.error('Error loading stores:', reason)
    }
  }

  function changeItem(id: string, change: Partial<ShoppingItem>) {
    changeCount++
    const items = hubLists.value?.flatMap((list) => list.items)
    Object.assign(items?.find((item) => item.id === id) ?? {}, change)
  }

  const tick = ({ id }: ShoppingItem, checked: boolean) =>
    ticks
      .change(id, checked, !checked, (value) => changeItem(id, { checked: value }))
      .finally(() => void loadLists({ quiet: true }))

  const setCount = ({ id, count: shownCount }: ShoppingItem, count: number) =>
    counts
      .change(id, count, shownCount, (value) => changeItem(id, { count: value }))
      .catch(reloadAndRaise)

  const removeItem = ({ id }: ShoppingItem) =>
    requests.deleteItem(id).then(() => removeFromLists(id), reloadAndRaise)
  function removeFromLists(id: string) {
    changeCount++
    for (const list of hubLists.value ?? []) {
      const remainingItems = list.items.filter((item) => item.id !== id)
      if (list._count) list._count.items -= list.items.length - remainingItems.length
      list.items = remainingItems
    }
  }

  function reloadAndRaise(reason: unknown): never {
    void loadLists()
    throw reason
  }

  async function reloadAfter(request: Promise<unknown>) {
    try {
      await request
    } catch (reason) {
      // The hub may have made the change although the response got lost, so reload the lists.
      void loadLists({ quiet: true })
      throw reason
    }
    void loadLists()
  }

  const itemsIn = (lists: ShoppingList[] | null, listId: string) =>
    lists?.find(({ id }) => id === listId)?.items ?? []
  const { itemDraftOf, dropDeleted } = createItemDrafts((listId) => itemsIn(hubLists.value, listId))

  interface NewItem {
    listId: string
    name: string
    /** Set for products of the online shop. */
    productUrl?: string
  }
  const itemsWithListId = (lists: ShoppingList[]) =>
    lists.flatMap(({ id: listId, items }) => items.map((item) => ({ ...item, listId })))
  const addItemOnce = createOnce<NewItem, ShoppingItem & { listId: string }, unknown>({
    existing: () => itemsWithListId(hubLists.value ?? []),
    read: async () => itemsWithListId(await requests.readLists()),
    isSame: (item, { listId, name, productUrl }) =>
      item.listId === listId &&
      !item.checked &&
      (productUrl ? item.productUrl === productUrl : item.name === name),
    create: ({ listId, name, productUrl }) =>
      productUrl
        ? requests.addProduct(listId, { name, productUrl })
        : requests.addItem(listId, name),
  })

  const createList = createOnce<NewList, ShoppingList, unknown>({
    existing: () => hubLists.value ?? [],
    read: requests.readLists,
    create: requests.createList,
  })
  const createStore = createOnce<NewStore, ShoppingStore, unknown>({
    existing: () => stores.value,
    read: requests.readStores,
    create: requests.addStore,
  })

  onSessionEnd(() => {
    latestLists.drop()
    latestStores.drop()
    hubLists.value = null
    stores.value = []
    error.value = ''
  })

  return {
    lists,
    stores,
    error,
    loadLists,
    loadStores,
    itemDraftOf,
    tick,
    setCount,
    removeItem,
    createList: (list: NewList) => reloadAfter(createList(list)),
    deleteList: (id: string) => reloadAfter(requests.deleteList(id)),
    addItem: (listId: string, name: string) => reloadAfter(addItemOnce({ listId, name })),
    clearChecked: (listId: string) => reloadAfter(requests.clearChecked(listId)),
    addProduct: (listId: string, { name, productUrl }: RetailerProduct) =>
      reloadAfter(addItemOnce({ listId, name, productUrl })),
    async addStore(name: string, apiType: ShoppingStore['apiType']) {
      await createStore({ name, apiType }).finally(() => void loadStores())
    },
    async deleteStore(id: string) {
      await requests.deleteStore(id)
      await loadStores()
      void loadLists()
    },
  }
})
