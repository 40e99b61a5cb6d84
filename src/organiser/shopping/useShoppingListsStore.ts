import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { latestWins } from '@/core/async'
import { createOnce } from '@/core/createOnce'
import { onSessionEnd } from '@/core/session'
import { choices } from './choices'
import { keptEntries } from './keptEntries'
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
  /** The lists as the hub last returned them, or null before that. */
  const sent = ref<ShoppingList[] | null>(null)
  const stores = ref<ShoppingStore[]>([])
  const error = ref('')
  const latestLists = latestWins()
  const latestStores = latestWins()
  /** Counts the changes that were made directly in `sent`. */
  let changes = 0

  const ticks = choices(sendTick)
  const counts = choices(sendCount)

  const lists = computed(() =>
    sent.value?.map((list) => ({ ...list, items: list.items.map(asChosen) })),
  )
  function asChosen(item: ShoppingItem): ShoppingItem {
    const { id, checked, count } = item
    if (!ticks.chosen.has(id) && !counts.chosen.has(id)) return item
    return {
      ...item,
      checked: ticks.chosen.get(id) ?? checked,
      count: counts.chosen.get(id) ?? count,
    }
  }

  const itemNow = async (id: string) =>
    (await requests.readLists()).flatMap(({ items }) => items).find((item) => item.id === id)

  /**
   * Ticks or unticks an item. The hub can only toggle, so first read the current state: another
   * user may have ticked it already.
   */
  async function sendTick(id: string, checked: boolean) {
    if ((await itemNow(id))?.checked === checked) return checked
    const flipped = await requests.toggleItem(id)
    // If another user ticked it at the same moment, the second request has unticked it. Toggle it
    // once more.
    if (flipped?.checked === !checked) await requests.toggleItem(id)
    return checked
  }

  /**
   * Saves an item's count. Another user may have changed it meanwhile, so add the difference to the
   * hub's current count.
   */
  async function sendCount(id: string, count: number, before: number) {
    const held = (await itemNow(id))?.count ?? before
    const sum = Math.max(1, held + count - before)
    if (sum !== held) await requests.countItem(id, sum)
    return sum
  }

  /**
   * Loads the lists. Doesn't throw: after a failure `error` has the message, and the old lists
   * stay. With `quiet`, the failure is only logged if there are lists to show.
   */
  async function loadLists({ quiet = false } = {}) {
    const isLatest = latestLists()
    const before = changes
    if (!quiet) error.value = ''
    try {
      const answer = await requests.readLists()
      if (!isLatest()) return
      // The list was changed here during the request, so the response may be outdated.
      if (before !== changes) return await loadLists({ quiet })
      sent.value = answer
      dropDeleted(answer)
      error.value = ''
    } catch (reason) {
      console.error('Error loading lists:', reason)
      if (!isLatest() || (quiet && sent.value)) return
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

  function keep(id: string, change: Partial<ShoppingItem>) {
    changes++
    const items = sent.value?.flatMap((list) => list.items)
    Object.assign(items?.find((item) => item.id === id) ?? {}, change)
  }

  const tick = ({ id }: ShoppingItem, checked: boolean) =>
    ticks
      .choose(id, checked, !checked, (value) => keep(id, { checked: value }))
      .finally(() => void loadLists({ quiet: true }))

  const setCount = ({ id, count: shown }: ShoppingItem, count: number) =>
    counts.choose(id, count, shown, (value) => keep(id, { count: value })).catch(reloadAndRaise)

  const removeItem = ({ id }: ShoppingItem) =>
    requests.deleteItem(id).then(() => takeOut(id), reloadAndRaise)
  function takeOut(id: string) {
    changes++
    for (const list of sent.value ?? []) {
      const rest = list.items.filter((item) => item.id !== id)
      if (list._count) list._count.items -= list.items.length - rest.length
      list.items = rest
    }
  }

  function reloadAndRaise(reason: unknown): never {
    void loadLists()
    throw reason
  }

  async function thenLoad(request: Promise<unknown>) {
    try {
      await request
    } catch (reason) {
      // The hub may have made the change although the response got lost.
      void loadLists({ quiet: true })
      throw reason
    }
    void loadLists()
  }

  const itemsIn = (lists: ShoppingList[] | null, listId: string) =>
    lists?.find(({ id }) => id === listId)?.items ?? []
  const { entryOf, dropDeleted } = keptEntries((listId) => itemsIn(sent.value, listId))

  interface Wanted {
    listId: string
    name: string
    /** Set for products of the online shop. */
    productUrl?: string
  }
  const itemsOf = (lists: ShoppingList[]) =>
    lists.flatMap(({ id: listId, items }) => items.map((item) => ({ ...item, listId })))
  const addWanted = createOnce<Wanted, ShoppingItem & { listId: string }, unknown>({
    before: () => itemsOf(sent.value ?? []),
    read: async () => itemsOf(await requests.readLists()),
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
    before: () => sent.value ?? [],
    read: requests.readLists,
    create: requests.createList,
  })
  const createStore = createOnce<NewStore, ShoppingStore, unknown>({
    before: () => stores.value,
    read: requests.readStores,
    create: requests.addStore,
  })

  onSessionEnd(() => {
    latestLists.drop()
    latestStores.drop()
    sent.value = null
    stores.value = []
    error.value = ''
  })

  return {
    lists,
    stores,
    error,
    loadLists,
    loadStores,
    entryOf,
    tick,
    setCount,
    removeItem,
    createList: (list: NewList) => thenLoad(createList(list)),
    deleteList: (id: string) => thenLoad(requests.deleteList(id)),
    addItem: (listId: string, name: string) => thenLoad(addWanted({ listId, name })),
    clearChecked: (listId: string) => thenLoad(requests.clearChecked(listId)),
    addProduct: (listId: string, { name, productUrl }: RetailerProduct) =>
      thenLoad(addWanted({ listId, name, productUrl })),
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
