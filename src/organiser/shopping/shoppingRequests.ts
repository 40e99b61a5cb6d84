/*
 * Turns each shopping action into a hub request and the hub's answers into records of the expected
 * shape. An answer that isn't an array counts as empty, and missing fields get defaults, so the
 * store can use lists and items without checking them. Nothing is remembered here: avoiding
 * duplicates, combining quick changes and reloading are up to the store, which calls these
 * functions.
 */
import { apiPath } from '@/core/apiPath'
import { parseRecords, isRecord } from '@/core/parseRecords'
import { publicServices } from '@/core/publicServices'
import { apiDelete, apiJson, apiSend } from '@/core/transport'
import type {
  NewList,
  NewStore,
  RetailerProduct,
  ShoppingItem,
  ShoppingList,
  ShoppingStore,
} from './types'

/*
 * The requests to the hub for shopping lists and for the online shop, which only the hub can
 * access.
 */

const listOrEmpty = (answer: unknown) => (Array.isArray(answer) ? answer : [])

export async function readLists(): Promise<ShoppingList[]> {
  const lists = parseRecords<ShoppingList>(listOrEmpty(await apiJson('/shopping')), 'id', {
    name: '',
    shared: false,
    items: [],
  })
  // The step before handles only the lists themselves, so the items inside them are parsed
  // separately.
  return lists.map((list) => ({ ...list, items: itemsOf(list) }))
}

/**
 * A missing count becomes 1, and so does a count below 1: 0 gives max(1, 0) = 1.
 */
const itemsOf = ({ items }: ShoppingList) =>
  parseRecords<ShoppingItem>(items, 'id', { name: '', checked: false, count: 1 }).map((item) => ({
    ...item,
    count: Math.max(1, item.count),
  }))

export const readStores = async () =>
  parseRecords<ShoppingStore>(listOrEmpty(await apiJson('/shopping/stores/list')), 'id', {
    name: '',
    apiType: 'manual',
  })

export const createList = (list: NewList) => apiSend('POST', '/shopping', list)
export const deleteList = (id: string) => apiDelete(apiPath`/shopping/${id}`)
export const clearChecked = (listId: string) =>
  apiSend('POST', apiPath`/shopping/${listId}/clear-checked`)

export const addItem = (listId: string, name: string) =>
  apiSend('POST', apiPath`/shopping/${listId}/items`, { name })
/** Ticks an item, or unticks it if it is ticked. The API can't set a certain state. */
export const toggleItem = (id: string) =>
  apiSend<Partial<ShoppingItem> | null>('POST', apiPath`/shopping/items/${id}/toggle`)
/**
 * Sets the count itself, not a difference. The store therefore reads the hub's count first and
 * adds the user's change to it.
 */
export const setItemCount = (id: string, count: number) =>
  apiSend('PATCH', apiPath`/shopping/items/${id}/count`, { count })
export const deleteItem = (id: string) => apiDelete(apiPath`/shopping/items/${id}`)

/**
 * For a manual shop `url` is undefined, and JSON leaves such a field out of the body.
 */
export const addStore = ({ name, apiType }: NewStore) =>
  apiSend('POST', '/shopping/stores', {
    name,
    apiType,
    url: apiType === 'mercator' ? publicServices.groceryShop : undefined,
  })
export const deleteStore = (id: string) => apiDelete(apiPath`/shopping/stores/${id}`)

/**
 * `apiPath` encodes the text, so it can be passed as typed. The records are identified by
 * `productUrl`, because a product has no `id`.
 */
export async function searchProducts(text: string): Promise<RetailerProduct[]> {
  const answer = await apiJson(apiPath`/shopping/mercator/search?q=${text}&limit=20`)
  const products = isRecord(answer) ? listOrEmpty(answer.products) : []
  return parseRecords<RetailerProduct>(products, 'productUrl', { name: '' })
}
export const addProduct = (listId: string, { productUrl, name }: RetailerProduct) =>
  apiSend('POST', '/shopping/mercator/add-to-list', { listId, productUrl, name, count: 1 })

/** Puts a list's products into the online shop's cart. Returns the hub's message for the user. */
export async function fillCart(listId: string): Promise<string> {
  const answer = await apiSend(
    'POST',
    '/shopping/mercator/cart-from-list',
    { listId },
    { slow: true },
  )
  // An empty message or one that isn't text is replaced, so the user always gets something to
  // read.
  const message = isRecord(answer) ? answer.message : null
  return typeof message === 'string' && message ? message : 'Done'
}
