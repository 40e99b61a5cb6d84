// @vitest-environment node
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { confirmSignOut } from '@/core/unsaved'
import { useAuthStore } from '@/core/useAuthStore'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import { setItemCount, fillCart, searchProducts, toggleItem } from './shoppingRequests'
import { useShoppingListsStore } from './useShoppingListsStore'

/**
 * All tests share this store. `beforeEach` signs in and loads the lists and shops again, so a test
 * starts from what the hub has.
 */
let store: ReturnType<typeof useShoppingListsStore>

runHub()
beforeAll(() => {
  store = useShoppingListsStore()
})
beforeEach(async () => {
  await signIn()
  await Promise.all([store.loadLists(), store.loadStores()])
})

/**
 * Look the record up again on each call: `lists` is computed anew after a change, and pending
 * values are put into copies. A record from before a change may still show the old value.
 */
const list = (name = 'Groceries') => store.lists!.find((known) => known.name === name)!
const item = (name: string) => list().items.find((known) => known.name === name)!
const toggleRequests = (id: string) => hub.journal.of(`POST /shopping/items/${id}/toggle`)

test('a tick is shown at once, and after several quick taps the last one counts', async () => {
  const { id } = item('Pasta')
  // The hub's answer waits until `release` is called, so the taps below fall into the time when
  // the first request is under way.
  const release = hub.faults.hold(`POST /shopping/items/${id}/toggle`)
  const taps = [store.tick(item('Pasta'), true)]
  expect(item('Pasta').checked).toBe(true)
  taps.push(store.tick(item('Pasta'), false), store.tick(item('Pasta'), true))
  // The hub hasn't saved the tick yet, so this response lacks it. The item must stay ticked on the
  // screen.
  await store.loadLists()
  expect(item('Pasta').checked).toBe(true)
  release()
  await Promise.all(taps)
  // The second and third tap only replaced the pending value. When the request ends, that value is
  // true again, which is what was just sent, so nothing is left to send.
  expect(toggleRequests(id)).toHaveLength(1)
  await store.loadLists()
  expect(item('Pasta').checked).toBe(true)

  // Here the value that is sent first is false. Afterwards `pending` holds true, which differs, so
  // a second toggle follows: 1 + 2 = 3 requests.
  await Promise.all([store.tick(item('Pasta'), false), store.tick(item('Pasta'), true)])
  expect(toggleRequests(id)).toHaveLength(3)
  await store.loadLists()
  expect(item('Pasta').checked).toBe(true)
})

test('an item that another user has ticked meanwhile isn’t unticked', async () => {
  const { id } = item('Pasta')
  const isChecked = item('Pasta').checked
  // This goes straight to the hub, so the store still shows the old state. `sendTick` reads the
  // hub's state first and finds nothing to do, therefore the only toggle in the journal is this
  // one.
  await toggleItem(id)
  await store.tick(item('Pasta'), !isChecked)
  await store.loadLists()
  expect(item('Pasta').checked).toBe(!isChecked)
  expect(toggleRequests(id)).toHaveLength(1)
})

test('an item that two users tick at the same moment stays ticked', async () => {
  const before = store.lists!
  await toggleItem(item('Cat food').id)
  // Answers the read in `sendTick` with the lists from before the other user's tick. The item
  // seems unticked, so the toggle unticks it. The hub's answer reveals that, and a second toggle
  // ticks it again.
  hub.faults.fail('GET /shopping', 200, before)
  await store.tick(item('Cat food'), true)
  await store.loadLists()
  expect(item('Cat food').checked).toBe(true)
})

test('a refused tick is undone, and the lists stay on the screen', async () => {
  const { id } = item('Butter')
  // The pending value is dropped when the request fails, so the item shows the state in `hubLists`
  // again.
  hub.faults.fail(`POST /shopping/items/${id}/toggle`, 503, { error: 'The hub is busy' })
  await expect(store.tick(item('Butter'), true)).rejects.toThrow('The hub is busy')
  expect(item('Butter').checked).toBe(false)
  // Two failures are needed: one for the read before the toggle, one for the quiet reload after
  // the failed tick.
  hub.faults.fail('GET /shopping', 503, { error: 'No list today' }, 2)
  await expect(store.tick(item('Butter'), true)).rejects.toThrow('No list today')
  await vi.waitFor(() => expect(hub.journal.of('GET /shopping').at(-1)!.status).toBe(503))
  // The one toggle is that of the first attempt. The second attempt failed while reading, before
  // it could toggle anything.
  expect(toggleRequests(id)).toHaveLength(1)
  expect(store.lists).toHaveLength(3)
  // A quiet reload that fails is only logged while there are lists to show.
  expect(store.error).toBe('')
})

test('quick changes of a count end in the last one, and a refused change is undone', async () => {
  const { id } = item('Butter')
  // `change` returns at once if a request for the same item is under way. The loop of the first
  // call then picks up the latest count.
  const taps = [2, 3, 4].map((count) => store.setCount(item('Butter'), count))
  expect(item('Butter').count).toBe(4)
  await Promise.all(taps)
  expect(hub.journal.of(`PATCH /shopping/items/${id}/count`).at(-1)!.body).toEqual({ count: 4 })
  hub.faults.fail(`PATCH /shopping/items/${id}/count`, 500)
  await expect(store.setCount(item('Butter'), 5)).rejects.toThrow()
  expect(item('Butter').count).toBe(4)
})

test('changes of a count by two users are added up, and a count is at least one', async () => {
  const { id } = item('Butter')
  await setItemCount(id, 4)
  await store.loadLists()
  const shown = item('Butter')
  await setItemCount(id, 7)
  // The user saw 4 and chose 6, which is 2 more. The hub has 7 by now, so 7 + 6 - 4 = 9 is saved.
  await store.setCount(shown, 6)
  expect(item('Butter').count).toBe(9)

  await setItemCount(id, 2)
  // The store still shows 9 while the hub has 2. The sum 2 + 5 - 9 = -2 is raised to 1.
  await store.setCount(item('Butter'), 5)
  await store.loadLists()
  expect(item('Butter').count).toBe(1)
})

test('deleting an item updates the list’s total without another request', async () => {
  const before = list()._count!.items
  // Forget the requests of `beforeEach`, which include a load of the lists.
  hub.journal.clear()
  await store.removeItem(item('Bananas'))
  expect(list()._count!.items).toBe(before - 1)
  expect(item('Bananas')).toBeUndefined()
  expect(hub.journal.of('GET /shopping')).toEqual([])
})

test('lists that were requested before a change don’t undo the change', async () => {
  const answer = hub.faults.hold('GET /shopping')
  // The delayed answer still contains the tomatoes, like a response that the hub wrote before the
  // item was deleted.
  hub.faults.fail('GET /shopping', 200, store.lists!)
  const reading = store.loadLists({ quiet: true })
  // This raises `changeCount` while `reading` waits. `loadLists` notices the difference, discards
  // the old answer and reads the lists again.
  await store.removeItem(item('Tomatoes'))
  answer()
  await reading
  expect(item('Tomatoes')).toBeUndefined()
})

test('trying again after a lost response doesn’t add an item or a shop twice', async () => {
  // The hub carries out the request, but its response doesn't arrive, so the caller sees a failure
  // although the item exists.
  hub.faults.lose('POST /shopping/groceries/items')
  await expect(store.addItem('groceries', 'Vinegar')).rejects.toThrow()
  // The reload after a failure isn't awaited by the store, so wait until its result shows.
  await vi.waitFor(() => expect(item('Vinegar')).toBeDefined())
  hub.faults.lose('POST /shopping/stores')
  await expect(store.addStore('Bakery', 'manual')).rejects.toThrow()
  await vi.waitFor(() => expect(store.stores.map(({ name }) => name)).toContain('Bakery'))
  const [milk] = await searchProducts('ovseno')
  hub.faults.lose('POST /shopping/mercator/add-to-list')
  await expect(store.addProduct('groceries', milk!)).rejects.toThrow()
  await vi.waitFor(() => expect(item(milk!.name)).toBeDefined())

  // Products are compared by `productUrl` and typed items by name, in both cases only with
  // unticked items of the same list.
  await store.addProduct('groceries', milk!)
  await store.addItem('groceries', 'Vinegar')
  await store.addStore('Bakery', 'manual')
  await Promise.all([store.loadLists(), store.loadStores()])
  const names = [...list().items, ...store.stores].map(({ name }) => name)
  const added = [milk!.name, 'Vinegar', 'Bakery']
  // The names aren't made unique, so a second Vinegar or Bakery would make the arrays differ.
  expect(names.filter((name) => added.includes(name)).sort()).toEqual(added.sort())
})

test('deleting a list drops what was typed into it, so signing out doesn’t warn about it', async () => {
  await store.createList({ name: 'Party', shared: false, storeId: null })
  await vi.waitFor(() => expect(list('Party')).toBeDefined())
  const { id } = list('Party')
  store.itemDraftOf(id).name = 'Balloons'
  store.itemDraftOf('groceries').name = 'Tea'
  // Vue runs watchers after the current code by default, so give them a tick to notice what was
  // typed.
  await nextTick()
  await store.deleteList(id)
  await vi.waitFor(() => expect(store.lists!.map((known) => known.id)).not.toContain(id))
  // Only the draft of the deleted list is gone. The draft of a list that still exists must survive
  // the reload.
  expect([store.itemDraftOf(id).name, store.itemDraftOf('groceries').name]).toEqual(['', 'Tea'])
  // Clear the other draft too, otherwise it would be a reason to warn.
  store.itemDraftOf('groceries').name = ''
  await nextTick()
  expect(await confirmSignOut('hub')).toBe(true)
})

test('only the online shop is created with an address, and deleting a shop keeps its lists', async () => {
  await store.addStore('Corner shop', 'manual')
  await store.addStore('Online', 'mercator')
  const [manual, online] = hub.journal.of('POST /shopping/stores')
  expect(manual!.body).toEqual({ name: 'Corner shop', apiType: 'manual' })
  expect(online!.body).toMatchObject({ url: expect.stringMatching(/^https:/) })

  expect(list('Workshop').store!.name).toBe('Hardware store')
  await store.deleteStore('hardware')
  // `deleteStore` waits for the shops but not for the lists, so their new state comes a little
  // later.
  await vi.waitFor(() => expect(list('Workshop').store).toBeNull())
})

test('the search text is sent to the online shop unchanged', async () => {
  const found = await searchProducts(' mleko & ')
  expect(found).toEqual([])
  // The spaces at both ends are kept. The typed ampersand must arrive as %26, otherwise it would
  // end the parameter `q`.
  expect(hub.journal.of('GET /shopping/mercator/search')[0]!.path).toContain('q=%20mleko%20%26%20&')
  expect(await searchProducts('mleko')).toHaveLength(3)
  // An answer without a message leads to the fallback text.
  hub.faults.fail('POST /shopping/mercator/cart-from-list', 200, {})
  expect(await fillCart('groceries')).toBe('Done')
})

test('invalid records and failed requests don’t empty the lists', async () => {
  // Null and 7 aren't records and are dropped. List `a` gets an empty name and no items, and the
  // count 0 of the salt becomes 1.
  const lists = [null, { id: 'a' }, { id: 'b', items: [7, { id: 'x', name: 'Salt', count: 0 }] }]
  hub.faults.fail('GET /shopping', 200, lists)
  await store.loadLists()
  expect(store.lists).toMatchObject([
    { id: 'a', name: '', items: [] },
    { id: 'b', items: [{ name: 'Salt', checked: false, count: 1 }] },
  ])
  // Unlike a quiet reload, this one reports the failure in `error`, but the two lists from before
  // stay.
  hub.faults.fail('GET /shopping', 500, { error: 'Out of order' })
  await store.loadLists()
  expect(store.error).toBe('Out of order')
  expect(store.lists).toHaveLength(2)
})

test('after signing out, the next user doesn’t see the previous user’s lists', async () => {
  expect(store.lists!.map(({ name }) => name)).not.toContain('Anna’s birthday')
  useAuthStore().logout()
  // The end of the session sets `hubLists` to null, for which the computed `lists` gives
  // undefined.
  expect(store.lists).toBeUndefined()
  await signIn('jonas@home.example')
  await store.loadLists()
  expect(store.lists!.map(({ name }) => name)).toEqual(['Groceries', 'Saturday market'])
  await expect(store.deleteList('groceries')).rejects.toThrow('not allowed')
})
