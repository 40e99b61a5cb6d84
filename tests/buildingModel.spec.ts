/*
 * Tests the dashboard that shows a building model with devices pinned to it. The helpers open the
 * dashboard, wait for the first drawn view and switch on editing, after which a test acts with the
 * mouse, keyboard or fingers. Results are checked twice: on the screen, by the position of the
 * pins, and in the journal of the hub, which holds the requests that arrived. Coordinates from a
 * pin's box are valid just for the current view, so tests wait for the view to settle and measure
 * again after it changes.
 */
import type { Page } from '@playwright/test'
import { houseModel } from '../hub/home/building/house'
import { fingerOn } from './finger'
import { expect, signIn, test } from './hub'

/**
 * Serves both to count the downloads of the model and to replace the file with a broken one.
 */
const FILE = 'GET /building-models/house'
/**
 * The numbers of pins start at 1, so pin 5 is the widget at index 4 of its dashboard.
 */
const pin = (page: Page, number: number) => page.locator(`[data-widget=building-${number}]`)
const WORKTOP = 5
const GARAGE_DOOR = 12

// Without a graphics card drawing the model is slow, so draw fewer pixels.
test.use({ deviceScaleFactor: 0.5 })

async function open(page: Page) {
  await page.goto('/dashboards/building')
  await shown(page)
}

/** Waits until the model is loaded and its first view is drawn. */
async function shown(page: Page) {
  await expect(pin(page, WORKTOP)).toBeVisible()
  await expect(page.getByText('Loading IFC model')).toBeHidden()
}

/**
 * The menu item is a toggle, so this must be called while editing is off. Waiting for the button
 * makes sure that the mode has changed.
 */
async function edit(page: Page) {
  await page.getByRole('button', { name: 'Dashboard actions' }).click()
  await page.getByRole('menuitem', { name: 'Toggle edit mode' }).click()
  await expect(page.getByRole('button', { name: 'Add device' })).toBeVisible()
}

/**
 * Gives the point in the coordinates that the mouse uses: a pin at x 100 with a width of 60 has
 * its middle at 130. The pin must be visible, as it has no box otherwise.
 */
const middleOf = async (page: Page, number: number) => {
  const { x, y, width, height } = (await pin(page, number).boundingBox())!
  return { x: x + width / 2, y: y + height / 2 }
}

test('the building model is downloaded only when its dashboard opens, and a lamp is switched in it', async ({
  page,
  hub,
}) => {
  const heavy: string[] = []
  // Listens before signing in, so that a download during the start of the app would be noticed as
  // well.
  page.on('request', (request) => {
    if (/BimLayout|web-ifc/.test(request.url())) heavy.push(request.url())
  })
  await signIn(page, hub)
  await page.goto('/dashboards/home')
  const menu = page.getByRole('navigation', { name: 'Dashboards' })
  await expect(page.getByText('Worktop')).toBeVisible()
  // The home dashboard is fully shown by now, so nothing of the model's code may have been
  // requested.
  expect(heavy).toEqual([])
  await menu.getByRole('link', { name: 'Building' }).click()
  await shown(page)

  await page.getByRole('button', { name: 'Kitchen', exact: true }).click()
  await expect(page.getByText('Ground mode')).toBeVisible()
  const lamp = pin(page, WORKTOP)
  await expect(lamp.getByText('On', { exact: true })).toBeVisible()
  await lamp.locator('[data-press]').click()
  await expect(lamp.getByText('Off', { exact: true })).toBeVisible()

  // Returning to the dashboard keeps the view, and doesn't download the model again.
  await menu.getByRole('link', { name: 'Home' }).click()
  await expect(page.getByText('Worktop')).toBeVisible()
  await menu.getByRole('link', { name: 'Building' }).click()
  await expect(page.getByText('Ground mode')).toBeVisible()
  // The dashboard was opened twice, but the file was requested once.
  expect(hub.journal.of(FILE)).toHaveLength(1)
})

test('turning the model doesn’t place a device, but a click on a wall does', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await open(page)
  await edit(page)
  await page.getByRole('button', { name: 'Add device' }).click()
  const hint = page.getByText('Click a surface on the model')
  await expect(hint).toBeVisible()
  const { x, y } = await middleOf(page, WORKTOP)
  await page.mouse.move(x, y)
  await page.mouse.down()
  // Moving 40 px with the button held turns the model. The hint must remain, since releasing the
  // button after that isn't a click on a surface.
  await page.mouse.move(x + 40, y, { steps: 4 })
  await page.mouse.up()
  await expect(hint).toBeVisible()

  // Placing a device is cancelled by its own button, and when editing ends.
  await page.getByRole('button', { name: 'Add device' }).click()
  await expect(hint).toBeHidden()
  await page.getByRole('button', { name: 'Add device' }).click()
  await page.getByRole('button', { name: 'Done Editing' }).click()
  await expect(hint).toBeHidden()
  // Editing is switched on again to show that the unfinished placing doesn't come back with it.
  await edit(page)
  await expect(hint).toBeHidden()

  await page.getByRole('button', { name: 'Add device' }).click()
  // The same point on the screen as before, but pressed without moving, so now it places a device.
  await page.mouse.click(x, y)
  const picker = page.getByRole('dialog', { name: 'Add Device Widget' })
  await picker.getByPlaceholder('Search devices').fill('Cooker')
  await picker.getByRole('checkbox', { name: 'Cooker Hood' }).click()
  await picker.getByRole('button', { name: 'Add 1 device' }).click()
  await expect.poll(() => hub.journal.of('POST /dashboards/building/widgets')).toHaveLength(1)
  // The position depends on where the click hits the model, so any number will do. The size is
  // fixed.
  expect(hub.journal.of('POST /dashboards/building/widgets')[0]!.body).toMatchObject({
    widget_type: 'device-icon',
    widget_config: {
      id: 'cooker-hood',
      x3d: expect.any(Number),
      normalY: expect.any(Number),
      ifcElementId: expect.any(Number),
      w: 115,
      h: 115,
    },
  })
  await expect(page.getByRole('button', { name: 'Cooker Hood' })).toBeAttached()
})

test('a pin is moved over the model, enlarged and deleted', async ({ page, hub }) => {
  await signIn(page, hub)
  await open(page)
  await edit(page)
  // Lists the configurations that were sent for this pin so far, so its length also tells how
  // often the pin was saved.
  const saved = () =>
    hub.journal
      .of(`PUT /dashboards/widgets/building-${WORKTOP}`)
      .map(({ body }) => (body as { widgetConfig: Record<string, number> }).widgetConfig)
  // Leaves the button pressed, which allows a test to cancel the movement before it ends. The
  // function drag releases it.
  const pull = async (from: { x: number; y: number }, way: number) => {
    await page.mouse.move(from.x, from.y)
    await page.mouse.down()
    await page.mouse.move(from.x + way, from.y + way, { steps: 4 })
  }
  const drag = async (from: { x: number; y: number }, way: number) => {
    await pull(from, way)
    await page.mouse.up()
  }
  const before = hub.home.dashboards.find(({ id }) => id === 'building')!.widgets[WORKTOP - 1]!
    .widgetConfig!
  const from = await middleOf(page, WORKTOP)
  await pull(from, 30)
  await expect.poll(() => middleOf(page, WORKTOP)).not.toEqual(from)
  // Escape during the movement puts the pin back. Releasing the button afterwards must save
  // nothing, which is why the next drag is expected to be the first save.
  await page.keyboard.press('Escape')
  await expect.poll(() => middleOf(page, WORKTOP)).toEqual(from)
  await page.mouse.up()
  await drag(from, 30)
  await expect.poll(saved).toHaveLength(1)
  expect(saved()[0]!.x3d).toBeGreaterThan(Number(before.x3d))
  expect(saved()[0]).toMatchObject({ id: before.id, w: before.w })
  const to = await middleOf(page, WORKTOP)
  // The pin must follow the mouse to within 3 px. If it moved by 31 and 29 instead of 30 and 30,
  // the distance would be about 1.4.
  expect(Math.hypot(to.x - from.x - 30, to.y - from.y - 30)).toBeLessThan(3)

  const box = (await pin(page, WORKTOP).boundingBox())!
  // Starts 2 px outside the lower right corner, where dragging changes the size instead of the
  // position.
  await drag({ x: box.x + box.width + 2, y: box.y + box.height + 2 }, 20)
  await expect.poll(saved).toHaveLength(2)
  // The width must grow by more than the 20 px that the mouse moved: a saved width of 100 would
  // have to exceed 120.
  expect(saved()[1]!.w).toBeGreaterThan(Number(before.w) + 20)

  const question = page.getByRole('alertdialog', { name: 'Delete this widget?' })
  // The click selects the pin, so that the key applies to it.
  await pin(page, WORKTOP).click()
  await page.keyboard.press('Delete')
  await question.getByRole('button', { name: 'Cancel' }).click()
  await expect(question).toBeHidden()
  await pin(page, WORKTOP).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  await question.getByRole('button', { name: 'Delete' }).click()
  await expect(pin(page, WORKTOP)).toHaveCount(0)
})

test('on a phone a small pin can be dragged by its edge, and all buttons can be reached', async ({
  browser,
  hub,
}) => {
  const phone = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true }
  // This page is created by hand with touch input, so it needs the address of the hub and the
  // lower pixel density explicitly.
  const page = await browser.newPage({ baseURL: hub.url, ...phone, deviceScaleFactor: 0.5 })
  await signIn(page, hub)
  await open(page)
  await edit(page)
  for (const name of ['Replace model', 'Delete Garden', 'Widget list']) {
    // A trial click fails if something covers the button, but it triggers nothing, so neither the
    // model nor the view is changed.
    await page.getByRole('button', { name }).click({ trial: true })
  }
  await page.getByRole('button', { name: 'Delete Ground Floor' }).click()
  const question = page.getByRole('alertdialog', { name: 'Delete "Ground Floor"?' })
  await question.getByRole('button', { name: 'Cancel' }).click()
  await expect(question).toBeHidden()

  await page.getByRole('button', { name: 'Garden', exact: true }).click()
  const garage = pin(page, GARAGE_DOOR)
  // Waits for the camera to reach the garden, where the pin is small. Its box is measured after
  // that.
  await expect.poll(async () => (await garage.boundingBox())!.width).toBeLessThan(60)
  const box = (await garage.boundingBox())!
  const { x, y, width, height } = box
  const finger = await fingerOn(page)
  // Two fingers move none of the pins under them.
  const [one, other] = [await middleOf(page, WORKTOP), await middleOf(page, GARAGE_DOOR)]
  await finger.press(one)
  // The second finger joins while the first is still down, on another pin. From then on the
  // gesture belongs to the model.
  await finger.press(one, other)
  await finger.move(one, { x: other.x - 10, y: other.y - 20 })
  await finger.lift()
  expect(await garage.boundingBox()).toEqual(box)

  // Starts 4 px inside the lower right corner, which on a small pin is close to the handle for
  // resizing.
  await finger.swipe({ x: x + width - 4, y: y + height - 4 }, -10, -20)
  const saved = () => hub.journal.of(`PUT /dashboards/widgets/building-${GARAGE_DOOR}`)
  await expect.poll(saved).toHaveLength(1)
  // The unchanged size shows that the pin was moved, not resized.
  expect(saved()[0]!.body).toMatchObject({ widgetConfig: { w: 140, h: 140 } })
  // The trial click on one view and the cancelled question about the other must not have deleted
  // anything.
  expect(hub.journal.of('DELETE /dashboards')).toEqual([])
  await page.close()
})

test('if a saved view misses the current building, the whole building is shown with its pins', async ({
  page,
  hub,
}) => {
  // The camera stands far from the house and looks along x, from 400 to 500, so no part of the
  // building is in sight.
  const away = { x: 400, y: 60, z: 400 }
  const view = { id: 'old', name: 'Old', cameraPosition: away, cameraTarget: { ...away, x: 500 } }
  // With status 200 this isn't an error but a replaced answer: the dashboard gets this one view.
  hub.faults.fail('GET /dashboards/building/viewpoints', 200, [view])
  await signIn(page, hub)
  await open(page)
  await expect(page.getByRole('button', { name: 'Old' })).toBeVisible()
  const place = await middleOf(page, WORKTOP)
  const { width, height } = page.viewportSize()!
  expect([place.x < width, place.y < height]).toEqual([true, true])
  // Resizing draws the view again. If the pin had been in a wrong place, it would move now.
  await page.setViewportSize({ width, height: height - 100 })
  await expect.poll(() => middleOf(page, WORKTOP)).not.toEqual(place)
  await page.setViewportSize({ width, height })
  // The same size must give the same place again, so the first position already matched the drawn
  // view.
  await expect.poll(() => middleOf(page, WORKTOP)).toEqual(place)
  await expect(pin(page, WORKTOP)).toBeVisible()
})

test('a saved view restores its section cut and hidden layers', async ({ page, hub }) => {
  await signIn(page, hub)
  await open(page)
  await edit(page)
  await page.getByRole('button', { name: 'Layer visibility' }).click()
  const roof = page.getByRole('checkbox', { name: 'ROOF' })
  await roof.click()
  // Selects a pin on purpose, because the keys pressed in the dialog below must not act on it.
  await pin(page, WORKTOP).click()
  await page.getByRole('button', { name: 'Save current camera view' }).click()
  const dialog = page.getByRole('dialog', { name: 'Save Viewpoint' })
  const name = dialog.getByPlaceholder('e.g. Living Room')
  await expect(name).toBeFocused()
  await name.fill('Open roof!')
  // Removes the exclamation mark from the name, which is saved as "Open roof". The selected pin
  // must survive this key.
  await page.keyboard.press('Backspace')
  await page.keyboard.press('Enter')
  await expect.poll(() => hub.journal.of('POST /dashboards/building/viewpoints')).toHaveLength(1)
  expect(hub.journal.of('POST /dashboards/building/viewpoints')[0]!.body).toMatchObject({
    name: 'Open roof',
    settings: {
      clipEnabled: true,
      clipHeightY: expect.any(Number),
      hiddenLayers: expect.arrayContaining(['ROOF']),
      groundMode: false,
    },
  })
  await expect(pin(page, WORKTOP)).toBeAttached()

  const cut = page.getByRole('button', { name: 'Section cut (horizontal clip)' })
  // Another view comes in between that has neither the cut nor the hidden roof. Otherwise the
  // settings might simply have stayed as they were.
  await page.getByRole('button', { name: 'Garden', exact: true }).click()
  await expect(cut).toHaveAttribute('aria-pressed', 'false')
  await expect(roof).toBeChecked()
  await page.getByRole('button', { name: 'Open roof', exact: true }).click()
  await expect(cut).toHaveAttribute('aria-pressed', 'true')
  await expect(roof).not.toBeChecked()
})

test('a broken model file shows an error, and the next file is displayed at once', async ({
  page,
  hub,
}) => {
  // The hub reports success but sends text, so the failure arises when the file is read, not when
  // it is requested.
  hub.faults.fail(FILE, 200, 'no model at all')
  await signIn(page, hub)
  await page.goto('/dashboards/building')
  await expect(page.getByRole('alert')).toContainText('This file is not an IFC model')
  // The pins are still there even though no model could be drawn.
  await expect(pin(page, WORKTOP)).toBeAttached()

  // The upload is sent by the test itself and not by the page, so it has to carry the token of the
  // signed-in user.
  const token = await page.evaluate(() => localStorage.getItem('accessToken'))
  const body = new FormData()
  body.append('bim_model', new File([houseModel()], 'House.IFC'))
  body.append('bim_model_name', 'House')
  const headers = { Authorization: `Bearer ${token}` }
  const url = `${hub.url}/api/dashboards/building/bim-models`
  expect((await fetch(url, { method: 'POST', headers, body })).status).toBe(201)

  // Saving the dashboard's settings unchanged is enough for the page to pick up the new model. The
  // page isn't reloaded.
  await page.getByRole('button', { name: 'Dashboard actions' }).click()
  await page.getByRole('menuitem', { name: 'Edit dashboard' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Save' }).click()
  await expect(page.getByRole('alert')).toBeHidden()
  await shown(page)
  // The section cut belonged to the previous model, so it is off.
  await edit(page)
  const cut = page.getByRole('button', { name: 'Section cut (horizontal clip)' })
  await expect(cut).toHaveAttribute('aria-pressed', 'false')
})

test('beside the menu of a tablet only one panel is open at a time', async ({ page, hub }) => {
  await page.setViewportSize({ width: 1024, height: 768 })
  await signIn(page, hub)
  await open(page)
  await edit(page)
  const lighting = page.getByRole('region', { name: 'Sun & Lighting' })
  // The title goes on after the bracket, so just its beginning is matched.
  const list = page.getByRole('region', { name: /^Widgets \(/ })
  await page.getByRole('button', { name: 'Sun & lighting' }).click()
  await expect(lighting).toBeVisible()
  await page.getByRole('toolbar').getByRole('button', { name: 'Widget list' }).click()
  await expect(list).toBeVisible()
  await expect(lighting).toBeHidden()
  // Checks the opposite order too: each of the two panels must close the other.
  await page.getByRole('button', { name: 'Sun & lighting' }).click()
  await expect(lighting).toBeVisible()
  await expect(list).toBeHidden()
})
