/*
 * Tests how history is loaded and drawn, on dashboard cards and on the pages that list logged
 * values. The tests shape the hub's data or its answers first, then compare what the page draws
 * with what it requested. Several of them depend on content that isn't drawn until it comes near
 * the screen, so they scroll to it before they look for tiles. Settings of a widget are changed
 * before the sign-in, so that the dashboard loads with them.
 */
import { expect, signIn, test } from './hub'

/**
 * The group captures the ID of the value: `/values/living-air.co2/history` gives `living-air.co2`.
 */
const HISTORY = /\/values\/([^/]+)\/history/

test('a chart on a dashboard loads the period that was chosen', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/dashboards/charts')
  const card = page.locator('section').filter({ has: page.getByRole('heading', { name: 'Air' }) })
  await expect(card.getByRole('img', { name: 'History of Air' })).toBeVisible()
  await expect(card.getByRole('button', { name: '7D' })).toHaveAttribute('aria-pressed', 'true')

  // The wait starts before the click, so that a quick answer can't be missed. It is awaited only
  // afterwards, to read the period from the address.
  const answered = page.waitForResponse((answer) => answer.url().includes('living-air.co2'))
  await card.getByRole('button', { name: '1H' }).click()
  const query = new URL((await answered).url()).searchParams
  // One hour is 60 × 60 × 1000 = 3,600,000 ms. The check needs exactly that distance, so start and
  // end have to be derived from the same moment.
  expect(Date.parse(query.get('end')!) - Date.parse(query.get('start')!)).toBe(3_600_000)

  // Nothing clears this fault before 24H is chosen, so the test relies on the request for 6H using
  // it up.
  hub.faults.fail('GET /values/living-air.co2/history', 500, { error: 'The disk is full' })
  await card.getByRole('button', { name: '6H' }).click()
  await expect(card.getByRole('alert')).toContainText('The disk is full')
  await card.getByRole('button', { name: '24H' }).click()
  await expect(card.getByRole('img', { name: 'History of Air' })).toBeVisible()
})

test('logged values are listed at once, and only visible ones load their history', async ({
  page,
  hub,
}) => {
  const histories: string[] = []
  // Listens from before the sign-in, so that no request for a history is missed. An ID may be
  // added more than once, which is why the `Set` below counts different ones.
  page.on('request', (request) => {
    const id = HISTORY.exec(request.url())?.[1]
    if (id) histories.push(id)
  })
  await signIn(page, hub)
  // The history stays unanswered until `pending()` is called. A tile that is visible before then
  // shows that the list doesn't wait for this answer.
  const pending = hub.faults.hold('GET /values/living-ceiling.brightness/history')
  await page.goto('/charts')
  const tiles = page.getByRole('main').getByTitle(/^View .* history$/)
  await expect(tiles.first()).toBeVisible()
  pending()
  // The number of requested histories is read once, when this line begins, while the tiles are
  // counted again and again. More tiles than histories means that some were listed without loading
  // theirs.
  await expect.poll(() => tiles.count()).toBeGreaterThan(new Set(histories).size)
  await expect(tiles.first()).toContainText(/Analog|Counter|Setpoint/)

  const room = page
    .getByRole('main')
    .locator('section', { has: page.locator('h3') })
    .last()
  // The heading exists although it is far down the page. Without this check, finding no tiles in
  // the room could also mean that the room itself is missing.
  await expect(room.getByRole('heading').first()).toBeAttached()
  await expect(room.getByTitle(/^View/), 'what is far from the screen is not drawn').toHaveCount(0)
  await room.scrollIntoViewIfNeeded()
  await expect(room.getByTitle(/^View/).first()).toBeVisible()

  await page.getByPlaceholder('Search by device or value...').fill('co2')
  // The expected number comes from the hub's data, so it follows when devices are added. It
  // assumes one tile for a device that has a value named CO2.
  const found = hub.home.devices.filter(({ values }) => values.some(({ name }) => name === 'CO2'))
  await expect(tiles).toHaveCount(found.length)
  await tiles.first().click()
  const dialog = page.getByRole('dialog')
  await expect(dialog).toContainText('Living Room')
  await expect(dialog.getByRole('img')).toBeVisible()
  await dialog.getByRole('button', { name: 'Next' }).click()
  await expect(dialog.getByRole('img')).toBeVisible()
})

test('a value without numbers shows its last state and a message instead of a chart', async ({
  page,
  hub,
}) => {
  const { dashboards } = hub.home
  const air = dashboards
    .find(({ id }) => id === 'charts')!
    .widgets.find(({ widgetConfig }) => widgetConfig?.title === 'Air')!
  // Only the value and the period are replaced. The title stays Air, and the card is found by it
  // below.
  Object.assign(air.widgetConfig!, { valueId: 'garage-alarm.state', period: '24h' })
  hub.home.setValue('garage-alarm', 'state', 'armed_night')
  await signIn(page, hub)
  await page.goto('/dashboards/charts')
  const card = page.locator('section').filter({ has: page.getByRole('heading', { name: 'Air' }) })
  await expect(card).toContainText('Armed Night')
  await expect(card).toContainText('There are no numbers to chart')
  // Checked after the message has appeared, because a card that is still loading might have no
  // chart either.
  await expect(card.getByRole('img')).toHaveCount(0)

  // Another period may contain numbers.
  const numbers = { data: [{ timestamp: new Date().toISOString(), value: 3 }] }
  // The browser gets this answer in place of the hub's, so the next period has a number. A single
  // point has to be enough for a chart.
  await page.route(/garage-alarm\.state\/history/, (route) => route.fulfill({ json: numbers }))
  await card.getByRole('button', { name: '7D' }).click()
  await expect(card.getByRole('img', { name: 'History of Air' })).toBeVisible()
})

test('a chart stays within its cell, and a small cell shows only the latest value and its name', async ({
  page,
  hub,
}) => {
  const { dashboards } = hub.home
  const charts = dashboards.find(({ id }) => id === 'charts')!
  const air = charts.widgets.find(({ widgetConfig }) => widgetConfig?.title === 'Air')!
  // Makes two copies of the card, one row high. The first takes column 1 and the second begins in
  // column 2 and spans two, so they don't overlap. Their IDs, `air-1` and `air-2`, are what the
  // locators below look for.
  charts.widgets = [1, 2].map((colSpan) => ({
    ...air,
    id: `air-${colSpan}`,
    widgetConfig: { ...air.widgetConfig, title: '', col: colSpan, row: 1, colSpan, rowSpan: 1 },
  }))
  await signIn(page, hub)
  await page.goto('/dashboards/charts')
  const [small, wide] = [1, 2].map((span) => page.locator(`[data-widget=air-${span}]`))
  // The pattern covers the whole text of the cell: name, number and unit. Labels of period buttons
  // would break the match, so it also shows that they are left out.
  await expect(small!).toHaveText(/^\s*Living Room Air\s*\d+\s*ppm\s*$/)
  // The value changes while the page is open, and there is no reload, so the new number has to
  // reach the card by itself.
  hub.home.setValue('living-air', 'co2', 1234)
  await expect(small!).toContainText('1234')

  const cell = (await wide!.boundingBox())!
  expect(cell.height).toBe(200)
  const parts = [wide!.getByRole('img'), wide!.getByRole('button', { name: '30D' })]
  // Compares the right and bottom edges, where content that is too large for the cell would stick
  // out. For a cell at x = 100 that is 400 wide, a part has to end before 500.
  for (const part of parts) {
    await expect(part).toBeVisible()
    const { x, y, width, height } = (await part.boundingBox())!
    expect(x + width).toBeLessThan(cell.x + cell.width)
    expect(y + height).toBeLessThan(cell.y + cell.height)
  }
  // On a small tablet two columns are narrow, but wide enough for the chart and its buttons.
  await page.setViewportSize({ width: 1024, height: 768 })
  // The new layout needs a moment. Without this wait, the checks below could still see the wider
  // cell and pass too early.
  await expect.poll(async () => (await wide!.boundingBox())!.width).toBeLessThan(240)
  for (const part of parts) await expect(part).toBeVisible()
})

test('Shift+Tab moves up a long page from its end, through tiles that weren’t drawn yet', async ({
  page,
  hub,
}) => {
  // A narrow window makes the page long, so that many tiles are off the screen when the focus
  // starts at the end.
  await page.setViewportSize({ width: 390, height: 844 })
  await signIn(page, hub)
  await page.goto('/settings/charts')
  const tiles = page.getByRole('main').getByTitle(/^View .* history$/)
  await expect(tiles.first()).toBeVisible()
  // Scrolling to the last heading gets the tiles there drawn. Before that, `tiles.last()` would be
  // the last one drawn so far, not the end of the page.
  await page.getByRole('main').getByRole('heading', { level: 3 }).last().scrollIntoViewIfNeeded()
  await expect(tiles.last()).toBeInViewport()
  await tiles.last().focus()
  for (let press = 0; press < 30; press++) {
    await page.keyboard.press('Shift+Tab')
    // If the tile above weren't drawn in time, the focus would skip it or leave the main area. In
    // the second case `:focus` matches nothing here and the test fails at that press.
    await expect(page.getByRole('main').locator(':focus')).toBeInViewport()
  }
})
