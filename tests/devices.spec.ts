/*
 * Checks the device lists, and the dialogs that open from them, against a hub whose data the tests
 * prepare. A test usually changes `hub.home`, signs in, opens the page and compares what is drawn,
 * so data that the first load should contain has to be changed before. Beyond the contents, some
 * tests measure the browser itself: positions on the screen, touch, DOM nodes in memory, and how
 * many rows are rendered. Tests that open their own page or hub also close it.
 */
import { startHub } from '../hub/server'
import { fingerOn } from './finger'
import { expect, signIn, waitUntilClickable, test } from './hub'

test('the search finds devices by room, and says when there are none', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/devices')
  const main = page.getByRole('main')
  await page.getByPlaceholder('Search devices...').fill('no room')
  await expect(main.getByText('Robot Vacuum')).toBeVisible()
  // A list as the expected value also fixes the number of headings, so no group without a match
  // may remain.
  await expect(main.getByRole('heading', { level: 2 })).toHaveText(['No Area'])
  await page.getByPlaceholder('Search devices...').fill('piano')
  await expect(main.getByText('No devices found')).toBeVisible()
  await page.getByPlaceholder('Search devices...').fill('kitchen')
  await page.getByRole('tab', { name: 'Types' }).click()
  await expect(main.getByRole('heading', { level: 2 }).first()).toHaveText('Light')
})

test('an unknown icon is replaced by the default icon of the device type', async ({
  page,
  hub,
}) => {
  // "sensor" differs from the default "sensors" by one letter, so the check below can tell them
  // apart.
  hub.home.devices.find(({ id }) => id === 'living-air')!.icon = 'sensor'
  await signIn(page, hub)
  await page.goto('/devices')
  const tile = page.getByRole('button', { name: 'Living Room Air' })
  await expect(tile.locator('[data-icon]')).toHaveAttribute('data-icon', 'sensors')
})

test('the badges of many automations don’t cover the device’s icon', async ({ page, hub }) => {
  const [automation] = hub.home.automations
  // Adds four copies, numbered 2 to 5, to the one automation that is taken as a pattern. They
  // share its name, so the title below finds all five badges.
  for (let more = 2; more <= 5; more++) {
    hub.home.automations.push({ ...automation!, id: `more-${more}` })
  }
  await page.setViewportSize({ width: 390, height: 844 })
  await signIn(page, hub)
  await page.goto('/devices')
  const press = page.getByRole('button', { name: 'Hall Light' })
  // Takes the whole list item that contains the button, so that badges beside the button are found
  // as well.
  const tile = page.getByRole('listitem').filter({ has: press })
  const badges = tile.getByTitle(automation!.name)
  await expect(badges).toHaveCount(5)
  const icon = press.locator('[data-icon]')
  const { x, y, width, height } = (await icon.boundingBox())!
  for (const badge of await badges.all()) {
    const box = (await badge.boundingBox())!
    // A badge is clear of the icon if it begins at the icon's right edge or further right, or at
    // its lower edge or below. With an icon from x = 20 to 44, a badge at 44 passes, and one at 40
    // passes only if it lies lower.
    expect(box.x >= x + width || box.y >= y + height).toBe(true)
  }
})

test('an address with a device ID opens the device’s controls only once', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/devices?deviceId=floor-lamp')
  const dialog = page.getByRole('dialog')
  await expect(dialog).toContainText('Floor Lamp')
  await page.keyboard.press('Escape')
  await expect(dialog).toBeHidden()
  // A new value makes the page update while the device ID may still be in the address. Waiting for
  // "33%" ensures that the update has arrived before the dialog is checked.
  hub.home.setValue('floor-lamp', 'brightness', 33)
  await expect(page.getByRole('main').getByText('33%')).toBeVisible()
  await expect(dialog).toBeHidden()
})

test('a finger turns the dial without scrolling the page', async ({ browser, hub }) => {
  const page = await browser.newPage({
    baseURL: hub.url,
    hasTouch: true,
    viewport: { width: 390, height: 844 },
  })
  await signIn(page, hub)
  await page.goto('/devices?deviceId=living-heating')
  const dial = page.getByRole('slider', { name: 'Target temperature' })
  await expect(dial).toBeVisible()
  await waitUntilClickable(page.getByRole('dialog'))
  // Waits until the dialog has finished its opening animations. A position measured while it still
  // moves would send the finger to the wrong place.
  await dial.evaluate((element) =>
    Promise.all(
      element
        .closest('[role=dialog]')!
        .getAnimations()
        .map(({ finished }) => finished),
    ),
  )
  const { x, y } = (await dial.boundingBox())!
  const { swipe } = await fingerOn(page)
  await swipe({ x: x + 25, y: y + 120 }, 95, -95)
  const asked = () =>
    hub.journal.of('POST /devices/living-heating/values/target_temperature/control').at(-1)
  // The request goes out some time after the gesture, so the last one is polled. Until there is
  // one, `asked` returns `undefined`, which doesn't match.
  await expect.poll(asked).toMatchObject({ body: { value: 21 } })
  await page.close()
})

test('closed dialogs leave no elements in memory', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/devices')
  const dialog = page.getByRole('dialog')
  // The DevTools protocol gives access to the garbage collector and the node count. It needs a
  // Chromium browser.
  const memory = await page.context().newCDPSession(page)
  // Opens and closes the same dialog several times, then counts the nodes that are left. Removed
  // nodes count until they are collected, so the collection has to come first.
  async function nodesAfter(openings: number) {
    for (let opening = 0; opening < openings; opening++) {
      await page.getByRole('button', { name: 'Floor Lamp' }).click()
      await expect(dialog).toContainText('Last updated')
      await page.keyboard.press('Escape')
      await expect(dialog).toBeHidden()
    }
    await memory.send('HeapProfiler.collectGarbage')
    return (await memory.send('Memory.getDOMCounters')).nodes
  }
  // Two openings come before the first count, so that whatever is created once and kept is part of
  // the baseline.
  const before = await nodesAfter(2)
  // Allows fewer than 300 new nodes for six openings, which is less than 50 for each.
  expect(await nodesAfter(6)).toBeLessThan(before + 300)
})

test('of a thousand devices only those near the screen are rendered', async ({ browser }) => {
  // This test needs its own hub for the extra devices. Simulated activity is switched off, so that
  // nothing changes while elements are counted.
  const hub = await startHub({ extraDevices: 1000, simulateActivity: false })
  const page = await browser.newPage({ baseURL: hub.url })
  await signIn(page, hub)
  await page.goto('/devices')
  const tiles = page.locator('main [data-press]')
  await expect(tiles.first()).toBeVisible()
  expect(await tiles.count()).toBeLessThan(250)
  // The last list item exists from the start, but its tile is expected only after scrolling there.
  const last = page.locator('main li').last()
  await last.scrollIntoViewIfNeeded()
  await expect(last.locator('[data-press]')).toBeVisible()

  await page.goto('/settings/devices')
  await expect(page.getByRole('listitem').getByText('Robot Vacuum')).toBeAttached()
  await page.getByRole('tab', { name: 'Table' }).click()
  const rows = page.getByRole('combobox', { name: /^Room of / })
  await expect(rows.first()).toBeVisible()
  expect(await rows.count()).toBeLessThan(50)
  // Rows are drawn before they scroll into view, so that the user never sees empty ones.
  await rows.first().hover()
  await page.mouse.wheel(0, 3000)
  const tops = () => rows.evaluateAll((all) => all.map((row) => row.getBoundingClientRect().top))
  const { height } = page.viewportSize()!
  // Some row has to start more than 60 pixels below the window, so beyond 780 in a window of 720.
  // While no row is drawn, the maximum is -Infinity and the poll goes on.
  await expect.poll(async () => Math.max(...(await tops()))).toBeGreaterThan(height + 60)
  await page.close()
  await hub.stop()
})
