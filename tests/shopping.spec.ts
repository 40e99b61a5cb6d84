/*
 * Tries the shopping lists under difficult conditions: two users at once, a slow or unreachable
 * hub, lost responses and a very long list. Faults are set before the key press or tap that sends
 * the request. `hub.faults.hold` returns a function that lets the held request go on, so a test
 * can act while the page is still waiting. An entered item may be in the input field, among the
 * waiting items or on the shopping list itself, and the checks follow it through these places.
 */
import type { Page } from '@playwright/test'
import type { ShoppingList } from '@/organiser/shopping/types'
import { expect, signIn, test } from './hub'

/**
 * Finds a list by its heading. The section is looked up anew on each use, so one constant still
 * works after the list has changed or disappeared.
 */
const card = (page: Page, name: string) =>
  page
    .getByRole('main')
    .locator('section')
    .filter({ has: page.getByRole('heading', { name }) })
/**
 * Not limited to one list, so the name must occur only once on the whole page.
 */
const tick = (page: Page, name: string) => page.getByRole('checkbox', { name })
const confirm = (page: Page, answer: string) =>
  page.getByRole('alertdialog').getByRole('button', { name: answer }).click()

test.use({ viewport: { width: 390, height: 844 }, hasTouch: true })

test('two users edit the same shopping list at the same time', async ({ page, browser, hub }) => {
  await signIn(page, hub)
  await page.goto('/shopping')
  await page.getByRole('button', { name: 'Display options' }).click()
  await page.getByRole('button', { name: 'New List' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('List Name').fill('Picnic')
  await dialog.getByLabel('Share with other users').click()
  await dialog.getByRole('button', { name: 'Create' }).click()
  const here = card(page, 'Picnic')
  const add = async (name: string) => {
    const field = here.getByPlaceholder('Add item...')
    await field.fill(name)
    await here.getByRole('button', { name: 'Add', exact: true }).tap()
    await expect(tick(page, name)).toBeInViewport()
    await expect(field).toHaveValue('')
    // The field keeps the focus, so that the phone's keyboard stays open for the next item.
    await expect(field).toBeFocused()
  }
  await add('Grapes')
  await add('Juice')

  // A context of its own keeps the second user's sign-in apart from the first. It needs the hub's
  // address, so that relative paths like `/shopping` work.
  const context = await browser.newContext({ baseURL: hub.url, serviceWorkers: 'block' })
  const other = await context.newPage()
  await signIn(other, hub, 'ana-maria@home.example')
  await other.goto('/shopping')
  const there = card(other, 'Picnic')
  await expect(there).toContainText('2 remaining')

  // Ticking an item also loads what the other user has added meanwhile.
  await add('Walnuts')
  // The other page still shows only Grapes and Juice. With Walnuts there are three items, and one
  // gets ticked, so two remain. If Walnuts weren't loaded, the page would show one.
  await there.getByText('Grapes').click()
  await expect(there).toContainText('2 remaining')
  await expect(tick(other, 'Grapes')).toBeChecked()
  await expect(tick(other, 'Walnuts')).toBeVisible()

  // If both users tick the same item, it stays ticked.
  await there.getByText('Juice').click()
  await expect(there).toContainText('1 remaining')
  await expect(tick(page, 'Juice')).not.toBeChecked()
  // This page still shows Juice as open, although it is already ticked on the hub. If the tap
  // simply reversed the hub's state, it would untick the item.
  await here.getByText('Juice').tap()
  await expect(tick(page, 'Grapes')).toBeChecked()
  await expect(tick(page, 'Juice')).toBeChecked()
  await expect(here).toContainText('1 remaining')

  await here.getByRole('button', { name: 'Clear checked items' }).click()
  await confirm(page, 'Remove')
  await expect(tick(page, 'Grapes')).toBeHidden()
  await here.getByRole('button', { name: 'Delete list' }).click()
  await confirm(page, 'Delete')
  await expect(here).toBeHidden()
  await context.close()
})

test('items that are entered while the hub is still adding the previous one are added, too', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/shopping')
  const groceries = card(page, 'Groceries')
  const field = groceries.getByPlaceholder('Add item...')
  // The request for Rice hangs until `answer()` is called, so Salt and Mint are entered while it
  // is under way.
  const answer = hub.faults.hold('POST /shopping/groceries/items')
  for (const name of ['Rice', 'Salt', 'Mint']) {
    await field.fill(name)
    await field.press('Enter')
  }
  await field.fill('Lem')
  answer()
  for (const name of ['Rice', 'Salt', 'Mint']) await expect(tick(page, name)).toBeVisible()
  await expect(field).toHaveValue('Lem')
})

test('items entered while offline are kept, and are added when the hub is available again', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  // Starting on another page and following a link gives the history an entry that `goBack` can
  // return to later.
  await page.goto('/notes')
  await page.getByRole('button', { name: 'Menu' }).click()
  await page.getByRole('link', { name: 'Shopping' }).click()
  const groceries = card(page, 'Groceries')
  const field = groceries.getByPlaceholder('Add item...')
  const answer = hub.faults.hold('POST /shopping/groceries/items')
  // Together with the hold above, the first request waits and is then refused. The refused item
  // returns to the field, and the two entered meanwhile keep waiting in their order.
  hub.faults.fail('POST /shopping/groceries/items', 503, { error: 'No way to the hub' })
  for (const name of ['Rice', 'Salt', 'Mint']) {
    await field.fill(name)
    await field.press('Enter')
  }
  answer()
  await confirm(page, 'OK')
  await expect(field).toHaveValue('Rice')
  const waiting = groceries.getByRole('list', { name: 'Waiting to be added to Groceries' })
  await expect(waiting.getByRole('listitem')).toHaveText([/Salt/, /Mint/])
  await page.goBack()
  await expect(field).toBeHidden()
  await page.goForward()
  await expect(field).toHaveValue('Rice')
  // Phones may close a page in the background, even before the hub has responded.
  const isRefused = hub.faults.hold('POST /shopping/groceries/items')
  const refuse = { error: 'No way to the hub' }
  // `Infinity` makes the refusal last until `clear()` is called. Without this argument, a fault is
  // used up by one request.
  hub.faults.fail('POST /shopping/groceries/items', 503, refuse, Infinity)
  await field.press('Enter')
  await expect(field).toHaveValue('')
  // Holds back the answer that says who is signed in. The field is then on the page before the
  // user is known, and the kept text has to be filled in afterwards.
  const person = hub.faults.hold('GET /users/me')
  await page.reload()
  await expect(field).toBeVisible()
  person()
  await expect(field).toHaveValue('Rice')
  await expect(waiting.getByRole('listitem')).toHaveText([/Salt/, /Mint/])
  isRefused()
  // It isn't certain whether the request of the closed page has reached the hub.
  hub.faults.clear()
  await field.press('Enter')
  for (const name of ['Rice', 'Salt', 'Mint']) await expect(tick(page, name)).toBeVisible()
  await expect(waiting).toBeHidden()
  await expect(field).toHaveValue('')
  await page.reload()
  await expect(tick(page, 'Mint')).toBeVisible()
  await expect(field).toHaveValue('')
})

test('while offline, the shopping list stays visible and typed text is kept', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/shopping')
  const groceries = card(page, 'Groceries')
  hub.faults.fail('POST /shopping/items/pasta/toggle', 503, { error: 'No way to the hub' })
  await groceries.getByText('Pasta').tap()
  await expect(page.getByText('“Pasta” could not be changed: No way to the hub')).toBeVisible()
  await expect(tick(page, 'Pasta')).not.toBeChecked()

  hub.faults.fail('POST /shopping/groceries/items', 503, { error: 'No way to the hub' })
  const field = groceries.getByPlaceholder('Add item...')
  const html = page.locator('html')
  // `auto` lets the browser reload the page when it is pulled down, which is fine as long as
  // nothing is typed.
  await expect(html).toHaveCSS('overscroll-behavior-y', 'auto')
  await field.fill('Rice')
  // While something is typed, pulling the page down must not reload it.
  await expect(html).toHaveCSS('overscroll-behavior-y', 'none')
  await groceries.getByRole('button', { name: 'Add', exact: true }).click()
  await confirm(page, 'OK')
  await expect(field).toHaveValue('Rice')
  await expect(tick(page, 'Pasta')).toBeVisible()
})

test('an item that is added again after a lost response exists only once', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/shopping')
  const field = card(page, 'Groceries').getByPlaceholder('Add item...')
  hub.faults.lose('POST /shopping/groceries/items')
  await field.fill('Saffron')
  // The hold delays the loss of the response, so there is time to type Thyme before the error
  // appears.
  const isLost = hub.faults.hold('POST /shopping/groceries/items')
  await field.press('Enter')
  // Meanwhile the next item is typed. Pressing Enter sends it first, and then the lost one again.
  await field.fill('Thyme')
  isLost()
  await confirm(page, 'OK')
  await expect(tick(page, 'Saffron')).toBeVisible()
  await field.press('Enter')
  await expect(tick(page, 'Thyme')).toBeVisible()
  await expect(field).toHaveValue('')
  // One more item gives a second Saffron the chance to show up before the count.
  await field.fill('Basil')
  await field.press('Enter')
  await expect(tick(page, 'Basil')).toBeVisible()
  await expect(tick(page, 'Saffron')).toHaveCount(1)
})

test('a new list is filled from the retailer’s search, and its items go into the retailer’s cart', async ({
  page,
  hub,
}) => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await signIn(page, hub)
  await page.goto('/shopping')
  const dialog = page.getByRole('dialog')
  await page.getByRole('button', { name: 'New List' }).click()
  await dialog.getByLabel('List Name').fill('Breakfast')
  await dialog.getByRole('combobox', { name: 'Store' }).click()
  await page.getByRole('option', { name: 'Mercator' }).click()
  await dialog.getByRole('button', { name: 'Create' }).click()
  await expect(dialog).toBeHidden()
  const breakfast = card(page, 'Breakfast')
  await expect(breakfast).toContainText('0 items')
  await expect(breakfast).toContainText('No items yet')

  await page.getByRole('button', { name: 'Mercator', exact: true }).click()
  await dialog.getByRole('searchbox').fill('kruh')
  await dialog.getByRole('searchbox').press('Enter')
  const bread = dialog.getByRole('listitem').filter({ hasText: 'polbeli' })
  await expect(bread.getByRole('button', { name: 'Add' })).toBeDisabled()
  await dialog.getByRole('combobox', { name: 'List' }).click()
  await page.getByRole('option', { name: 'Breakfast' }).click()
  await bread.getByRole('button', { name: 'Add' }).click()
  await expect(bread.locator('[data-icon="check"]')).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(dialog).toBeHidden()
  await expect(breakfast).toContainText('1 item')

  const cart = breakfast.getByRole('button', { name: 'Add unchecked items to Mercator cart' })
  await cart.click()
  await confirm(page, 'Add')
  await expect(page.getByRole('alertdialog')).toContainText('1 product added to the cart')
  await confirm(page, 'OK')
  // Ticks the only item. No unchecked item is left for the cart, so its button goes away.
  await breakfast.getByRole('checkbox').click()
  await expect(cart).toBeHidden()

  await breakfast.getByPlaceholder('Add item...').fill('Quince')
  // This click leaves the pointer over the button. The bare presses below happen at the same
  // place, since they don't move the pointer the way `click()` would.
  await breakfast.getByRole('button', { name: 'Add', exact: true }).click()
  await expect(breakfast).toContainText('2 items')
  // "Quince" has pushed "Add" down, but a press in the old place still adds the next item.
  await page.keyboard.type('Honey')
  await page.mouse.down()
  await page.mouse.up()
  await expect(breakfast).toContainText('3 items')
  // On an iPhone, typing can move the page up. The same coordinates are then on another button.
  await page.keyboard.type('Jam')
  // Covers the browser's own value to imitate a page that has moved by 60 pixels. The press must
  // then count for the button that is really under the pointer, which raises Quince to 2 and
  // leaves Jam in the field.
  await page.evaluate(() => Object.defineProperty(visualViewport, 'offsetTop', { value: 60 }))
  await page.mouse.down()
  await page.mouse.up()
  await expect(breakfast.getByRole('listitem').filter({ hasText: 'Quince' })).toContainText('2')
  await expect(breakfast.getByPlaceholder('Add item...')).toHaveValue('Jam')

  await breakfast.getByRole('button', { name: 'Delete list' }).click()
  await confirm(page, 'Delete')
  await expect(breakfast).toBeHidden()
})

test('of 1000 items only the visible ones are rendered, but Tab reaches all, and a new one scrolls into view', async ({
  page,
  hub,
}) => {
  // Changes only the response that contains all lists. Requests with a longer path, such as the
  // one that adds an item, go to the hub untouched.
  await page.route('**/api/shopping', async (route) => {
    const response = await route.fetch()
    const lists = (await response.json()) as ShoppingList[]
    const { items } = lists.find(({ name }) => name === 'Groceries')!
    // Each copy gets its own id and name, from 0 to 999, and takes everything else from the first
    // real item.
    const manyItems = Array.from({ length: 1000 }, (_, index) => ({
      ...items[0]!,
      id: `item-${index}`,
      name: `Item ${index}`,
    }))
    items.unshift(...manyItems)
    await route.fulfill({ response, json: lists })
  })
  await signIn(page, hub)
  await page.goto('/shopping')
  const groceries = card(page, 'Groceries')
  // The item is far below the visible part, so it is only expected to be attached. This also waits
  // for the list, because the count on the next line is read just once.
  await expect(groceries.getByText('Item 999', { exact: true })).toBeAttached()
  expect(await groceries.getByRole('checkbox').count()).toBeLessThan(50)

  await groceries.getByRole('checkbox').first().focus()
  // 100 presses go past the fewer than 50 checkboxes that are rendered at first. Waiting for a
  // frame after each press gives the list time to render further items before the focus moves on.
  for (let press = 0; press < 100; press++) {
    await page.keyboard.press('Tab')
    await page.evaluate(() => new Promise(requestAnimationFrame))
  }
  await expect(groceries.getByRole('listitem').locator(':focus')).toBeInViewport()

  const field = groceries.getByPlaceholder('Add item...')
  // Going backwards from the field has to land on the very last item, although the focus was far
  // above it before.
  await field.press('Shift+Tab')
  await expect(groceries.getByRole('listitem').last().locator(':focus')).toBeInViewport()
  await field.fill('Saffron')
  await field.press('Enter')
  await expect(tick(page, 'Saffron')).toBeInViewport({ ratio: 1 })
})

test('a discarded store name is gone when the dialog opens again', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/shopping')
  await page.getByRole('button', { name: 'Display options' }).click()
  const stores = page.getByRole('button', { name: 'Stores' })
  const name = page.getByRole('dialog').getByLabel('Store name')
  await stores.click()
  await name.fill('Bakery')
  // With text in the field, going back asks first instead of closing the dialog at once.
  await page.goBack()
  await confirm(page, 'Discard')
  await expect(name).toBeHidden()
  await stores.click()
  await expect(name).toHaveValue('')
})
