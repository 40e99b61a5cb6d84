/*
 * Tests a floor plan and its pins in the browser: dragging, zooming, editing, and uploading the
 * picture. Tests that need certain widgets call `open`, which replaces those of one dashboard in
 * the hub's data before the page is loaded, and then find them as `w0`, `w1` and so on. What the
 * page sent is read from `hub.journal`, and `hub.faults` replaces the hub's answer to a chosen
 * request. Gestures are given in pixels of the screen, while the hub stores positions in units of
 * the plan, so some tests convert between the two.
 */
import type { Page } from '@playwright/test'
import type { RunningHub } from '../hub/server'
import { fingerOn, middleOf } from './finger'
import { returnToTab, expect, waitForSocket, signIn, test } from './hub'

/**
 * `id` is the id of the widget, which `open` assigns, not that of the device it shows.
 */
const pin = (page: Page, id: string) => page.locator(`[data-widget=${id}]`)
const zoom = (page: Page) => page.getByRole('group', { name: 'Zoom' }).getByRole('status')

async function choose(page: Page, action: string) {
  await page.getByRole('button', { name: 'Dashboard actions' }).click()
  await page.getByRole('menuitem', { name: action }).click()
}

/** Opens a floor plan that has only these widgets. */
async function open(page: Page, hub: RunningHub, widgets: [type: string, config: object][]) {
  const board = hub.home.dashboards.find(({ id }) => id === 'floor-plan')!
  // The first widget of the dashboard is the template for the fields that a test doesn't give. Ids
  // follow the order of the list, so `w0` is the first entry.
  board.widgets = widgets.map(([widgetType, widgetConfig], index) => ({
    ...board.widgets[0]!,
    id: `w${index}`,
    widgetType,
    widgetConfig: { xPct: 1, ...widgetConfig },
  }))
  await signIn(page, hub)
  await page.goto('/dashboards/floor-plan')
  // This waits for the first widget, so the list must not be empty.
  await expect(pin(page, 'w0')).toBeVisible()
}

/**
 * Drags a pin by its middle. The distances are pixels of the screen, and the five steps give the
 * page movements between press and release.
 */
async function drag(page: Page, id: string, right: number, down: number) {
  const { x, y, width, height } = (await pin(page, id).boundingBox())!
  await page.mouse.move(x + width / 2, y + height / 2)
  await page.mouse.down()
  await page.mouse.move(x + width / 2 + right, y + height / 2 + down, { steps: 5 })
  await page.mouse.up()
}

test('dragging the floor plan by its devices controls none of them, but a click does', async ({
  page,
  hub,
}) => {
  await open(page, hub, [
    ['device-button', { id: 'worktop', x: 200, y: 200, w: 240, h: 160 }],
    ['device-control', { id: 'living-heating', x: 900, y: 200, w: 620, h: 760 }],
    ['device-icon', { id: 'floor-lamp', x: 300, y: 700, w: 100, h: 100 }],
    ['device-icon', { id: 'front-door-camera', x: 500, y: 700, w: 100, h: 100 }],
  ])
  // This is a function because the journal grows during the test, and `expect.poll` has to count
  // anew at each attempt.
  const commands = () => hub.journal.entries.filter(({ path }) => path.endsWith('/control')).length
  const dial = page.getByRole('slider', { name: 'Target temperature' }).locator('..')
  await expect(dial).toBeVisible()
  const { x, y, width, height } = (await dial.boundingBox())!
  // This point is near the left edge of the dial and a little above its middle. On a dial of 300
  // by 300 pixels it is 30 from the left and 120 from the top.
  const onRing = [x + width * 0.1, y + height * 0.4] as const

  await page.mouse.move(...onRing)
  await page.mouse.wheel(0, -100)
  await expect(zoom(page)).not.toHaveText('100%')
  // The position is measured after zooming, because zooming moves the pins on the screen.
  const before = (await pin(page, 'w2').boundingBox())!
  await page.mouse.down()
  await page.mouse.move(onRing[0] - 60, onRing[1] - 30, { steps: 4 })
  await page.mouse.up()
  // The pointer went 60 pixels to the left and the plan should follow it. Asking for more than 40
  // leaves a tolerance of 20.
  await expect
    .poll(async () => (await pin(page, 'w2').boundingBox())!.x)
    .toBeLessThan(before.x - 40)
  await drag(page, 'w0', 30, 0)
  await drag(page, 'w2', 30, 0)
  await expect(page.getByRole('dialog')).toHaveCount(0)
  // By now the plan was dragged by the dial, by a button and by an icon. The clicks below reach
  // the same three widgets, which shows that they do respond when they are not dragged.
  expect(commands()).toBe(0)

  await pin(page, 'w0').locator('[data-press]').click()
  await expect.poll(commands).toBe(1)
  // The drags have moved the plan, so the dial has to be measured again before it is clicked.
  const ring = (await dial.boundingBox())!
  await page.mouse.click(ring.x + ring.width * 0.1, ring.y + ring.height * 0.4)
  await expect.poll(commands).toBe(2)
  await pin(page, 'w2').getByRole('button').click()
  await expect(page.getByRole('dialog', { name: 'Floor Lamp' })).toBeVisible()
  await page.keyboard.press('Escape')
  await pin(page, 'w3').getByRole('button').click()
  const camera = page.getByRole('dialog', { name: 'Front Door Camera' })
  await expect(camera.locator('video')).toBeVisible()
})

test('a card is as high as its box, or higher if its content needs more', async ({ page, hub }) => {
  await open(page, hub, [
    ['webpage', { title: 'Paper', x: 0, y: 0, w: 768, h: 378 }],
    ['device-list', { maxDevices: 6, x: 800, y: 0, w: 384, h: 270 }],
    ['device-button', { id: 'worktop', x: 1200, y: 0, w: 154, h: 86 }],
    ['solar', { x: 0, y: 500, w: 422, h: 238 }],
    ['device-list', { maxDevices: 12, x: 1400, y: 0, w: 384, h: 200 }],
  ])
  // The heights may only be measured once the content is there, because `w4` grows with its twelve
  // tiles.
  await expect(pin(page, 'w4').locator('[data-press]')).toHaveCount(12)
  await expect(pin(page, 'w3').getByRole('table')).toBeVisible()
  // `offsetHeight` is the height in the layout, which CSS transforms don't change. It can
  // therefore be compared with `h` even if the plan is scaled to fit the window.
  const heights = await page
    .locator('[data-widget]')
    .evaluateAll((cards: HTMLElement[]) => cards.map(({ offsetHeight }) => offsetHeight))
  expect(heights.slice(0, 4)).toEqual([378, 270, 86, 238])
  // The card needs three rows of four tiles.
  expect(heights[4]).toBeGreaterThan(240)
  expect(heights[4]).toBeLessThan(500)
})

test('pins are moved together, and return to their place if the hub refuses', async ({
  page,
  hub,
}) => {
  await open(page, hub, [
    ['device-icon', { id: 'floor-lamp', x: 300, y: 300, w: 100, h: 100 }],
    ['device-icon', { id: 'television', x: 600, y: 300, w: 100, h: 100 }],
    ['device-icon', { id: 'bookshelf', x: 1000, y: 300, w: 100, h: 100 }],
  ])
  await choose(page, 'Toggle edit mode')
  // Lists `[x, y, w]` for each request that saved this widget. An empty list means that the page
  // never sent one, and `.at(-1)` gives the latest.
  const saved = (id: string) =>
    hub.journal.of(`PUT /dashboards/widgets/${id}`).map(({ body }) => {
      const { x, y, w } = (body as { widgetConfig: Record<string, number> }).widgetConfig
      return [x, y, w]
    })
  // The pin is 100 units wide, so this is the number of screen pixels per unit. If the pin is
  // drawn 60 pixels wide, a unit is 0.6 pixels, and a drag by `100 * unit` covers 60 pixels.
  const unit = (await pin(page, 'w0').boundingBox())!.width / 100

  await pin(page, 'w0').click()
  // Control adds the second pin to the selection, so dragging `w1` takes `w0` along. Both move by
  // 100 and 200 units: `w0` from 300, 300 to 400, 500 and `w1` from 600, 300 to 700, 500. `w2`
  // isn't selected and must not be saved.
  await pin(page, 'w1').click({ modifiers: ['Control'] })
  await drag(page, 'w1', 100 * unit, 200 * unit)
  await expect.poll(() => saved('w1')).toEqual([[700, 500, 100]])
  expect([saved('w0'), saved('w2')]).toEqual([[[400, 500, 100]], []])

  const home = (await pin(page, 'w2').boundingBox())!
  // The fault has to be in place before the drag, because the page saves the new position when the
  // pin is released.
  hub.faults.fail('PUT /dashboards/widgets/w2', 500, { error: 'Disk full' })
  await drag(page, 'w2', 0, 100 * unit)
  await expect(page.getByText('Disk full')).toBeVisible()
  await expect.poll(() => pin(page, 'w2').boundingBox()).toEqual(home)
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('ArrowRight')
  // Each press of the arrow key moves the pin by 10 units, so two lead from 1000 to 1020. The 300
  // for `y` shows that the refused drag left nothing behind.
  await expect.poll(() => saved('w2').at(-1)).toEqual([1020, 300, 100])

  await pin(page, 'w2').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Resize' }).click()
  await page.getByLabel('Width (px)').fill('200')
  await page.getByRole('button', { name: 'Apply' }).click()
  await expect.poll(() => saved('w2').at(-1)).toEqual([1020, 300, 200])
  await page.getByRole('button', { name: 'Configure widget' }).click()
  await page.getByLabel('Y (px)').fill('455')
  await page.getByRole('button', { name: 'Save' }).click()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  // Saving the dialog must change `y` alone. It has to keep the `x` from the arrow keys and the
  // width from the resizing, not the values the test began with.
  expect(hub.journal.of('PUT /dashboards/widgets/w2').at(-1)!.body).toMatchObject({
    widgetConfig: { id: 'bookshelf', x: 1020, y: 455, w: 200, h: 100 },
  })

  await pin(page, 'w2').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Duplicate' }).click()
  await expect(page.locator('[data-widget]')).toHaveCount(4)

  await pin(page, 'w0').click()
  await page.keyboard.press('Control+a')
  await page.keyboard.press('Delete')
  // The number in the question includes the duplicate: three pins from the start and one copy.
  const question = page.getByRole('alertdialog', { name: 'Delete these 4 widgets?' })
  await question.getByRole('button', { name: 'Delete' }).click()
  await expect(page.locator('[data-widget]')).toHaveCount(0)
})

test('a finger moves a pin without moving the plan, and the plan keeps its zoom and position', async ({
  browser,
  hub,
}) => {
  // Touch can only be switched on when a page is created, so the test opens a page of its own and
  // closes it at the end. The base URL is needed for the relative addresses in `open`.
  const page = await browser.newPage({ baseURL: hub.url, hasTouch: true })
  await open(page, hub, [['device-icon', { id: 'floor-lamp', x: 900, y: 500, w: 100, h: 100 }]])
  await choose(page, 'Toggle edit mode')
  const finger = await fingerOn(page)
  const plan = page.getByRole('img', { name: 'Floor Plan' })
  const place = (await plan.boundingBox())!
  const { x, y } = (await pin(page, 'w0').boundingBox())!
  await finger.swipe({ x: x + 20, y: y + 20 }, 100, 0)
  await expect.poll(() => hub.journal.of('PUT /dashboards/widgets/w0')).toHaveLength(1)
  // The same swipe would have shifted the picture if the plan had taken it for a movement of its
  // own.
  expect(await plan.boundingBox()).toEqual(place)

  // The fingers touch the plan above the pin, 200 pixels apart, and end 300 apart. The zoom is the
  // ratio of the two distances, 300 / 200, which is 150%.
  const [one, other] = [x - 100, x + 100]
  await finger.press({ x: one, y: y - 90 }, { x: other, y: y - 90 })
  await finger.move({ x: one - 50, y: y - 90 }, { x: other + 50, y: y - 90 })
  await finger.lift()
  await expect(zoom(page)).toHaveText('150%')
  const left = (await plan.boundingBox())!
  await page.getByRole('link', { name: 'Garden' }).click()
  await expect(page).toHaveURL(/garden$/)
  await page.getByRole('link', { name: 'Floor Plan' }).click()
  await expect(zoom(page)).toHaveText('150%')
  // A precision of 0 accepts a difference of less than half a pixel.
  await expect.poll(async () => (await plan.boundingBox())!.x).toBeCloseTo(left.x, 0)
  await page.close()
})

test('two fingers zoom the plan, and leave the pins under them where they are', async ({
  browser,
  hub,
}) => {
  const page = await browser.newPage({ baseURL: hub.url, hasTouch: true })
  await open(page, hub, [['device-icon', { id: 'floor-lamp', x: 900, y: 500, w: 100, h: 100 }]])
  await choose(page, 'Toggle edit mode')
  const finger = await fingerOn(page)
  const onPin = await middleOf(pin(page, 'w0'))
  const onPlan = { x: onPin.x + 100, y: onPin.y }
  // Expects two fingers to be down and spreads them from 100 to 200 pixels apart. Control+0 then
  // resets the zoom, so that the place of the pin can be compared with the one it had at the
  // start. The reset also lets the next gesture begin at 100%.
  const spread = async () => {
    await finger.move({ ...onPin, x: onPin.x - 50 }, { ...onPlan, x: onPlan.x + 50 })
    await finger.lift()
    await expect(zoom(page)).not.toHaveText('100%')
    await page.keyboard.press('Control+0')
    await expect.poll(() => middleOf(pin(page, 'w0'))).toEqual(onPin)
  }
  await finger.press(onPin)
  // `press` takes all fingers that are down, so the first finger is repeated here and the second
  // one is added.
  await finger.press(onPin, onPlan)
  await spread()
  // The second finger comes when the first one has already moved the pin.
  await finger.press(onPin)
  await finger.slide(onPin, { x: onPin.x, y: onPin.y + 50 })
  // The first finger is given at the place it has reached, 50 pixels lower. With its old position
  // it would jump back as the second one lands.
  await finger.press({ x: onPin.x, y: onPin.y + 50 }, onPlan)
  await spread()
  // Now the order is reversed: the first finger is on the plan and the second on the pin. Their
  // distance grows from 100 to 200 pixels, so the zoom is 200%.
  await finger.press(onPlan)
  await finger.press(onPlan, onPin)
  await finger.move({ ...onPlan, x: onPlan.x + 50 }, { ...onPin, x: onPin.x - 50 })
  await finger.lift()
  await expect(zoom(page)).toHaveText('200%')
  // None of the three gestures may have saved the pin, not even the one that had already begun to
  // move it.
  expect(hub.journal.of('PUT /dashboards/widgets/w0')).toEqual([])
  await page.close()
})

test('a new floor plan is shown as soon as its picture is uploaded', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/dashboards/home')
  await choose(page, 'Add dashboard')
  await page.getByLabel('Dashboard Name').fill('Attic')
  await page.getByRole('combobox', { name: 'Layout Type' }).click()
  await page.getByRole('option', { name: 'Floor Plan' }).click()
  await page.getByRole('button', { name: 'Create', exact: true }).click()
  await expect(page.getByText('No floor plan uploaded')).toBeVisible()
  // Creating the dashboard leads to its page, so the last part of the address is the new id. The
  // fault for the upload needs it below.
  const id = page.url().split('/').at(-1)

  await page.getByRole('button', { name: 'Upload Floor Plan' }).click()
  const dialog = page.getByRole('dialog', { name: 'Upload Floor Plan' })
  // Waiting for the file chooser has to start before the click, or its event could be missed. The
  // button has another name once a picture is shown, so the pattern accepts both. The content is
  // an SVG drawing whatever type is given.
  const pick = async (name: string, mimeType: string, width: number) => {
    const chooser = page.waitForEvent('filechooser')
    await dialog.getByRole('button', { name: /^(Click or drag|Floor plan preview)/ }).click()
    const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="600"/>`
    await (await chooser).setFiles({ name, mimeType, buffer: Buffer.from(drawing) })
  }
  await pick('notes.txt', 'text/plain', 10)
  await expect(dialog.getByRole('alert')).toHaveText('Please select an image file')
  // The type passes the first check, but the content is SVG text under the name of a PNG, so it
  // can't be decoded.
  await pick('attic.png', 'image/png', 10)
  await expect(dialog.getByRole('alert')).toHaveText('This file could not be read as a picture')
  // The file is only some dozens of bytes long, which gives the 0.0 MB. The question is about its
  // width of 3200 pixels.
  const question = page.getByRole('alertdialog', {
    name: /^Floor plan image is large \(0\.0 MB\)/,
  })
  await pick('attic.final.svg', 'image/svg+xml', 3200)
  // Closing the question discards the file, so it has to be picked again below.
  await question.getByRole('button', { name: 'Close' }).click()
  await expect(question).toBeHidden()
  await expect(dialog.getByText('attic.final.svg')).toBeHidden()
  await pick('attic.final.svg', 'image/svg+xml', 3200)
  await question.getByRole('button', { name: 'Use as it is' }).click()
  await expect(dialog.getByText('attic.final.svg')).toBeVisible()

  const upload = dialog.getByRole('button', { name: 'Upload', exact: true })
  // The fault applies to one request. The second click therefore succeeds, with the same picture
  // and without picking it again.
  hub.faults.fail(`POST /dashboards/${id}/floor-plans`, 507, { error: 'The disk is full' })
  await upload.click()
  await expect(dialog.getByRole('alert')).toHaveText('The disk is full')
  await upload.click()
  await expect(dialog).toBeHidden()

  // The plan is named after the file without its last extension, so `attic.final.svg` becomes
  // `attic.final`.
  const plan = page.getByRole('img', { name: 'attic.final' })
  // The whole picture is visible. It is 3200 pixels wide and 600 high.
  await expect
    .poll(async () => {
      // 3200 / 600 is 5.33, which is rounded to 5.3. A picture that is cropped or squeezed would
      // give another ratio.
      const { width, height } = (await plan.boundingBox())!
      return (width / height).toFixed(1)
    })
    .toBe('5.3')
  // `force` skips Playwright's check that the picture itself would receive the pointer, which
  // fails if another element lies over it.
  await plan.hover({ force: true, position: { x: 50, y: 50 } })
  await page.mouse.wheel(0, -100)
  await expect(zoom(page)).not.toHaveText('100%')
})

test('a floor plan uploaded by another user appears on the open dashboard', async ({
  page,
  hub,
}) => {
  // Here the fault is a successful answer with an empty list. `Infinity` keeps it in force for
  // each request until `clear` is called.
  hub.faults.fail('GET /dashboards/floor-plan/floor-plans', 200, [], Infinity)
  await signIn(page, hub)
  await page.goto('/dashboards/floor-plan')
  await expect(page.getByText('No floor plan uploaded')).toBeVisible()
  await waitForSocket(hub)
  // From now on the hub answers with the real plan. The test doesn't reload the page, so the
  // widgets appear only if the page asks again by itself.
  hub.faults.clear()
  await returnToTab(page)
  await expect(page.locator('[data-widget]').first()).toBeVisible()
})

test('a dashboard that becomes a floor plan takes the aspect ratio of its picture', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/dashboards/garden')
  await choose(page, 'Edit dashboard')
  const dialog = page.getByRole('dialog', { name: 'Edit Dashboard' })
  await dialog.getByRole('combobox', { name: 'Layout Type' }).click()
  await page.getByRole('option', { name: 'Floor Plan' }).click()
  const pick = async (width: number) => {
    const chooser = page.waitForEvent('filechooser')
    await dialog.getByRole('button', { name: /^(Click or drag|Floor plan preview)/ }).click()
    const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="900"/>`
    const file = { name: 'garden.svg', mimeType: 'image/svg+xml', buffer: Buffer.from(drawing) }
    await (await chooser).setFiles(file)
  }
  // The user picks a wrong picture first.
  await pick(1200)
  const breadth = dialog.getByLabel('Width')
  // 1200 by 900 is reduced to 4 by 3, so the field for the width shows 4.
  await expect(breadth).toHaveValue('4')
  await pick(600)
  // 600 by 900 is reduced to 2 by 3. The ratio of the second picture must replace that of the
  // first, and these are the numbers the hub stores in the end.
  await expect(breadth).toHaveValue('2')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog).toBeHidden()
  const { layoutConfig } = hub.home.dashboards.find(({ id }) => id === 'garden')!
  expect(layoutConfig).toEqual({ customRatioX: 2, customRatioY: 3 })
})
