/*
 * Checks where the browser's Back and Forward lead while dialogs, menus, drawers or opened items
 * lie over a page. The tests first build a known history, often through visit, which signs in and
 * reaches the gallery from the notes in one of two ways. Then they open something and step through
 * the history. An entry too many or too few shows up as a wrong URL or title after a later step,
 * so the number and order of the steps matter. Some tests delay history steps, hold a response of
 * the hub or control the clock to make a step meet a busy page.
 */
import type { Page } from '@playwright/test'
import { startHub, type RunningHub } from '../hub/server'
import { expect, signIn, test } from './hub'

/**
 * The match is exact because a name is otherwise found as a part of longer ones, ignoring case,
 * and "Close menu" would match too.
 */
const menu = (page: Page) => page.getByRole('button', { name: 'Menu', exact: true })
const viewer = (page: Page) => page.getByRole('dialog', { name: 'IMG_2420.jpg' })
const openPhoto = (page: Page) => page.getByRole('button', { name: /^IMG_2420/ }).click()

async function lead(page: Page, name: string) {
  await menu(page).click()
  // The link's name also contains a count once that is loaded, so it isn't matched exactly.
  await page.getByRole('navigation', { name: 'Main' }).getByRole('link', { name }).click()
}

/**
 * Two ways to open the photos. On the first page of a visit, the client adds a spare history entry
 * while a dialog is open, because Back would leave the app otherwise.
 */
const arrivals = {
  // Each goto loads the app anew, so the gallery is the first page that this run of the client
  // shows, with the notes one entry before it.
  async 'on the first page of a visit'(page: Page) {
    await page.goto('/notes')
    await page.goto('/gallery')
  },
  // The gallery is reached through a link in the menu, so the client has already shown the notes
  // when it gets there.
  async 'on a later page'(page: Page) {
    await page.goto('/notes')
    await lead(page, 'Photos')
  },
}

// This phone size applies to the whole file. Tests about wider layouts set their own size before
// they sign in.
test.use({ viewport: { width: 390, height: 844 } })

test.describe('in a browser that is slow to go back', () => {
  const SLOW_MS = 4000

  // The script is installed before visit loads anything, because it has to replace History.go
  // before the client's code can call it. It runs again in every newly loaded document, where the
  // counters restart at 0. The delay is passed as an argument, since the function runs in the page
  // and can't see SLOW_MS.
  test.beforeEach(async ({ page, hub }) => {
    await page.addInitScript((ms) => {
      const { go } = History.prototype
      const steps = { asked: 0, taken: 0 }
      let takeSteps = () => {}
      const allowed = new Promise<void>((resolve) => (takeSteps = resolve))
      // Counts every popstate, whether it comes from the client's own call or from page.goBack,
      // while asked counts calls of History.go alone. A press of Back therefore raises taken but
      // not asked.
      addEventListener('popstate', () => steps.taken++)
      History.prototype.go = function (delta) {
        steps.asked++
        // A step waits for both the delay and the permission. Once takeSteps has been called,
        // later steps are held up by the delay only. The original function needs the History
        // object as its this.
        setTimeout(() => void allowed.then(() => go.call(this, delta)), ms)
      }
      // The promise has run its executor by now, so takeSteps is the function that resolves it and
      // no longer the empty one.
      Object.assign(window, { steps, takeSteps })
    }, SLOW_MS)
    await visit(page, hub, arrivals['on the first page of a visit'])
  })

  const steps = (page: Page) =>
    page.evaluate(() => (window as unknown as { steps: Record<string, number> }).steps)
  /** Lets the browser go back and forward. Until this is called, all such steps wait. */
  const takeSteps = (page: Page) =>
    page.evaluate(() => (window as unknown as { takeSteps(): void }).takeSteps())

  test('a photo that is opened while the browser is still going back stays open until Back is pressed', async ({
    page,
  }) => {
    await openPhoto(page)
    await viewer(page).getByRole('button', { name: 'Close' }).click()
    // The client has asked to remove its spare entry, but the browser hasn't done so yet. The
    // photo has to be opened again within this gap.
    await expect.poll(() => steps(page)).toEqual({ asked: 1, taken: 0 })
    await openPhoto(page)
    await expect(viewer(page)).toBeVisible()
    await takeSteps(page)
    // The late step arrives while the photo is open again. It must not be taken for a press of
    // Back, which would close the photo.
    await expect.poll(() => steps(page)).toEqual({ asked: 1, taken: 1 })
    await expect(viewer(page)).toBeVisible()
    await page.goBack()
    await expect(viewer(page)).toBeHidden()
    await expect(page).toHaveURL(/\/gallery$/)
  })

  test('Back closes the topmost dialog at once, and the page stays', async ({ page }) => {
    await openPhoto(page)
    await viewer(page).getByRole('button', { name: 'Delete' }).click()
    await page.goBack()
    await expect(page.getByRole('alertdialog')).toBeHidden()
    await expect(viewer(page)).toBeVisible()
    // The one popstate comes from goBack itself, which doesn't pass through History.go and so
    // isn't delayed. The question was closed without waiting for any step of the client.
    expect(await steps(page)).toMatchObject({ taken: 1 })
    await takeSteps(page)
    // Anything beyond the first popstate is a step that the client asked for. The test waits for
    // it, so that the next Back starts from a settled history.
    await expect.poll(async () => (await steps(page)).taken).toBeGreaterThan(1)
    await expect(page).toHaveURL(/\/gallery$/)
    // Remembered to show below that closing the photo with Back makes the client ask for no
    // further step.
    const { asked } = await steps(page)
    await page.goBack()
    await expect(viewer(page)).toBeHidden()
    // No history entry is left over from the dialogs, so the next Back leaves the page at once.
    expect(await steps(page)).toMatchObject({ asked })
    await page.goBack()
    await expect(page).toHaveURL(/\/notes$/)
  })

  test('a link that is followed while the browser is still going back opens its page', async ({
    page,
  }) => {
    await openPhoto(page)
    await viewer(page).getByRole('button', { name: 'Close' }).click()
    await expect.poll(() => steps(page)).toEqual({ asked: 1, taken: 0 })
    await lead(page, 'Timers')
    // The new page has to appear while the step back is still pending, not after it.
    await expect(page).toHaveTitle('Timers · Yavo')
    await takeSteps(page)
    // Two steps have been asked for and taken in total. After both, the page must still be Timers,
    // although the first step was requested before the link was followed.
    await expect.poll(() => steps(page)).toEqual({ asked: 2, taken: 2 })
    await expect(page).toHaveURL(/\/timers$/)
    await expect(page).toHaveTitle('Timers · Yavo')
    await page.goBack()
    await expect(page).toHaveTitle('Photos · Yavo')
  })
})

/**
 * Leaves the gallery open with the notes as the page before it. The tests rely on this when they
 * expect a last Back to reach the notes.
 */
async function visit(page: Page, hub: RunningHub, arrive: (page: Page) => Promise<void>) {
  await signIn(page, hub)
  await arrive(page)
  await expect(page).toHaveURL(/\/gallery$/)
}

// Registers the same tests for both arrivals, because the client handles its history differently
// on the first page. The keys of arrivals become part of the test titles.
for (const [place, arrive] of Object.entries(arrivals)) {
  test.describe(place, () => {
    test.beforeEach(({ page, hub }) => visit(page, hub, arrive))

    test('Back closes the open dialogs one by one, then returns to the previous page', async ({
      page,
    }) => {
      await openPhoto(page)
      await viewer(page).getByRole('button', { name: 'Delete' }).click()
      const question = page.getByRole('alertdialog')
      await expect(question).toBeVisible()
      // The question lies over the viewer, so three presses are needed in all: one for the
      // question, one for the viewer and one to leave the gallery.
      await page.goBack()
      await expect(question).toBeHidden()
      await expect(viewer(page)).toBeVisible()
      await expect(page).toHaveURL(/\/gallery$/)
      await page.goBack()
      await expect(viewer(page)).toBeHidden()
      await expect(page).toHaveURL(/\/gallery$/)
      await page.goBack()
      await expect(page).toHaveURL(/\/notes$/)
      await page.goForward()
      await expect(page).toHaveURL(/\/gallery$/)
    })

    test('dialogs and menus that were closed without Back leave no entry in the history', async ({
      page,
    }) => {
      await openPhoto(page)
      await viewer(page).getByRole('button', { name: 'Close' }).click()
      await openPhoto(page)
      await page.keyboard.press('Escape')
      await menu(page).click()
      await page.getByRole('button', { name: 'Close menu' }).click()
      // A photo was closed by its button, another by Escape, and the menu by its button. If any of
      // them had left an entry, this single Back would stay in the gallery.
      await page.goBack()
      await expect(page).toHaveURL(/\/notes$/)
    })

    test('a link in the menu opens its page, and pressing Back once returns from there', async ({
      page,
    }) => {
      await lead(page, 'Timers')
      await expect(page).toHaveURL(/\/timers$/)
      await expect(page).toHaveTitle('Timers · Yavo')
      await page.goBack()
      await expect(page).toHaveTitle('Photos · Yavo')
      await menu(page).click()
      // This Back is spent on closing the menu. The page stays, and Timers must remain reachable
      // by Forward.
      await page.goBack()
      await expect(menu(page)).toBeVisible()
      // On the first page the client still has to remove its spare history entry, which takes a
      // moment.
      await expect(async () => {
        await page.goForward()
        // The limit ends an attempt whose Forward had no effect, so that toPass can press it
        // again.
        await expect(page).toHaveTitle('Timers · Yavo', { timeout: 3000 })
      }).toPass()
      await page.goBack()
      await expect(page).toHaveTitle('Photos · Yavo')
      await page.goBack()
      await expect(page).toHaveURL(/\/notes$/)
    })

    test('after a reload Back returns to the previous page, even if a dialog was open before', async ({
      page,
    }) => {
      await openPhoto(page)
      await expect(viewer(page)).toBeVisible()
      // The browser keeps its history over a reload, but the dialog is gone. Any entry that the
      // dialog had added must not cost an extra press of Back.
      await page.reload()
      await expect(page.getByRole('button', { name: /^IMG_2420/ })).toBeVisible()
      await page.goBack()
      await expect(page).toHaveURL(/\/notes$/)
    })
  })
}

test('a reload right after closing a dialog still loads the page', async ({ page, hub }) => {
  await visit(page, hub, arrivals['on the first page of a visit'])
  await openPhoto(page)
  const close = viewer(page).getByRole('button', { name: 'Close' })
  // A trial click waits until the button could be clicked, without clicking it. The script below
  // clicks it directly and doesn't wait.
  await close.click({ trial: true })
  let answer = () => {}
  const held = new Promise<void>((resolve) => (answer = resolve))
  // Holds back the reloaded document, so the old page stays alive while its reload is pending.
  await page.route('**/gallery', (route) => held.then(() => route.continue()))
  // Both waits begin before the reload is triggered, so neither event can be missed.
  const [loadedAnew, later] = [page.waitForEvent('load'), page.waitForRequest('**/api/later')]
  // Closing and reloading happen in one task, so the client gets no chance to finish its work on
  // the history in between.
  await close.evaluate((button: HTMLElement) => {
    button.click()
    location.reload()
    // Pretends that ten seconds have passed, as on a slow machine.
    const later = Date.now() + 10_000
    Date.now = () => later
    // This request is sent by the old page and tells the test that its timers had 600 ms to run. A
    // history step during that time could cancel the pending reload, and then the load event would
    // not come.
    setTimeout(() => fetch('/api/later'), 600)
  })
  await later
  answer()
  await loadedAnew
})

test('opening and closing a menu keeps the pages that Forward leads to', async ({ page, hub }) => {
  await visit(page, hub, arrivals['on a later page'])
  await lead(page, 'Timers')
  await expect(page).toHaveTitle('Timers · Yavo')
  await lead(page, 'Media')
  await expect(page).toHaveTitle('Media · Yavo')
  for (const title of ['Timers', 'Photos']) {
    await page.goBack()
    await expect(page).toHaveTitle(`${title} · Yavo`)
  }
  // The history is now at Photos, with Timers and Media ahead. Adding an entry for the menu would
  // make the browser discard both.
  await menu(page).click()
  await page.getByRole('button', { name: 'Close menu' }).click()
  for (const title of ['Timers', 'Media']) {
    await page.goForward()
    await expect(page).toHaveTitle(`${title} · Yavo`)
  }
})

test('Back returns to the previous page after the settings redirected to their first one', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/notes')
  await lead(page, 'Timers')
  await lead(page, 'Settings')
  await expect(page).toHaveURL(/\/settings\/integrations$/)
  // If the redirect had added an entry of its own, Back would reach the plain settings address and
  // be redirected again instead of showing Timers.
  await page.goBack()
  await expect(page).toHaveURL(/\/timers$/)
  await page.goBack()
  await expect(page).toHaveURL(/\/notes$/)
})

test('Back asks before it discards what was typed, and keeps a dialog open while it is being saved', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/notes')
  await page.goto('/settings/scenes')
  await page.getByRole('button', { name: 'Add Scene' }).click()
  const dialog = page.getByRole('dialog', { name: 'Add Scene' })
  await dialog.getByLabel('Scene Name').fill('Siesta')
  // The client numbers its history entries in their state, which tells whether the browser is back
  // at the entry it had before Back was pressed.
  const position = () => page.evaluate(() => (history.state as { position: number }).position)
  const positionBefore = await position()
  await page.goBack()
  const question = page.getByRole('alertdialog', { name: 'Discard unsaved changes?' })
  await expect(question).toBeVisible()
  // The app sends the browser forward again. A press of Back just then could be lost.
  await expect.poll(position).toBe(positionBefore)
  // Back on the question counts as declining it, so the dialog stays with its text.
  await page.goBack()
  await expect(question).toBeHidden()
  await expect(dialog.getByLabel('Scene Name')).toHaveValue('Siesta')

  // The hub doesn't answer the request until the returned function is called, which keeps the
  // dialog in its saving state.
  const answer = hub.faults.hold('POST /scenes')
  await dialog.getByRole('button', { name: 'Create Scene' }).click()
  await expect(dialog.getByRole('button', { name: 'Creating...' })).toBeVisible()
  await page.goBack()
  await expect(page).toHaveURL(/\/scenes$/)
  await expect(dialog.getByLabel('Scene Name')).toHaveValue('Siesta')
  answer()
  await expect(dialog).toBeHidden()
  // A single press must be enough once the dialog has closed by itself after saving.
  await page.goBack()
  await expect(page).toHaveURL(/\/notes$/)
})

test('the Back button on a page goes one step back, even if a drawer was open before', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/settings/users')
  await page.getByRole('button', { name: 'Jonas Weber' }).click()
  await expect(page).toHaveURL(/\/users\/jonas$/)
  await page.getByRole('button', { name: 'System Status' }).click()
  const drawer = page.getByRole('dialog', { name: 'System Status' })
  await drawer.getByRole('button', { name: 'Close' }).click()
  // This is the button of the page, not of the browser. An entry left by the drawer would use up
  // its step and keep the user's page open.
  await page.getByRole('button', { name: 'Back', exact: true }).click()
  await expect(page).toHaveURL(/\/settings\/users$/)
})

test('Back pressed twice while the page is busy closes two dialogs, and a third time goes back', async ({
  page,
  hub,
}) => {
  await visit(page, hub, arrivals['on a later page'])
  // Photos is now in the history twice, with Timers between. Both have the same URL, so the last
  // Back tells them apart: from the later one it leads to Timers, from the earlier one to the
  // notes.
  await lead(page, 'Timers')
  await lead(page, 'Photos')
  await openPhoto(page)
  await viewer(page).getByRole('button', { name: 'Delete' }).click()
  await expect(page.getByRole('alertdialog')).toBeVisible()

  // The DevTools protocol steps through the history by the ids of entries, which are read here
  // while the page can still respond.
  const browser = await page.context().newCDPSession(page)
  const { currentIndex, entries } = await browser.send('Page.getNavigationHistory')
  // A synchronous request blocks the page until the hub responds.
  const release = hub.faults.hold('GET /busy')
  const held = page.waitForRequest('**/api/busy')
  await page.evaluate(() => {
    // The timer lets evaluate return first. A request sent directly would block the page before
    // evaluate could finish.
    setTimeout(() => {
      const call = new XMLHttpRequest()
      call.open('GET', '/api/busy', false)
      call.send()
    })
  })
  await held
  // Both targets count from the index read before the page was blocked. With a current index of 5,
  // the browser is sent to entry 4 and then to entry 3.
  for (const steps of [1, 2]) {
    const entryId = entries[currentIndex - steps]!.id
    await browser.send('Page.navigateToHistoryEntry', { entryId })
  }
  release()
  await expect(viewer(page)).toBeHidden()
  await expect(page).toHaveURL(/\/gallery$/)
  await page.goBack()
  await expect(page).toHaveURL(/\/timers$/)
})

test('in the phone shell Back leads to the home that is connected now, not to the one before', async ({
  page,
  hub: house,
}) => {
  const cabin = await startHub({ simulateActivity: false })
  // A dashboard id that differs from the one in the house lets the URL show which home is open.
  cabin.home.dashboards[0]!.id = 'jetty'
  // Makes the client believe that it runs in the phone app and already knows both homes. The ports
  // are passed in because the script runs in the page.
  await page.addInitScript(
    (ports) => {
      Object.assign(window, { Capacitor: { isNativePlatform: () => true } })
      const saved = ports.map((port) => ({ id: port, name: `At ${port}`, ip: 'localhost', port }))
      localStorage.setItem('yavo_saved_connections', JSON.stringify(saved))
    },
    [house.port, cabin.port],
  )
  const enter = async ({ port }: RunningHub, dashboard: string) => {
    await page.getByText(`At ${port}`).click()
    const form = page.getByRole('dialog')
    await form.getByLabel('Email').fill('anna@home.example')
    await form.getByLabel('Password', { exact: true }).fill('sunflower')
    await page.keyboard.press('Enter')
    await expect(page).toHaveURL(new RegExp(`#/dashboards/${dashboard}$`))
  }
  await page.goto('/')
  await enter(house, 'home')
  // The address differs only after the hash, so the document isn't loaded again and the client
  // keeps running.
  await page.goto('/#/connect')
  await enter(cabin, 'jetty')
  await page.goBack()
  await expect(page).toHaveURL(/#\/connect$/)
  // This entry was made while the house was connected. The client must open the dashboard of the
  // cabin instead, because that is the current connection.
  await page.goBack()
  await expect(page).toHaveURL(/#\/dashboards\/jetty$/)
  await cabin.stop()
})

test('Back restores the scroll position when a slow hub has responded, unless the user scrolls meanwhile', async ({
  page,
  hub,
}) => {
  // The clock is installed before the app loads, so that the app's timers follow it.
  await page.clock.install()
  await visit(page, hub, arrivals['on a later page'])
  await lead(page, 'Notes')
  const main = page.getByRole('main')
  const notes = main.getByRole('article')
  const top = () => main.evaluate((element) => element.scrollTop)
  // In the first round nobody scrolls while the notes are missing, in the second the user does.
  // Each round ends on the notes, where the next one begins.
  for (const scrolls of [false, true]) {
    await expect(notes.first()).toBeVisible()
    await main.evaluate((element) => element.scrollTo(0, 300))
    await expect.poll(top).toBe(300)
    await lead(page, 'Media')
    await expect(page.getByRole('tab', { name: 'Zones' })).toBeVisible()
    // Held only now, because the notes had to load normally before they could be scrolled. After
    // Back, the page appears without its list.
    const release = hub.faults.hold('GET /notes')
    await page.goBack()
    await expect(page.getByPlaceholder('Search notes…')).toBeVisible()
    await page.clock.fastForward(5000)
    if (scrolls) {
      await main.hover()
      await page.mouse.wheel(0, 10)
    }
    release()
    await expect(notes.first()).toBeVisible()
    // Without a scroll the position must return to 300. After the user has scrolled, the client
    // must not jump there any more.
    if (scrolls) expect(await top()).toBeLessThan(300)
    else await expect.poll(top).toBe(300)
  }
})

test('Back ends the selection of photos, then leads from the open album to all albums', async ({
  page,
  hub,
}) => {
  await visit(page, hub, arrivals['on a later page'])
  await page.getByRole('tab', { name: 'Albums' }).click()
  await page.getByRole('button', { name: /^Birthdays/ }).click()
  const album = page.getByRole('heading', { name: 'Birthdays' })
  await expect(album).toBeVisible()
  const select = page.getByRole('button', { name: 'Select', exact: true })
  await select.click()
  await expect(select).toHaveAttribute('aria-pressed', 'true')
  await page.goBack()
  await expect(select).toHaveAttribute('aria-pressed', 'false')
  await expect(album).toBeVisible()
  await page.goBack()
  await expect(page.getByRole('tab', { name: 'Albums', selected: true })).toBeVisible()
  // Choosing the Albums tab wasn't a step of its own, so Back leaves the gallery from there.
  await page.goBack()
  await expect(page).toHaveURL(/\/notes$/)
})

for (const { path, item, width = 390 } of [
  { path: '/intercom', item: 'Bedside Panel' },
  { path: '/integrations/zigbee/zigbee', item: 'LIGHT-10' },
  { path: '/people', item: 'Ana Maria Novak', width: 768 },
]) {
  test(`Back leads from an opened item to the list that it covers: ${path} at ${width} px`, async ({
    page,
    hub,
  }) => {
    await page.setViewportSize({ width, height: 1024 })
    await signIn(page, hub)
    await page.goto('/notes')
    await page.goto(path)
    const row = page.getByRole('main').getByRole('listitem').filter({ hasText: item })
    await row.getByRole('button').click()
    await expect(page.getByRole('heading', { name: item })).toBeVisible()
    // Confirms that the item really covers its list at this width, without which Back would have
    // nothing to close.
    await expect(row).toBeHidden()
    await page.goBack()
    await expect(row).toBeVisible()
    await expect(page).toHaveURL(path)
    await page.goBack()
    await expect(page).toHaveURL(/\/notes$/)
  })
}

test('Back leaves the page at once if the opened contact is shown beside its list', async ({
  page,
  hub,
}) => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await signIn(page, hub)
  await page.goto('/notes')
  await page.goto('/intercom')
  await page.getByRole('button', { name: 'Bedside Panel' }).click()
  await expect(page.getByRole('heading', { name: 'Bedside Panel' })).toBeVisible()
  // At this width the contact and the list are visible together, so opening the contact must not
  // cost an extra press of Back.
  await page.goBack()
  await expect(page).toHaveURL(/\/notes$/)
})

test('after a tablet was turned, Back closes the dialog before the contact beneath it', async ({
  page,
  hub,
}) => {
  await page.setViewportSize({ width: 1024, height: 768 })
  await signIn(page, hub)
  await page.goto('/notes')
  await page.goto('/intercom')
  // Not located by its role, because elements beneath a dialog are hidden from the accessibility
  // tree.
  const row = page.locator('main li', { hasText: 'Bedside Panel' })
  await row.getByRole('button').click()
  await page.getByRole('button', { name: 'Announce All' }).click()
  const dialog = page.getByRole('dialog')
  await expect(dialog).toBeVisible()
  // After the turn the contact covers its list and becomes something that Back can close. That
  // happens later than the opening of the dialog, yet the dialog lies on top and must go first.
  await page.setViewportSize({ width: 768, height: 1024 })
  await expect(row).toBeHidden()
  await page.goBack()
  await expect(dialog).toBeHidden()
  await expect(page.getByRole('heading', { name: 'Bedside Panel' })).toBeVisible()
  await page.goBack()
  await expect(row).toBeVisible()
  await expect(page).toHaveURL(/\/intercom$/)
})
