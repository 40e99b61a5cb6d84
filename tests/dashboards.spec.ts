/*
 * Drives dashboards in a browser against a running hub and checks both what the page shows and
 * what the hub was asked to save. Many tests first change the data in `hub.home`, then sign in and
 * load a dashboard, so that the page reads the prepared state. Requests are read back from
 * `hub.journal` by method and path, while `hub.faults` replaces or loses responses and
 * `hub.dropSockets` makes the page connect again. Because the page saves in the background, checks
 * on the journal mostly poll until the request has arrived. Clicks, key presses, mouse drags and
 * touch gestures stand in for the user.
 */
import type { Page } from '@playwright/test'
import { fingerOn, middleOf } from './finger'
import { expect, signIn, test } from './hub'

/**
 * The menu item is a toggle, so call this while edit mode is off; the tests call it after opening
 * the dashboard, and once per page.
 */
const edit = async (page: Page) => {
  await page.getByRole('button', { name: 'Dashboard actions' }).click()
  await page.getByRole('menuitem', { name: 'Toggle edit mode' }).click()
}
/**
 * The backslash escapes the slash in the class name `group/widget`. `hasText` matches part of the
 * text and ignores case, so a short name may match several tiles, and an action on several matches
 * throws. The locator is evaluated again at each use: once a tile's text changes, its old name no
 * longer finds it.
 */
const tile = (page: Page, name: string) => page.locator('.group\\/widget').filter({ hasText: name })

test('after signing in a dashboard opens, and a tap switches a light', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/')
  await expect(page).toHaveURL(/\/dashboards\/home$/)
  const light = tile(page, 'Worktop')
  await expect(light.getByText('On', { exact: true })).toBeVisible()
  // `pressed: true` is part of the check, because the click finds no button unless the light is
  // shown as on. Below, the same button has to be found with `pressed: false`.
  await light.getByRole('button', { name: 'Worktop', pressed: true }).click()
  await expect(light.getByText('Off', { exact: true })).toBeVisible()
  await expect(light.getByRole('button', { name: 'Worktop', pressed: false })).toBeVisible()
})

test('in a grid of eight columns, a tile dropped on the tenth cell moves to the second row', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.setViewportSize({ width: 800, height: 900 })
  await page.goto('/dashboards/upstairs')
  await edit(page)
  const cells = page.locator('main .border-dashed')
  // `nth` counts from 0, so this is the tenth cell. With eight columns, index 9 is 1 × 8 + 1, the
  // second cell of the second row, which gives the col 2 and row 2 expected below.
  const target = (await cells.nth(9).boundingBox())!
  const place = () => tile(page, 'Ceiling Light').boundingBox()
  const from = (await place())!
  // Both drags start at the position measured once in `from`. That works the second time because
  // the test first waits until the cancelled tile is back exactly there. The steps send several
  // mouse moves in between instead of a single jump.
  const drag = async () => {
    await page.mouse.move(from.x + 30, from.y + 120)
    await page.mouse.down()
    await page.mouse.move(target.x + 20, target.y + 60, { steps: 5 })
  }
  await drag()
  // Escape comes while the button is still down, so the release that follows must not count as a
  // drop.
  await page.keyboard.press('Escape')
  await page.mouse.up()
  await expect.poll(place).toEqual(from)
  await drag()
  await page.mouse.up()
  await expect.poll(() => hub.journal.of('PUT /dashboards/widgets/upstairs-1')).toHaveLength(1)
  // `toEqual` compares the whole body, so the request may carry nothing but these five settings.
  expect(hub.journal.of('PUT /dashboards/widgets/upstairs-1')[0]!.body).toEqual({
    widgetConfig: { id: 'bedroom-ceiling', col: 2, row: 2, colSpan: 1, rowSpan: 1 },
  })
})

test('a tile is dragged to the last column of a grid that is wider than the screen', async ({
  page,
  hub,
}) => {
  // This has to happen before the page loads the dashboard, so that it is drawn with twelve
  // columns from the start.
  hub.home.dashboards.find(({ id }) => id === 'upstairs')!.layoutConfig = { columns: 12, rows: 4 }
  await signIn(page, hub)
  await page.setViewportSize({ width: 1024, height: 768 })
  await page.goto('/dashboards/upstairs')
  await edit(page)
  // Index 11 is the twelfth cell, which is the end of the first row in a grid of twelve columns.
  const last = page.locator('main .border-dashed').nth(11)
  const from = (await tile(page, 'Ceiling Light').boundingBox())!
  await page.mouse.move(from.x + 30, from.y + 120)
  await page.mouse.down()
  // The window is 1024 pixels wide, so the pointer stops 24 pixels from its right edge, and the
  // button stays down while the grid scrolls beneath it.
  await page.mouse.move(1000, from.y + 120, { steps: 5 })
  // The grid scrolls until its last column is visible and then stops, so that the tile can be
  // dropped at the edge.
  const rests = () =>
    last.evaluate(async (cell) => {
      // Compares the cell's position before and after three animation frames; equal values mean
      // that nothing has scrolled in between.
      const { x } = cell.getBoundingClientRect()
      for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
      return cell.getBoundingClientRect().x === x
    })
  await expect.poll(rests).toBe(true)
  // The position is also at rest before any scrolling has begun, so this check is needed as well.
  // It retries until the whole cell is visible, and only then is the tile dropped.
  await expect(last).toBeInViewport({ ratio: 1 })
  await page.mouse.up()
  // Reads the journal anew at each poll. `toMatchObject` requires arrays of equal length, so the
  // expectations below also fix how many moves were saved.
  const moves = () => hub.journal.of('PUT /dashboards/widgets/upstairs-1').map(({ body }) => body)
  await expect.poll(moves).toMatchObject([{ widgetConfig: { col: 12, row: 1 } }])

  // A smaller window shows fewer columns, but ArrowDown still changes only the row.
  await page.setViewportSize({ width: 800, height: 900 })
  await page.getByRole('group', { name: /Ceiling Light$/ }).press('ArrowDown')
  // The empty object matches any body, so it merely stands for the first move, which was checked
  // above. The second must keep column 12 although the window has become narrower.
  await expect.poll(moves).toMatchObject([{}, { widgetConfig: { col: 12, row: 2 } }])
})

test('a dashboard is dragged to either end of the menu, and a click still opens it', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/dashboards/home')
  const menu = page.getByRole('navigation', { name: 'Dashboards' })
  const placeOf = async (name: string) =>
    (await menu.getByRole('link', { name, exact: true }).boundingBox())!
  // Looks up the link at each call, because the first drag has changed its place. The pointer
  // keeps its height and moves sideways, in ten steps.
  const drag = async (to: number) => {
    const { x, y } = await placeOf('Climate')
    await page.mouse.move(x + 30, y + 20)
    await page.mouse.down()
    await page.mouse.move(to, y + 20, { steps: 10 })
    await page.mouse.up()
  }
  const places = () =>
    hub.journal
      .of('PUT /dashboards/air')
      .map(({ body }) => (body as { sortOrder: number }).sortOrder)
  // Five pixels inside the left edge of “Home” is close enough to its start for the dragged link
  // to land before it.
  await drag((await placeOf('Home')).x + 5)
  await expect.poll(places).toEqual([1])
  await drag(1270)
  // Here the test requires one further request with some number as its sort order, without fixing
  // which number the page picks for the end of the menu.
  await expect.poll(places).toEqual([1, expect.any(Number)])
  // Pressing and releasing without moving must still follow the link, even though the same link
  // has just been dragged twice.
  await menu.getByRole('link', { name: 'Climate' }).click()
  await expect(page).toHaveURL(/\/air$/)
})

test('tiles and charts are high enough to be seen in the column layout', async ({ page, hub }) => {
  const [air, charts] = ['air', 'charts'].map((board) =>
    hub.home.dashboards.find(({ id }) => id === board)!,
  )
  const chart = charts!.widgets[0]!
  // The spreads create new objects, so the widget on the “charts” dashboard keeps its own settings
  // and just the copy gets order -1.
  air!.widgets.push({ ...chart, widgetConfig: { ...chart.widgetConfig, order: -1 } })
  await signIn(page, hub)
  await page.goto('/dashboards/air')
  const pin = page.getByRole('button', { name: 'Ceiling Fan' })
  const menu = page.getByRole('button', { name: 'Device controls' })
  const curve = page.getByRole('img', { name: 'History of Living Room' })
  for (const part of [pin, menu, curve]) {
    // An element that isn't drawn yet has no box. `?.` then yields undefined instead of throwing,
    // and the poll tries again.
    await expect.poll(async () => (await part.boundingBox())?.height).toBeGreaterThan(40)
  }
})

test('arrow keys move a tile down its column, and back', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/dashboards/air')
  await edit(page)
  const tiles = page.locator('[data-widget]')
  // The key presses below go to whichever element has the focus, so they keep moving this tile
  // only if the focus travels with it.
  await tiles.first().focus()
  // Returns the widget ids in the order of the document, which is the order in which the tiles
  // follow each other.
  const order = () => tiles.evaluateAll((all) => all.map((tile) => tile.dataset.widget))
  const before = await order()
  // The second key press doesn't wait until the first move has been saved.
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('ArrowDown')
  const [first, second, third, ...others] = before
  // Two steps down turn a, b, c, d into b, c, a, d. If the second press started from the order
  // before the first one, the result would be b, a, c, d.
  await expect.poll(order).toEqual([second, third, first, ...others])
  // Takes the last request for this widget, because the number of requests isn't what matters
  // here. Order counts from 0, so the third place is 2.
  await expect
    .poll(() => hub.journal.of(`PUT /dashboards/widgets/${first}`).at(-1)?.body)
    .toMatchObject({ widgetConfig: { order: 2 } })
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('ArrowUp')
  await expect.poll(order).toEqual(before)
  // The first tile is now the one that was focused at the start, so it has kept the focus through
  // four moves.
  await expect(tiles.first()).toBeFocused()
})

test('a new widget comes last in columns that were rearranged', async ({ page, hub }) => {
  const air = hub.home.dashboards.find(({ id }) => id === 'air')!
  // `reverse` changes the hub's own array, and the index then becomes the stored order: a, b, c
  // turns into c with 0, b with 1 and a with 2.
  air.widgets.reverse().forEach((widget, order) => Object.assign(widget.widgetConfig!, { order }))
  await signIn(page, hub)
  await page.goto('/dashboards/air')
  await page.getByRole('button', { name: 'Dashboard actions' }).click()
  await page.getByRole('menuitem', { name: 'Add widget' }).click()
  await page.getByRole('button', { name: 'Time & Date' }).click()
  await page.getByRole('button', { name: 'Add Widget' }).click()
  await page.getByRole('button', { name: 'Save' }).click()
  // Looks for the clock inside the last tile, so a clock that was inserted anywhere else fails the
  // test.
  await expect(page.locator('[data-widget]').last().locator('time')).toBeVisible()

  // The button that ends editing is in the header, on a phone as a check mark.
  const done = page.getByRole('banner').getByRole('button', { name: 'Done Editing' })
  await expect(done).toHaveText('Done Editing')
  await page.setViewportSize({ width: 390, height: 844 })
  await expect(done).toBeHidden()
  // After the window has become narrow the button is hidden, so the menu has to bring it back
  // before its phone form can be measured.
  await page.getByRole('button', { name: 'Dashboard actions' }).click()
  await page.getByRole('menuitem', { name: 'Toggle edit mode' }).click()
  // Less than 60 pixels leaves room for a check mark but not for the words. The accessible name
  // stays “Done Editing”, which is why the same locator still finds the button.
  await expect.poll(async () => (await done.boundingBox())?.width).toBeLessThan(60)
  await done.click()
  // Outside edit mode no tile is exposed as a group with this name, so a count of 0 shows that
  // editing has ended.
  await expect(page.getByRole('group', { name: /^Device Control/ })).toHaveCount(0)
  await expect(done).toBeHidden()
})

test('a tile has an accessible name, and arrow keys resize it', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/dashboards/home')
  await edit(page)
  const heating = page.getByRole('group', { name: 'Device Control: Living Room Heating' })
  // `press` focuses the resize handle first, so the arrow key acts on the size and not on the
  // position of the tile.
  await heating.getByRole('button', { name: 'Resize' }).press('ArrowUp')
  // `[0]?.body` is undefined until the request arrives, which keeps the poll going. ArrowUp leaves
  // a height of one row, while the width of two columns is sent along unchanged.
  await expect
    .poll(() => hub.journal.of('PUT /dashboards/widgets/home-3')[0]?.body)
    .toEqual({ colSpan: 2, rowSpan: 1 })
})

test('“Edit dashboard” and “Grid settings” each begin with what the other has saved', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/dashboards/home')
  // Changes one field through one of the two dialogs and returns the hub's first dashboard. It
  // waits for the dialog to close before it reads the hub, because a dialog that is still open may
  // not have saved yet.
  const change = async (item: string, label: string, text: string) => {
    await page.getByRole('button', { name: 'Dashboard actions' }).click()
    await page.getByRole('menuitem', { name: item }).click()
    const dialog = page.getByRole('dialog')
    await dialog.getByLabel(label).first().fill(text)
    await dialog.getByRole('button', { name: 'Save', exact: true }).click()
    await expect(dialog).toBeHidden()
    return hub.home.dashboards[0]!
  }
  // Each dialog could have kept the values it had when the page loaded. The steps go 8, then 10
  // from the other dialog, then a change of name alone, which must send 10 and not the earlier 8.
  await change('Edit dashboard', 'Columns', '8')
  expect((await change('Grid settings', 'Columns', '10')).layoutConfig).toMatchObject({
    columns: 10,
  })
  expect(await change('Edit dashboard', 'Dashboard Name', 'Ours')).toMatchObject({
    name: 'Ours',
    layoutConfig: { columns: 10 },
  })
  await change('Grid settings', 'Gap (px)', '8')
  // The same check in the other direction: the gap of 8 was saved by “Grid settings”, and a change
  // of columns in “Edit dashboard” must not undo it.
  expect((await change('Edit dashboard', 'Columns', '9')).layoutConfig).toMatchObject({
    columns: 9,
    gap: 8,
  })
})

test('Escape in the list of icons closes the list, not the dialog', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/dashboards/home')
  await page.getByRole('button', { name: 'Dashboard actions' }).click()
  await page.getByRole('menuitem', { name: 'Add dashboard' }).click()
  const name = page.getByLabel('Dashboard Name')
  await name.fill('Guests')
  const field = page.getByRole('textbox', { name: 'Icon' })
  await field.fill('bed')
  const icon = page.getByRole('button', { name: 'bedtime', exact: true })
  // `press` moves the focus from the text field to the icon, so Escape is sent from inside the
  // list.
  await icon.press('Escape')
  await expect(icon).toBeHidden()
  // The focus has to return to the field, or a keyboard user would lose their place in the dialog.
  // The name typed earlier then shows that the dialog is still open with its content.
  await expect(field).toBeFocused()
  await expect(name).toHaveValue('Guests')
})

test('three devices added to an empty dashboard each get a cell of their own', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/dashboards/home')
  await page.getByRole('button', { name: 'Dashboard actions' }).click()
  await page.getByRole('menuitem', { name: 'Add dashboard' }).click()
  await page.getByLabel('Dashboard Name').fill('Guests')
  await page.getByRole('spinbutton').or(page.getByLabel('Columns')).first().fill('3')
  await page.getByRole('button', { name: 'Create', exact: true }).click()
  // Waits until the new dashboard is open, because `page.url()` further down doesn't wait and
  // would otherwise give the id of the old one.
  await expect(page.getByRole('heading', { name: 'Guests' })).toBeVisible()

  await page.getByRole('button', { name: 'Dashboard actions' }).click()
  await page.getByRole('menuitem', { name: 'Add widget' }).click()
  await page.getByRole('button', { name: 'Device Widgets' }).click()
  const title = page.getByRole('heading', { name: 'Add Device Widget' })
  // A ratio of 1 requires the whole title to be inside the window, not just a part of it.
  await expect(title, 'a long list leaves the title whole').toBeInViewport({ ratio: 1 })
  await page.getByRole('button', { name: 'Device Button' }).click()
  for (const name of ['Floor Lamp', 'Television', 'Desk Lamp']) {
    await page.getByRole('checkbox', { name }).click()
  }
  await page.getByRole('button', { name: 'Add 3 devices' }).click()

  const id = page.url().split('/').at(-1)
  const posts = () => hub.journal.of(`POST /dashboards/${id}/widgets`)
  // The bodies are read once, without retrying, so all three requests must have arrived first.
  await expect.poll(posts).toHaveLength(3)
  const places = posts().map(({ body }) => {
    const { position_x, position_y } = body as Record<string, number>
    return [position_x, position_y]
  })
  // Pairs of x and y in the order in which the hub received the requests. Devices placed without
  // regard to each other would all claim the same cell.
  expect(places).toEqual([
    [1, 1],
    [2, 1],
    [1, 2],
  ])
  await expect(tile(page, 'Desk Lamp')).toBeVisible()
})

test('on a full dashboard a new widget comes below the others, and stays there', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  // The low window leaves the fourth row out of sight at first, so the clock can be in view below
  // only if the page has scrolled to it.
  await page.setViewportSize({ width: 1280, height: 500 })
  await page.goto('/dashboards/upstairs')
  await page.getByRole('button', { name: 'Dashboard actions' }).click()
  await page.getByRole('menuitem', { name: 'Add widget' }).click()
  await page.getByRole('button', { name: 'Time & Date' }).click()
  await page.getByRole('button', { name: 'Add Widget' }).click()
  await page.getByRole('button', { name: 'Save' }).click()
  await expect(page.getByRole('dialog')).toBeHidden()
  await expect(page.locator('main time')).toBeInViewport()
  // The test doesn't know the id of the new widget, so it searches for the last PUT of any path.
  // The dialog has closed by then, so saving is finished.
  const saved = hub.journal.entries.findLast(({ method }) => method === 'PUT')!
  expect(saved.body).toMatchObject({ widgetConfig: { col: 1, row: 4 } })
})

test('the device for a tile is found by its name or its room', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/dashboards/upstairs')
  await edit(page)
  await tile(page, 'Mirror Light').hover()
  await tile(page, 'Mirror Light').getByRole('button', { name: 'Configure Widget' }).click()
  const field = page.getByRole('combobox', { name: 'Device' })
  await field.click()
  const options = page.getByRole('option')
  await expect(options.filter({ hasText: 'Mirror Light' })).toHaveAttribute('aria-selected', 'true')
  // `count` doesn't wait, so it comes after a check that does. The limit proves that a long list
  // isn't put into the document as a whole.
  expect(await options.count(), 'only what is near is drawn').toBeLessThan(40)
  await field.fill('hall')
  const inHall = hub.home.devices.filter(({ roomId }) => roomId === 'hall')
  // Waiting for the room's name makes sure that the list has been filtered before its first option
  // is compared.
  await expect(page.getByRole('listbox').getByText('Hall', { exact: true })).toBeVisible()
  // No device has to contain “hall” in its own name: the expected one is simply the first that the
  // hub has in this room.
  await expect(options.first()).toHaveText(inHall[0]!.deviceName!)
  // Enter is pressed without an arrow key before it, so the first match must already be the one
  // that is chosen.
  await field.press('Enter')
  await expect(field).toHaveValue(inHall[0]!.deviceName!)
  await page.getByRole('button', { name: 'Save' }).click()
  await expect
    .poll(() => hub.journal.of('PUT /dashboards/widgets/upstairs-10')[0]?.body)
    .toMatchObject({ widgetConfig: { id: inHall[0]!.id } })
})

test('a change to a dashboard appears in another user’s browser', async ({ browser, hub }) => {
  // Triples the time limit, since two pages have to load and sign in.
  test.slow()
  const [anna, jonas] = await Promise.all(
    ['anna@home.example', 'jonas@home.example'].map(async (email) => {
      // `browser.newPage` gives each user a context of their own, so the two sessions don't share
      // cookies or storage. Such pages don't come from the `page` fixture, hence the explicit base
      // URL here and the closing at the end.
      const page = await browser.newPage({ baseURL: hub.url })
      await signIn(page, hub, email)
      await page.goto('/dashboards/garden')
      // Two pages that start at the same time need longer.
      await expect(tile(page, 'Current Weather')).toBeVisible({ timeout: 15_000 })
      return page
    }),
  )
  await edit(anna!)
  await tile(anna!, 'Current Weather').hover()
  await tile(anna!, 'Current Weather').getByRole('button', { name: 'Configure Widget' }).click()
  await anna!.getByLabel('Title (optional)').fill('In the garden')
  await anna!.getByRole('button', { name: 'Save' }).click()
  // Nothing reloads or clicks on this second page, so the new title can have come only from the
  // hub.
  await expect(tile(jonas!, 'In the garden')).toBeVisible()

  await anna!.getByRole('button', { name: 'Dashboard actions' }).click()
  await anna!.getByRole('menuitem', { name: 'Add widget' }).click()
  await anna!.getByRole('button', { name: 'Time & Date' }).click()
  // No “Save” follows, so the clock must reach the other browser as soon as it has been added.
  await anna!.getByRole('button', { name: 'Add Widget' }).click()
  await expect(jonas!.locator('main time')).toBeVisible()
  await Promise.all([anna!.close(), jonas!.close()])
})

test('a refused change shows the error and keeps what was typed', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/dashboards/air')
  await edit(page)
  // More than one tile contains this name, so without `first` the hover would throw.
  const widget = tile(page, 'Bedroom Air Conditioner').first()
  await widget.hover()
  await widget.getByRole('button', { name: 'Configure Widget' }).click()
  await page.getByLabel('Title (optional)').fill('Cool nights')
  // The path belongs to this one widget, and the error text returned here has to appear behind the
  // page's own words in the message.
  hub.faults.fail('PUT /dashboards/widgets/air-4', 500, { error: 'Disk full' })
  await page.getByRole('button', { name: 'Save' }).click()
  await expect(page.getByText('Could not save the widget: Disk full')).toBeVisible()
  await expect(page.getByLabel('Title (optional)')).toHaveValue('Cool nights')
})

test('“Retry” opens the last viewed dashboard once the hub is back', async ({ page, hub }) => {
  await signIn(page, hub)
  // Init scripts run before the page's own code at each load. Registered after signing in, this
  // one sets the value in time for the start page, which reads it to choose the dashboard.
  await page.addInitScript(() => localStorage.setItem('lastViewedDashboard', 'garden'))
  // Fail every request, because the page also retries by itself whenever its socket connects.
  hub.faults.fail('GET /dashboards', 503, { error: 'Starting' }, Infinity)
  await page.goto('/')
  await expect(page.getByText('Failed to load dashboards')).toBeVisible()
  // Waits for a pause in the network traffic, so that no automatic attempt is still under way when
  // the failures end. Otherwise the page could recover before the button is clicked.
  await page.waitForLoadState('networkidle')
  hub.faults.clear()
  await page.getByRole('button', { name: 'Retry' }).click()
  await expect(page).toHaveURL(/\/dashboards\/garden$/)
  await expect(tile(page, 'Pool Pump')).toBeVisible()
})

test('if the open dashboard is deleted, another one opens', async ({ page, hub }) => {
  const { dashboards } = hub.home
  await signIn(page, hub)
  await page.goto('/dashboards/upstairs')
  await expect(tile(page, 'Ceiling Light')).toBeVisible()
  // The id must exist: for a missing one `findIndex` gives -1, and `splice` would remove the last
  // dashboard instead.
  const remove = (id: string) =>
    dashboards.splice(
      dashboards.findIndex((one) => one.id === id),
      1,
    )
  remove('upstairs')
  // Removing the entry from the hub's data sends no message. Dropping the sockets makes the page
  // connect again and load afresh, and that is how it notices.
  hub.dropSockets()
  await expect(page).toHaveURL(/\/home$/)
  await expect(tile(page, 'Worktop')).toBeVisible()

  // The dashboard may also be deleted while the browser has unloaded the page.
  remove('home')
  // The address still names the dashboard that has just been removed, so the page has to find
  // another one while it starts.
  await page.reload()
  await expect(page).toHaveURL(/\/family$/)
  await expect(tile(page, 'Warmth')).toBeVisible()
})

test('a dashboard opened while offline loads when the connection is back', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/dashboards/upstairs')
  await expect(tile(page, 'Mirror Light')).toBeVisible()
  await page.context().setOffline(true)
  // Opening the controls needs something that hasn't been loaded yet, so offline they show an
  // error. The page must survive that and still follow the link below.
  await tile(page, 'Mirror Light').getByRole('button', { name: 'Device controls' }).click()
  await expect(page.getByText('This could not be loaded')).toBeVisible()
  await page.getByRole('link', { name: 'Garden' }).click()
  await expect(page.getByText('Failed to load dashboard')).toBeVisible()
  await page.context().setOffline(false)
  // The browser may have kept the old connection, and only a new one shows the page that the hub is
  // back.
  hub.dropSockets()
  // The test presses no button to try again, so the dashboard has to load on its own after the new
  // connection.
  await expect(tile(page, 'Pool Pump')).toBeVisible()
})

test('without any dashboard the first one can be created', async ({ page, hub }) => {
  await signIn(page, hub)
  // Setting the length empties the hub's own array in place, so no new array has to be assigned.
  hub.home.dashboards.length = 0
  await page.goto('/')
  await page.getByRole('button', { name: 'Create Dashboard' }).click()
  await page.getByRole('button', { name: 'Create Blank Dashboard' }).click()
  await expect(page.getByRole('heading', { name: 'New Dashboard' })).toBeVisible()
  // Matches an id of exactly 36 letters, digits, underscores or hyphens, so short ids such as
  // `home` don't pass.
  await expect(page).toHaveURL(/\/dashboards\/[\w-]{36}$/)
})

test('a dashboard that is created again after a lost response exists only once, and opens', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/dashboards/garden')
  await expect(tile(page, 'Pool Pump')).toBeVisible()
  // Remembers the number of dashboards beforehand, so that the slice at the end holds just those
  // that were added.
  const count = hub.home.dashboards.length
  await page.getByRole('button', { name: 'Dashboard actions' }).click()
  await page.getByRole('menuitem', { name: 'Add dashboard' }).click()
  const dialog = page.getByRole('dialog')
  const create = dialog.getByRole('button', { name: 'Create', exact: true })
  await dialog.getByLabel('Dashboard Name').fill('Workshop')
  // The hub carries out the request but its response doesn't arrive, so the page shows 504
  // although the dashboard exists.
  hub.faults.lose('POST /dashboards')
  await create.click()
  await expect(dialog).toContainText('504')
  await dialog.getByLabel('Dashboard Name').fill('Shed')
  await create.click()
  await expect(dialog).toBeHidden()
  await expect(page.getByRole('heading', { name: 'Shed' })).toBeVisible()
  // If the second attempt created another dashboard, the list would be “Workshop” and “Shed”. A
  // single “Shed” shows that it reached the first one and gave it the new name.
  expect(hub.home.dashboards.slice(count).map(({ name }) => name)).toEqual(['Shed'])
})

test('a widget of an unknown type shows that type and keeps its settings', async ({
  page,
  hub,
}) => {
  const widgetConfig = { col: 2, row: 1, colSpan: 2, rowSpan: 1, beams: [1, { hue: 9 }] }
  const widgets = [{ id: 'garden-1', widgetType: 'hologram', widgetConfig }]
  // Used with status 200, `fail` simply replaces the response, here for any number of requests.
  // The page therefore keeps getting this widget, and what was saved is visible in the journal
  // alone.
  hub.faults.fail('GET /dashboards/garden', 200, { id: 'garden', widgets }, Infinity)
  await signIn(page, hub)
  await page.goto('/dashboards/garden')
  await expect(tile(page, 'hologram')).toContainText('Widget not implemented')
  await edit(page)
  await tile(page, 'hologram').hover()
  await page.getByRole('button', { name: 'Configure Widget' }).click()
  await page.getByLabel('Title (optional)').fill('Aunt May')
  await page.getByRole('button', { name: 'Save' }).click()
  await expect.poll(() => hub.journal.of('PUT /dashboards/widgets/garden-1')).toHaveLength(1)
  // The nested `beams` value, which no form shows, must come back unchanged, with the title as the
  // sole addition.
  expect(hub.journal.of('PUT /dashboards/widgets/garden-1')[0]!.body).toEqual({
    widgetConfig: { ...widgetConfig, title: 'Aunt May' },
  })
})

test('typing a title keeps the other settings of a new clock', async ({ page, hub }) => {
  // The widget has no `widgetConfig` at all, so the form has to begin with settings of its own.
  const widgets = [{ id: 'garden-1', widgetType: 'time' }]
  hub.faults.fail('GET /dashboards/garden', 200, { id: 'garden', widgets }, Infinity)
  await signIn(page, hub)
  await page.goto('/dashboards/garden')
  await edit(page)
  await page.getByRole('group', { name: 'Time & Date' }).hover()
  await page.getByRole('button', { name: 'Configure Widget' }).click()
  const date = page.getByLabel('Show date')
  await date.uncheck()
  // The date is unchecked before the title is typed, because typing is the step that could reset
  // the form to its starting values.
  await page.getByLabel('Title (optional)').fill('Aunt May')
  await expect(page.getByLabel('Title (optional)')).toHaveValue('Aunt May')
  await expect(date).not.toBeChecked()
})

test('a long press moves a tile, and a swipe scrolls the dashboard', async ({ browser, hub }) => {
  const page = await browser.newPage({
    baseURL: hub.url,
    hasTouch: true,
    viewport: { width: 1280, height: 800 },
  })
  await signIn(page, hub)
  await page.goto('/dashboards/home')
  await edit(page)
  const { x, y } = (await tile(page, 'Pendant').boundingBox())!
  const finger = await fingerOn(page)
  // Presses, rests for the given milliseconds, slides up by 200 pixels and lifts. The two calls
  // differ in the rest alone: after 400 the finger takes the tile along, after 0 it scrolls. Both
  // start at the point measured before the first one.
  const wipe = async (rest: number) => {
    const from = { x: x + 20, y: y + 100 }
    await finger.press(from)
    await page.waitForTimeout(rest)
    await finger.slide(from, { x: from.x, y: from.y - 200 }, 20)
    await finger.lift()
  }
  const moves = () => hub.journal.of('PUT /dashboards/widgets/home-11')

  await wipe(400)
  await expect.poll(moves).toHaveLength(1)
  expect(moves()[0]!.body).toMatchObject({ widgetConfig: { col: 4, row: 2 } })
  await wipe(0)
  await expect
    .poll(() => page.locator('main').evaluate((main) => main.scrollTop))
    .toBeGreaterThan(0)
  // Still the single request from the long press, so the swipe over the same place has moved no
  // tile.
  expect(moves()).toHaveLength(1)

  // Browsers report a long press as a right click.
  await page.getByRole('link', { name: 'Upstairs' }).click({ button: 'right' })
  await page.getByRole('button', { name: 'Edit', exact: true }).tap()
  await expect(page.getByLabel('Dashboard Name')).toHaveValue('Upstairs')
  await page.close()
})

test('two fingers zoom the page, and move none of the tiles under them', async ({
  browser,
  hub,
}) => {
  const page = await browser.newPage({
    baseURL: hub.url,
    hasTouch: true,
    viewport: { width: 1280, height: 800 },
  })
  await signIn(page, hub)
  await page.goto('/dashboards/home')
  await edit(page)
  const finger = await fingerOn(page)
  const [one, other] = [
    await middleOf(tile(page, 'Worktop')),
    await middleOf(tile(page, 'Pendant')),
  ]
  // Both fingers go down in one call, so neither counts as a single finger resting on its tile.
  await finger.press(one, other)
  // After this time, a single finger would drag its tile.
  await page.waitForTimeout(400)
  // Eight moves of 20 pixels, one finger to the left and the other to the right, until each is 160
  // pixels from its start.
  for (let way = 20; way <= 160; way += 20) {
    await finger.move({ ...one, x: one.x - way }, { ...other, x: other.x + way })
  }
  await finger.lift()
  await expect.poll(() => page.evaluate(() => visualViewport!.scale)).toBeGreaterThan(1)
  // Moving or resizing a tile is saved with a PUT, so an empty list shows that the gesture changed
  // nothing.
  expect(hub.journal.entries.filter(({ method }) => method === 'PUT')).toEqual([])
  await page.close()
})

test('in a small cell a card shows less, but nothing is cut off', async ({ page, hub }) => {
  const { dashboards } = hub.home
  const home = dashboards.find(({ id }) => id === 'home')!
  const controls = [
    'living-heating',
    'nursery-heating',
    'floor-lamp',
    'living-blinds',
    'front-door',
  ]
  const cards = [
    ...['weather', 'status', 'time'].map((type) => [type, {}] as const),
    ...controls.map((id) => ['device-control', { id }] as const),
  ]
  // Adds a dashboard of eight cards, each one column wide. Indexes 0 to 5 fill columns 1 to 6 of
  // the first row, and 6 and 7 go to columns 1 and 2 of the second.
  dashboards.push({
    ...home,
    id: 'small',
    isDefault: false,
    widgets: cards.map(([widgetType, config], index) => ({
      ...home.widgets[0]!,
      id: `small-${index}`,
      widgetType,
      widgetConfig: { ...config, col: (index % 6) + 1, row: index < 6 ? 1 : 2 },
      colSpan: 1,
    })),
  })
  await signIn(page, hub)
  for (const width of [390, 1280, 1680]) {
    await page.setViewportSize({ width, height: 900 })
    await page.goto('/dashboards/small')
    // The pattern covers the whole text, so the weather card may show nothing but a temperature,
    // with an optional sign. `useInnerText` leaves out text that is hidden by styles.
    await expect(page.locator('[data-widget=small-0]')).toHaveText(/^\S?\d+°$/, {
      useInnerText: true,
    })
    await expect(page.locator('[data-widget=small-3]')).toContainText('21.5°C')
    // Collects the text of elements that could be scrolled because their content is higher than
    // their box. One pixel is allowed for rounding: 41 in a box of 40 passes, 42 is reported.
    // Returning the texts makes a failure show which card is concerned.
    const cut = () =>
      page.locator('[data-widget] *').evaluateAll((parts) =>
        parts
          .filter((part) => /auto|scroll/.test(getComputedStyle(part).overflowY))
          .filter((part) => part.scrollHeight > part.clientHeight + 1)
          .map((part) => part.textContent),
      )
    await expect.poll(cut).toEqual([])
  }
  dashboards.pop()
})

test('a dashboard keeps its twelve columns on a tablet, and its tiles are readable', async ({
  page,
  hub,
}) => {
  const board = hub.home.dashboards.find(({ id }) => id === 'upstairs')!
  board.layoutConfig = { columns: 12, rows: 4 }
  const last = board.widgets.at(-1)!
  // Moves the last widget to the twelfth column, so that its position on the screen shows whether
  // the columns have been kept.
  Object.assign(last.widgetConfig!, { id: 'washing-machine', col: 12, row: 2 })
  const busy = board.widgets[0]!
  Object.assign(busy.widgetConfig!, { id: 'weather-station' })
  Object.assign(board.widgets[1]!.widgetConfig!, { id: 'front-door' })
  await signIn(page, hub)
  await page.goto('/dashboards/upstairs')
  const machine = page.locator(`[data-widget=${last.id}]`)
  const cell = () => machine.boundingBox()
  await expect.poll(async () => (await cell())?.width).toBeLessThan(80)
  const station = page.locator(`[data-widget=${busy.id}]`)
  const first = (await station.boundingBox())!
  // Eleven tile widths fit between the left edges of columns 1 and 12, plus the gaps. With a first
  // tile at 20 that is 70 wide, the last one must start beyond 790.
  expect((await cell())!.x).toBeGreaterThan(first.x + 11 * first.width)

  const icon = (await station.locator('[data-press] [data-icon]').boundingBox())!
  const badges = station.getByRole('img')
  // `all` doesn't wait, so the number is checked first; otherwise the loop could run over too few
  // badges, or none.
  await expect(badges).toHaveCount(4)
  for (const badge of await badges.all()) {
    const { x, y, width } = (await badge.boundingBox())!
    // Comparing a pair shows in a failure which side of the tile the badge crosses.
    expect([x > first.x, x + width < first.x + first.width]).toEqual([true, true])
    expect(y).toBeGreaterThan(icon.y + icon.height)
  }

  await expect(machine.locator('[data-icon=local_laundry_service]')).toBeVisible()
  for (const text of ['Washing Machine', 'On']) {
    const part = machine.getByText(text, { exact: true })
    await expect(part).toBeVisible()
    // A difference of one pixel may come from rounding. More would mean that the text is higher
    // than its box and is cut off.
    expect(await part.evaluate((it) => it.scrollHeight - it.clientHeight)).toBeLessThan(2)
  }

  // A word that is wider than its tile continues in the next line.
  await page.setViewportSize({ width: 1024, height: 768 })
  const locked = page.locator('[data-widget]').getByText('Locked', { exact: true })
  // Waits for the narrower layout, so that the width below isn't measured in the old one.
  await expect.poll(async () => (await locked.boundingBox())?.width).toBeLessThan(50)
  expect(await locked.evaluate((it) => it.scrollWidth - it.clientWidth)).toBe(0)
})
