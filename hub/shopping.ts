/*
 * Registers the HTTP routes for shopping lists, their items and stores, a product search, and
 * drawn pictures of groceries. The state is two arrays, `lists` and `stores`, which are filled
 * when `shopping` runs and then changed in memory by the handlers. Requests that name a list or an
 * item look it up through `visibleLists`, so a private list of somebody else answers like one that
 * doesn't exist. Whole lists leave the hub through `toResponse`, which hides the owner.
 */
import { randomUUID } from 'node:crypto'
import type { ShoppingItem, ShoppingList, ShoppingStore } from '@/organiser/shopping/types'
import { drawGroceries } from './home/drawings/groceries'
import {
  listsOfHome,
  productPicture,
  products,
  productUrl,
  productItem,
  storesOfHome,
  type StoredList,
} from './home/groceries'
import type { Hub } from './hub'
import {
  allow,
  bodyOf,
  find,
  flagOf,
  HubError,
  numberIn,
  textOf,
  type RequestContext,
} from './http'

/**
 * The highest count of one item, both when a product is added and when the count is changed later.
 */
const MAX_COUNT = 999

/**
 * Shopping lists. Users see their own and those that others share. The online shop is simulated.
 */
export function shopping({ api, files }: Hub) {
  // Not a constant, because deleting a list replaces the whole array.
  let lists = listsOfHome()
  const stores = storesOfHome()

  // Filters anew on each call, so it reads the current array even after a deletion has replaced
  // it.
  const visibleLists = (call: RequestContext) =>
    lists.filter(({ shared, ownerId }) => shared || ownerId === ownerIdOf(call))
  // `find` must throw when nothing matches, since the callers use the result without a check.
  const listOf = (call: RequestContext, id: unknown) => find(visibleLists(call), String(id), 'List')

  /** Returns the item whose id is in the path, and the list that contains the item. */
  function itemOf(call: RequestContext): { list: StoredList; item: ShoppingItem } {
    const id = call.req.param('id') ?? ''
    // Searches only the lists that the caller may see. The id of an item in a hidden list
    // therefore gives the same 404 as an unknown id.
    const list = visibleLists(call).find(({ items }) => items.some((item) => item.id === id))
    if (!list) throw new HubError(404, 'Item not found')
    return { list, item: find(list.items, id, 'Item') }
  }

  // Takes out `ownerId` and adds two derived fields. They are worked out for each response, so the
  // count can't differ from the items. `store` is null if the list has no store.
  function toResponse({ ownerId: _, ...list }: StoredList): ShoppingList {
    const store = stores.find(({ id }) => id === list.storeId)
    return {
      ...list,
      store: store ? { name: store.name, apiType: store.apiType } : null,
      _count: { items: list.items.length },
    }
  }

  api.get('/shopping', (call) => call.json(visibleLists(call).map(toResponse)))
  api.post('/shopping', async (call) => {
    const body = await bodyOf(call)
    // A missing or null `storeId` makes a list without a store. Any other id has to belong to a
    // known store, and this is checked before the list is created.
    const storeId = body.storeId ? find(stores, String(body.storeId), 'Store').id : null
    const list: StoredList = {
      id: randomUUID(),
      ownerId: ownerIdOf(call),
      name: textOf(body, 'name').trim(),
      shared: flagOf(body, 'shared'),
      storeId,
      items: [],
    }
    lists.push(list)
    return call.json(toResponse(list), 201)
  })

  api.get('/shopping/stores/list', (call) => call.json(stores))
  api.post('/shopping/stores', async (call) => {
    allow(call, 'resident')
    const body = await bodyOf(call)
    const { apiType } = body
    if (apiType !== 'manual' && apiType !== 'mercator') {
      throw new HubError(400, 'apiType must be manual or mercator')
    }
    const name = textOf(body, 'name')
    // Only a mercator store needs a URL. One that is sent for a manual store is ignored, and null
    // is stored.
    const url = apiType === 'mercator' ? textOf(body, 'url') : null
    const store: ShoppingStore = { id: randomUUID(), name, apiType, url }
    stores.push(store)
    return call.json(store, 201)
  })
  api.delete('/shopping/stores/:id', (call) => {
    allow(call, 'resident')
    const store = find(stores, call.req.param('id'), 'Store')
    stores.splice(stores.indexOf(store), 1)
    // Lists refer to their store by id. The id is cleared in all lists, including those hidden
    // from the caller, so that none keeps the id of a deleted store.
    for (const list of lists) if (list.storeId === store.id) list.storeId = null
    return call.json({ success: true })
  })

  api.get('/shopping/mercator/search', (call) => {
    const { q = '', limit } = call.req.query()
    // `filter(Boolean)` drops the empty strings that `split` leaves at the ends: " Oat  milk "
    // becomes "oat" and "milk". Without it, a query of spaces would pass the next check and match
    // all products.
    const words = q.toLowerCase().split(/\s+/).filter(Boolean)
    if (words.length === 0) throw new HubError(400, 'q is required')
    // All words must occur in the name, but in any order and also as parts of words. "milk oat"
    // finds "Oat milk", and so does "mil".
    const matchingProducts = products.filter(({ name }) =>
      words.every((word) => name.toLowerCase().includes(word)),
    )
    return call.json({
      products: matchingProducts.slice(0, Number(limit) || 20).map((product) => ({
        name: product.name,
        price: product.price,
        imageUrl: productPicture(product),
        productUrl: productUrl(product),
      })),
    })
  })
  api.post('/shopping/mercator/add-to-list', async (call) => {
    const body = await bodyOf(call)
    // `items` is the list's own array, so the push below changes the stored list. Nothing is
    // awaited in between, so clearing checked items can't swap the array meanwhile.
    const { items } = listOf(call, body.listId)
    const count = numberIn(body, 'count', 1, MAX_COUNT)
    const product = products.find((item) => productUrl(item) === body.productUrl)
    if (!product) throw new HubError(404, 'The shop does not sell this')
    // `id` and `count` come after the spread so that they win over fields of the same name. Adding
    // a product twice gives two items, each with its own id.
    items.push({ ...productItem(product), id: randomUUID(), count })
    return call.json({ success: true }, 201)
  })
  api.post('/shopping/mercator/cart-from-list', async (call) => {
    const { items, storeId } = listOf(call, (await bodyOf(call)).listId)
    // A list without a store gives undefined here, which also ends in the 409.
    if (stores.find(({ id }) => id === storeId)?.apiType !== 'mercator') {
      throw new HubError(409, 'This list belongs to no online shop')
    }
    // Skips items that are checked off or have no product URL, such as those typed in by name. Of
    // five items with one checked and two others typed in, two are counted. The list itself stays
    // unchanged.
    const itemsToBuy = items.filter(({ checked, productUrl }) => !checked && productUrl)
    const kinds = itemsToBuy.length === 1 ? 'product' : 'products'
    return call.json({ message: `${itemsToBuy.length} ${kinds} added to the cart` })
  })

  api.post('/shopping/items/:id/toggle', (call) => {
    const { item } = itemOf(call)
    item.checked = !item.checked
    return call.json(item)
  })
  api.patch('/shopping/items/:id/count', async (call) => {
    const { item } = itemOf(call)
    item.count = numberIn(await bodyOf(call), 'count', 1, MAX_COUNT)
    return call.json(item)
  })
  api.delete('/shopping/items/:id', (call) => {
    const { list, item } = itemOf(call)
    list.items.splice(list.items.indexOf(item), 1)
    return call.json({ success: true })
  })

  api.delete('/shopping/:id', (call) => {
    const list = listOf(call, call.req.param('id'))
    // Seeing a shared list isn't enough to delete it. For anyone but the owner, `allow` decides,
    // and no role is named for it here.
    if (list.ownerId !== ownerIdOf(call)) allow(call)
    lists = lists.filter((other) => other !== list)
    return call.json({ success: true })
  })
  api.post('/shopping/:id/items', async (call) => {
    const { items } = listOf(call, call.req.param('id'))
    const name = textOf(await bodyOf(call), 'name')
    const item = { id: randomUUID(), name, checked: false, count: 1 }
    items.push(item)
    return call.json(item, 201)
  })
  api.post('/shopping/:id/clear-checked', (call) => {
    const list = listOf(call, call.req.param('id'))
    list.items = list.items.filter(({ checked }) => !checked)
    return call.json({ success: true })
  })

  files.get('/pictures/groceries/:id', (call) => {
    const drawing = drawGroceries(call.req.param('id'))
    if (!drawing) throw new HubError(404, 'There is no picture')
    return call.body(drawing, 200, { 'Content-Type': 'image/svg+xml' })
  })
}

/** Returns the id of the user or wall panel. Panels can have lists of their own. */
const ownerIdOf = (call: RequestContext) => call.get('user')?.id ?? call.get('panelId') ?? ''
