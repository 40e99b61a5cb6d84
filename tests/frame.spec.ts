/*
 * Tests what surrounds the pages: the menu, the drawers for status and account, titles, theme,
 * notices and signing out. Where the layout matters, a test sets the size of the window before it
 * visits the page, and checks the width of the main area as what the menu and a pinned drawer
 * leave over. `hub.faults.hold` keeps an answer back until the function it returns is called, so a
 * test can look at the page, or leave it, in the meantime.
 */
import type { Page } from '@playwright/test'
import axe, { type AxeResults } from 'axe-core'
import { pairPanel } from '../scripts/browser'
import { expect, signIn, test } from './hub'

const phone = { width: 390, height: 844 }
const tablet = { width: 1280, height: 800 }

const statusButton = (page: Page) => page.getByRole('button', { name: 'System Status' })
const accountButton = (page: Page) => page.getByRole('button', { name: 'Account', exact: true })
const drawer = (page: Page, name: string) => page.locator(`aside[aria-label="${name}"]`)

test('the status button shows problems on every page and leads to their devices', async ({
  page,
  hub,
}) => {
  await page.setViewportSize(phone)
  await signIn(page, hub)
  // The answer has to be held before the page is opened. Otherwise the unknown state could be over
  // before the test looks at it.
  const tellStatus = hub.faults.hold('GET /devices/status-values')
  await page.goto('/devices')
  const sign = (name: string) => statusButton(page).locator(`[data-icon=${name}]`)
  // Until the hub has responded, the status is shown as unknown.
  await expect(sign('help')).toBeVisible()
  await statusButton(page).click()
  const panel = drawer(page, 'System Status')
  await expect(panel).toContainText('Front door locked')
  // While the answer is missing, the panel may show what it knows already, but it must not claim
  // that all is well.
  await expect(panel).not.toContainText(/All (clear|systems normal)/)
  tellStatus()
  await expect(panel).toContainText('All clear')
  await expect(sign('check_circle')).toBeVisible()
  await panel.getByRole('button', { name: 'Close' }).click()
  hub.home.setValue('utility-leak', 'state', true)
  await expect(statusButton(page)).toHaveText('2')

  await statusButton(page).click()
  await expect(panel).toHaveCSS('width', '390px')
  // The leak is an error, not a warning, so this filter has nothing to show although there is a
  // problem.
  await panel.getByRole('button', { name: 'Warnings' }).click()
  await expect(panel).toContainText('All systems normal')
  await panel.getByRole('button', { name: 'Errors' }).click()
  await panel.getByRole('button', { name: /Leak Water detected/ }).click()
  await expect(page.getByRole('dialog', { name: 'Washing Machine Leak' })).toBeVisible()
  await page.keyboard.press('Escape')

  hub.home.setValue('utility-leak', 'binary_sensor_alarm__alarm', false)
  hub.home.setValue('utility-leak', 'state', false)
  await expect(panel).toContainText('All clear')
})

test('each page has its own title in the browser', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/devices')
  await expect(page).toHaveTitle('Devices · Yavo')
  // The first title belongs to a page that was loaded by its address, the following ones to pages
  // reached through links.
  await page.getByRole('link', { name: 'Notes' }).click()
  await expect(page).toHaveTitle('Notes · Yavo')
  await page.getByRole('link', { name: 'Timers' }).click()
  await expect(page).toHaveTitle('Timers · Yavo')
})

test('everything on a page belongs to a landmark, to which screen readers can jump', async ({
  page,
  hub,
}) => {
  await page.setViewportSize(tablet)
  await signIn(page, hub)
  await page.goto('/devices')
  // The check looks at the page once, so the content has to be there first.
  await expect(page.getByRole('link', { name: 'Linden House' })).toBeVisible()
  // `axe.source` is the library as text, and running it defines a global `axe` in the page. The
  // next call is a string because it means that global, not the `axe` imported here.
  await page.evaluate(axe.source)
  const { violations } = await page.evaluate<AxeResults>("axe.run({ runOnly: ['region'] })")
  // Comparing the HTML of the elements, not their number, makes a failure name those that lie
  // outside the landmarks.
  expect(violations.flatMap(({ nodes }) => nodes.map(({ html }) => html))).toEqual([])
})

test('the menu scrolls to the entry of the open page, and Tab to the next entry', async ({
  page,
  hub,
}) => {
  await page.setViewportSize(tablet)
  await signIn(page, hub)
  await page.goto('/dashboards/home')
  const link = (name: string) => page.getByRole('link', { name, exact: true })
  await link('Alarms').focus()
  await page.keyboard.press('Tab')
  await expect(link('Timers')).toBeFocused()
  // The entry for the settings limits the visible part of the menu from below. An entry above it
  // is in view once its lower edge, `foot`, is less than this.
  const edge = (await link('Settings').boundingBox())!.y
  const foot = async () => {
    const { y, height } = (await link('Timers').boundingBox())!
    return y + height
  }
  await expect.poll(foot).toBeLessThan(edge)

  await link('Doors').focus()
  await page.keyboard.press('Tab')
  await expect(link('Garden')).toBeFocused()
  // A ratio of 1 asks for the whole link, so one that is cut off at the edge fails.
  await expect(link('Garden')).toBeInViewport({ ratio: 1 })

  await page.goto('/reminders')
  // As soon as the reminders are loaded, the link's name begins with their number.
  const reminders = page.getByRole('link', { name: /Reminders$/ })
  await expect(reminders).toBeInViewport({ ratio: 1 })
})

test('a pinned drawer stands beside the page, and only one drawer is open at a time', async ({
  page,
  hub,
}) => {
  await page.setViewportSize(tablet)
  await signIn(page, hub)
  await page.goto('/devices')
  await accountButton(page).click()
  const account = drawer(page, 'Account')
  await expect(account).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(account).toBeHidden()
  // Closing the drawer must return the focus to the button that opened it, so that keyboard users
  // keep their place.
  await expect(accountButton(page)).toBeFocused()

  await accountButton(page).click()
  await account.getByRole('button', { name: 'Pin drawer' }).click()
  // The page gives way to the drawer: 1280 less 256 for the menu and 380 for the drawer leaves
  // 644.
  await expect
    .poll(async () => (await page.getByRole('main').boundingBox())!.width)
    .toBe(1280 - 256 - 380)
  await statusButton(page).click()
  // Being pinned doesn't protect a drawer from being replaced by the other one.
  await expect(account).toBeHidden()
  await expect(drawer(page, 'System Status')).toBeVisible()

  // The pin outlasts the reload, so the drawer offers to unpin it.
  await page.reload()
  await accountButton(page).click()
  await expect(account.getByRole('button', { name: 'Unpin drawer' })).toBeVisible()
  await page.setViewportSize(phone)
  // On a phone the drawer fills the whole width. Nothing could stand beside it, so the button for
  // the pin is hidden although the drawer is still pinned.
  await expect(account).toHaveCSS('width', '390px')
  await expect(account.getByRole('button', { name: 'Unpin drawer' })).toBeHidden()
  await account.getByRole('button', { name: 'Close' }).click()
  await expect(account).toBeHidden()
})

test('on a tablet the menu and the list of rooms make room for a pinned drawer', async ({
  page,
  hub,
}) => {
  await page.setViewportSize({ width: 1024, height: 768 })
  // This script runs before those of the page, so the app finds the drawer pinned when it starts.
  await page.addInitScript(() => localStorage.setItem('userDrawerPinned', 'true'))
  await signIn(page, hub)
  await page.goto('/rooms')
  const rooms = page.getByRole('navigation', { name: 'Rooms' })
  await expect(rooms).toBeVisible()
  await accountButton(page).click()
  await expect(rooms).toBeHidden()
  for (const width of [1024, 800]) {
    await page.setViewportSize({ width, height: 1280 })
    // The menu shrinks to 56 pixels to make room. That leaves 1024 - 56 - 380 = 588 for the page,
    // and 364 in a window of 800.
    await expect
      .poll(async () => (await page.getByRole('main').boundingBox())!.width)
      .toBe(width - 56 - 380)
  }
  await page.getByRole('button', { name: 'Unpin drawer' }).click()
  await page.keyboard.press('Escape')
  await expect(rooms).toBeVisible()
})

test('on a tablet the menu expands again when a pinned drawer closes, unless the user collapsed it', async ({
  page,
  hub,
}) => {
  await page.setViewportSize({ width: 1024, height: 768 })
  await page.addInitScript(() => localStorage.setItem('statusDrawerPinned', 'true'))
  await signIn(page, hub)
  await page.goto('/devices')
  const status = drawer(page, 'System Status')
  const expand = page.getByRole('button', { name: 'Expand', exact: true })
  const collapse = page.getByRole('button', { name: 'Collapse', exact: true })
  await expect(collapse).toBeVisible()
  // The same button opens and closes the drawer. The menu offers "Expand" while it is collapsed,
  // so the name of that button tells its state.
  await statusButton(page).click()
  await expect(expand).toBeVisible()
  await statusButton(page).click()
  await expect(collapse).toBeVisible()

  // With the drawer open, the user expands the menu and collapses it by hand. It is now collapsed
  // by choice, so closing the drawer must not expand it as it did above.
  await statusButton(page).click()
  await expand.click()
  await collapse.click()
  await statusButton(page).click()
  await expect(status).toBeHidden()
  await expect(expand).toBeVisible()
})

test('on an upright tablet the menu shrinks on the pages of rooms, and expands again on others', async ({
  page,
  hub,
}) => {
  await page.setViewportSize({ width: 800, height: 1280 })
  await signIn(page, hub)
  await page.goto('/rooms')
  const rooms = page.getByRole('navigation', { name: 'Rooms' })
  await expect(rooms).toBeVisible()
  // The menu takes 56 pixels when shrunk and 256 when expanded, which leaves 744 or 544 of the
  // 800. The width is polled because it may take a moment to settle.
  const expectWidth = (width: number) =>
    expect.poll(async () => (await page.getByRole('main').boundingBox())!.width).toBe(width)
  await expectWidth(800 - 56)
  const toggleRooms = page.getByRole('button', { name: 'Toggle rooms menu' })
  await toggleRooms.click()
  await expect(rooms).toBeHidden()
  // Hiding the list alone doesn't expand the menu, as the page still belongs to the rooms.
  await expectWidth(800 - 56)
  // If the user expands the menu now, it shrinks again when the list of rooms returns.
  await page.getByRole('button', { name: 'Expand' }).click()
  await expectWidth(800 - 256)
  await toggleRooms.click()
  await expectWidth(800 - 56)
  await toggleRooms.click()
  // The list of rooms is hidden at this point, so it is leaving the pages of rooms that expands
  // the menu.
  await page.getByRole('link', { name: 'Devices', exact: true }).click()
  await expectWidth(800 - 256)

  // The editor of a wall panel is not part of the settings, but has a list of widgets beside it.
  await page.goto('/settings/touch')
  await page.getByRole('link', { name: 'Edit' }).first().click()
  await expect(page.getByRole('complementary', { name: 'Widgets' })).toBeVisible()
  await expectWidth(800 - 56)
  // The menu must also be narrow when the editor is the first page to load, not just when it is
  // reached through a link.
  await page.reload()
  await expectWidth(800 - 56)
})

test('while a dialog is open, a lost connection is shown above it, also on a wall panel', async ({
  page,
  hub,
  browser,
}) => {
  // A context of its own gives the wall panel separate cookies and storage, so it doesn't share
  // the session of the user who signs in on `page`.
  const panel = await (await browser.newContext({ baseURL: hub.url })).newPage()
  await pairPanel(panel)
  await signIn(page, hub)
  await page.setViewportSize({ width: 360, height: 640 })
  await Promise.all([page.goto('/rooms/hall'), panel.goto('/panel')])
  for (const screen of [page, panel])
    await screen.getByRole('button', { name: 'Device controls' }).first().click()
  // New connections have to be refused before the open ones are dropped, or the pages could
  // reconnect at once.
  hub.faults.refuseSockets = true
  hub.dropSockets()

  for (const screen of [page, panel]) {
    const notice = screen.getByText('Connection lost')
    await expect(notice).toBeVisible()
    // `elementFromPoint` passes over elements with `pointer-events: none`, so the notice accepts
    // the pointer for a moment. It is on top if the element found at its middle is the notice
    // itself or lies inside it.
    const isOnTop = await notice.evaluate((element) => {
      element.style.pointerEvents = 'auto'
      const { x, y, width, height } = element.getBoundingClientRect()
      const topElement = document.elementFromPoint(x + width / 2, y + height / 2)
      element.style.pointerEvents = ''
      return element.contains(topElement)
    })
    expect(isOnTop).toBe(true)
    const { y, height } = (await notice.boundingBox())!
    const title = screen.getByRole('dialog').getByRole('heading').last()
    // The notice has to end above the title of the dialog, so that it doesn't cover it.
    expect(y + height).toBeLessThan((await title.boundingBox())!.y)
    await screen.getByRole('button', { name: 'Close', exact: true }).click()
    await expect(screen.getByRole('dialog')).toBeHidden()
  }
  // The connection is still lost. With the dialog closed, the user's page keeps the notice, while
  // the wall panel hides it.
  await expect(page.getByText('Connection lost')).toBeVisible()
  await expect(panel.getByText('Connection lost')).toBeHidden()
  await panel.context().close()
})

test('Escape and Back close a drawer, also after a chat was opened in it', async ({
  page,
  hub,
}) => {
  await page.setViewportSize(phone)
  await signIn(page, hub)
  await page.goto('/people')
  await page.getByRole('button', { name: 'Menu' }).click()
  await page.getByRole('link', { name: 'Devices' }).click()
  const account = drawer(page, 'Account')
  await accountButton(page).click()
  await page.getByRole('tab', { name: 'Chats' }).click()
  // Opening the chat removes the row that had the focus.
  await account.getByRole('button', { name: 'Milena Horvat' }).click()
  await expect(account.getByRole('region', { name: 'Milena Horvat' })).toBeVisible()
  // The key has to work although the element that had the focus no longer exists.
  await page.keyboard.press('Escape')
  await expect(account).toBeHidden()

  await accountButton(page).click()
  // The first step back closes the drawer and must not leave the page, so the address stays the
  // same.
  await page.goBack()
  await expect(account).toBeHidden()
  await expect(page).toHaveURL(/\/devices$/)
  // The second step back leads to the page before. An entry left in the history by the menu or a
  // drawer would keep it from getting there.
  await page.goBack()
  await expect(page.getByRole('heading', { name: 'People' })).toBeVisible()
})

test('on a phone the menu also closes when the current page is chosen', async ({ page, hub }) => {
  await page.setViewportSize(phone)
  await signIn(page, hub)
  await page.goto('/dashboards/home')
  const menu = page.getByRole('navigation', { name: 'Main' })
  // "Devices" is chosen twice. The second time the address doesn't change, so the menu can't rely
  // on a change of page to close.
  for (const name of ['Home', 'Devices', 'Devices']) {
    await page.getByRole('button', { name: 'Menu', exact: true }).click()
    await menu.getByRole('link', { name }).click()
    await expect(menu).toBeHidden()
  }
  await expect(page).toHaveURL(/\/devices$/)
})

test('on a phone the menu takes the focus and gives it back, and the next page is announced', async ({
  page,
  hub,
}) => {
  await page.setViewportSize(phone)
  await signIn(page, hub)
  await page.goto('/devices')
  const button = page.getByRole('button', { name: 'Menu', exact: true })
  const menu = page.getByRole('dialog', { name: 'Menu' })
  await button.press('Enter')
  // The focus is on the menu as a whole, not on its first link.
  await expect(menu).toBeFocused()
  await page.keyboard.press('Escape')
  await expect(button).toBeFocused()

  await button.press('Enter')
  await menu.getByRole('link', { name: 'Security' }).press('Enter')
  // Screen readers announce changes in an element with the role `status`. The pattern asks for the
  // title alone, and `toBeAttached` accepts an element that can't be seen.
  await expect(page.getByRole('status').filter({ hasText: /^Security$/ })).toBeAttached()
  await expect(button).toBeFocused()
})

test('until the user chooses a theme, the app follows the device between light and dark', async ({
  page,
  hub,
}) => {
  // The colour scheme is set before the first visit, so that the result doesn't depend on the
  // machine that runs the test.
  await page.emulateMedia({ colorScheme: 'light' })
  await signIn(page, hub)
  await page.goto('/devices')
  const root = page.locator('html')
  await expect(page.getByRole('main')).toBeVisible()
  await expect(root).not.toHaveClass('dark')
  await page.emulateMedia({ colorScheme: 'dark' })
  await expect(root).toHaveClass('dark')
  await accountButton(page).click()
  await page.getByRole('tab', { name: 'Prefs' }).click()
  await page.getByRole('button', { name: 'Light', exact: true }).click()
  // The device is dark already. Going to light and back gives the app a fresh change to dark,
  // which it must now ignore.
  await page.emulateMedia({ colorScheme: 'light' })
  await page.emulateMedia({ colorScheme: 'dark' })
  await expect(root).not.toHaveClass('dark')
})

test('the theme and its colour are saved on the device', async ({ page, hub }) => {
  await page.addInitScript(() => {
    // The script runs again at each load, including the reload below. The condition keeps it from
    // replacing the colour once the user has chosen a mode.
    if (!localStorage.getItem('themeMode')) localStorage.setItem('theme', 'pink')
  })
  await signIn(page, hub)
  await page.goto('/devices')
  const root = page.locator('html')
  await expect(root).toHaveClass('theme-pink')
  // Applying the stored colour must not save a mode, because the user hasn't chosen one yet.
  expect(await page.evaluate(() => localStorage.getItem('themeMode'))).toBeNull()

  await accountButton(page).click()
  await page.getByRole('tab', { name: 'Prefs' }).click()
  await page.getByRole('button', { name: 'Dark' }).click()
  await page.getByRole('button', { name: 'Black' }).click()
  await page.reload()
  await expect(root).toHaveClass('dark theme-black')
})

test('signing out leads to the sign-in page and leaves no data of the user behind', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/devices')
  await accountButton(page).click()
  await expect(page.getByText('Anna’s iPhone')).toBeVisible()
  // The hub removes the device, but its response is lost. The page must not report an error.
  hub.faults.lose('DELETE /users/anna/devices/phone-anna-2')
  await page.getByRole('button', { name: 'Remove device' }).last().click()
  await expect(page.getByText('Living Room Tablet')).toBeHidden()
  // `count` looks once and doesn't wait. It therefore comes after the check that the device has
  // left the list, when the page has already dealt with the lost response.
  expect(await page.getByText('could not be removed').count()).toBe(0)
  await page.getByRole('button', { name: 'Logout' }).click()
  await expect(page).toHaveURL(/\/login$/)

  // The second user signs in without a reload by the test, so data kept in memory for the first
  // user could still show up.
  await page.getByPlaceholder('Email or username').fill('jonas@home.example')
  await page.getByPlaceholder('Enter your password').fill('sunflower')
  await page.getByRole('button', { name: 'Sign In' }).click()
  await accountButton(page).click()
  // This check has to come first. It shows that the list is loaded, so the absence of the other
  // phone means something.
  await expect(page.getByText('Jonas’s iPhone')).toBeVisible()
  await expect(page.getByText('Anna’s iPhone')).toBeHidden()
})

test('an error that arrives after its page was left is shown, but not after signing out', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/media')
  const toast = page.getByText('House: Wrong PIN (Security)')
  // Tries to arm the house with a PIN that the hub refuses, and goes to the media page before the
  // answer comes. The caller must hold the answer first, or the error could appear while the page
  // is still open.
  async function armAndLeave() {
    await page.getByRole('link', { name: 'Security', exact: true }).click()
    const house = page.getByRole('article', { name: 'House' })
    await house.getByRole('button', { name: 'Away' }).click()
    // Pressing the first digit on the group also gives it the focus, so the remaining five can be
    // typed on the keyboard.
    await page.getByRole('dialog').getByRole('group', { name: 'PIN' }).press('1')
    await page.keyboard.type('23456')
    await expect(page.getByRole('dialog').getByRole('button', { name: 'Arm Away' })).toBeVisible()
    await page.keyboard.press('Escape')
    await page.getByRole('link', { name: 'Media' }).click()
  }
  let release = hub.faults.hold('POST /security/zones/house/arm')
  await armAndLeave()
  // The form is opened before the answer is released, so the error from the other page has to
  // appear while a dialog is open.
  await page.getByRole('button', { name: 'New Zone' }).click()
  release()
  await expect(toast).toBeVisible()

  // Both faults apply to the same request: it is answered with 503, but not until `release` is
  // called.
  hub.faults.fail('POST /audio-zones', 503, { error: 'The speakers are asleep' })
  release = hub.faults.hold('POST /audio-zones')
  await page.getByLabel('Name').fill('Bedrooms')
  await page.getByRole('button', { name: 'Create' }).click()
  await page.getByRole('link', { name: 'Timers' }).click()
  await expect(page.getByRole('button', { name: 'New Timer' })).toBeVisible()
  release()
  // The text ends with the name of the page where the action began, because the user is on another
  // one by now.
  await expect(page.getByText('Error: The speakers are asleep (Media)')).toBeVisible()
  await expect(toast).toBeHidden()

  release = hub.faults.hold('POST /security/zones/house/arm')
  await armAndLeave()
  await accountButton(page).click()
  await page.getByRole('button', { name: 'Logout' }).click()
  await expect(page).toHaveURL(/\/login$/)
  // Waiting for the response has to start before it is released. Once it has arrived, a missing
  // message means that the page suppressed it, not that the test looked too early.
  const answered = page.waitForResponse(/security\/zones\/house\/arm/)
  release()
  await answered
  await page.getByPlaceholder('Email or username').fill('jonas@home.example')
  await expect(toast).toBeHidden()
})
