/*
 * Tests the pages of the rooms: the overview, a single room, its edit form and its layout image.
 * Several tests change `hub.home` directly, refuse sockets or hold back an answer, to show that
 * the page is right without events and with late responses. The expectations look at the page, and
 * at the hub's journal where the content or number of requests matters. The upload test also
 * creates its own files and slows down the network.
 */
import type { Page } from '@playwright/test'
import { mkdtemp, open, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, signIn, test } from './hub'

const editor = (page: Page) => page.getByRole('dialog', { name: 'Edit Room' })
const title = (page: Page, name: string) => page.getByRole('heading', { level: 1, name })

test('on a phone the list of rooms opens with one tap, and closes after the choice', async ({
  page,
  hub,
}) => {
  // The list is behind a button at this width, so it must be opened before a room can be chosen.
  await page.setViewportSize({ width: 390, height: 844 })
  await signIn(page, hub)
  await page.goto('/rooms')
  await expect(page).toHaveURL(/\/rooms\/overview$/)
  const list = page.getByRole('navigation', { name: 'Rooms' })
  await page.getByRole('button', { name: 'Toggle rooms menu' }).click()
  await expect(list.getByRole('link', { name: 'All Rooms' })).toHaveAttribute(
    'aria-current',
    'page',
  )
  await list.getByRole('link', { name: 'Kitchen' }).click()
  await expect(list).toBeHidden()
  await expect(title(page, 'Kitchen')).toBeVisible()
  await expect(page.getByRole('button', { name: 'Worktop Lights' })).toBeVisible()
  // The same address led to the overview at first. After a room was chosen, it leads to that room.
  await page.goto('/rooms')
  await expect(title(page, 'Kitchen')).toBeVisible()
})

test('the overview finds rooms by their area, and runs scenes without opening the room', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/rooms/overview')
  const cards = page.getByRole('main').getByRole('article')
  await expect(cards).toHaveCount(hub.home.rooms.length)
  const search = page.getByPlaceholder('Search by room or area...')
  // None of the four names contains "garden", so these rooms can only be found by their area. The
  // array also fixes their number and order.
  await search.fill('garden')
  await expect(cards.getByRole('link')).toHaveText(['Driveway', 'Terrace', 'Lawn', 'Poolside'])
  await search.fill('livi')
  await expect(cards).toHaveCount(1)
  await expect(cards).toContainText('+1')

  hub.faults.fail('POST /scenes/reading/execute', 500, { error: 'The lamp does not answer' })
  const reading = cards.getByRole('button', { name: 'Reading' })
  // The scene is started once by keyboard and once by mouse, and neither may open the room. The
  // failed attempt is recorded too, so two requests are expected.
  await reading.press('Enter')
  await expect(page.getByText('The lamp does not answer')).toBeVisible()
  await reading.click()
  await expect.poll(() => hub.journal.of('POST /scenes/reading/execute')).toHaveLength(2)
  // A click between the scenes must not open the room.
  const chips = cards.getByRole('list', { name: 'Scenes' })
  // The position counts from the list's upper left corner. For a list of 200 by 30 pixels, the
  // click lands at 198, 28, just inside the lower right corner.
  const { width, height } = (await chips.boundingBox())!
  await chips.click({ position: { x: width - 2, y: height - 2 } })
  await expect(page).toHaveURL(/\/rooms\/overview$/)
  await cards.getByRole('link', { name: 'Living Room' }).press('Enter')
  await expect(title(page, 'Living Room')).toBeVisible()
})

test('the overview shows a new cover image even without an event from the hub', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/rooms/kitchen')
  await expect(title(page, 'Kitchen')).toBeVisible()
  const cover = '/api/pictures/rooms/hall'
  // The hub's data changes without an event after the app has started. The overview must therefore
  // read the rooms again when it is opened by the link.
  hub.home.rooms.find(({ id }) => id === 'kitchen')!.coverImageUrl = cover
  await page.getByRole('link', { name: 'All Rooms' }).click()
  const card = page.getByRole('article').filter({ hasText: 'Kitchen' })
  await expect(card.locator('img').first()).toHaveAttribute('src', new RegExp(cover))
})

test('a deleted room leads to the overview, and a late response doesn’t change the open room', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  // The home has no room with this id, so its address leads to the overview.
  await page.goto('/rooms/ballroom')
  await expect(page).toHaveURL(/\/rooms\/overview$/)

  const answer = hub.faults.hold('GET /rooms/hall')
  const list = page.getByRole('navigation', { name: 'Rooms' })
  await list.getByRole('link', { name: 'Hall' }).click()
  // The room's own answer is still held back, so the heading must not wait for it.
  await expect(title(page, 'Hall')).toBeVisible()
  await list.getByRole('link', { name: 'Garage' }).click()
  await expect(page.getByRole('main')).toContainText('Garage Door')
  // The answer for "Hall" arrives when "Garage" is open. The edit form is opened afterwards, so it
  // would show the wrong name if the late answer had replaced the room.
  answer()
  await page.getByRole('button', { name: 'Edit Room' }).click()
  await expect(editor(page).getByLabel('Room Name')).toHaveValue('Garage')
  await page.keyboard.press('Escape')

  // The room is removed before the event is sent, so a client that reads the rooms again on this
  // event no longer finds it.
  hub.home.rooms.splice(
    hub.home.rooms.findIndex(({ id }) => id === 'garage'),
    1,
  )
  hub.hub.emit('room:deleted', { id: 'garage' })
  await expect(page).toHaveURL(/\/rooms\/overview$/)
})

test('the user’s own changes are shown even without events from the hub', async ({ page, hub }) => {
  // Sockets are refused before signing in, so the page gets no live events from the start, and has
  // to show its own changes by itself.
  hub.faults.refuseSockets = true
  await signIn(page, hub)
  await page.goto('/settings/devices')
  const main = page.getByRole('main')
  await page.getByRole('button', { name: 'Add', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Add Area' }).click()
  await page.getByRole('dialog').getByLabel('Area Name').fill('Tree House')
  await page.getByRole('button', { name: 'Create Area' }).click()
  await expect(main.getByRole('heading', { name: 'Tree House' })).toBeVisible()
  // After a dialog on the first page, the app removes its spare history entry. This would cancel the
  // loading of another page.
  await expect
    .poll(() => page.evaluate(() => Boolean((history.state as { isSpare?: true }).isSpare)))
    .toBe(false)

  await page.goto('/devices')
  await page.getByPlaceholder('Search devices').fill('worktop')
  await main.getByRole('button', { name: 'Device controls' }).first().click()
  await page.getByRole('button', { name: 'Settings' }).click()
  await page.getByRole('button', { name: 'Delete Device' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await expect(main.getByText('Worktop')).toHaveCount(0)
})

test('an error keeps what was typed for a room, and a saved change is shown at once', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/rooms/studio')
  await page.getByRole('button', { name: 'Edit Room' }).click()
  const dialog = editor(page)
  await dialog.getByLabel('Room Name').fill('Atelier')
  await dialog.getByLabel('Floor Number').fill('')
  // This text is typed but no icon is chosen. Clicking another field must drop it, which is why
  // "desk" is sent below.
  await dialog.getByLabel('Icon').fill('garage')
  await dialog.getByLabel('Room Name').click()
  await dialog.getByRole('combobox', { name: 'Area' }).click()
  await page.getByRole('option', { name: 'Upper Floor' }).click()
  hub.faults.fail('PUT /rooms/studio', 503, { error: 'The hub is busy' })
  // The first attempt fails. Nothing is typed again before the second one, so the request checked
  // at the end proves that the form kept its values.
  await dialog.getByRole('button', { name: 'Update' }).click()
  await expect(dialog).toContainText('The hub is busy')
  // Some hubs return fewer fields for a single room than in the list of rooms.
  hub.faults.fail('GET /rooms/studio', 200, { devices: [] })
  await dialog.getByRole('button', { name: 'Update' }).click()
  await expect(dialog).toBeHidden()
  // The prepared answer for this room contains neither a name nor a floor, so the new title can't
  // come from it.
  await expect(title(page, 'Atelier')).toBeVisible()
  await expect(page.getByRole('main')).not.toContainText('Floor 2')
  // The emptied floor number is sent as an empty string, and not left out.
  expect(hub.journal.of('PUT /rooms/studio').at(-1)!.body).toEqual({
    roomName: 'Atelier',
    icon: 'desk',
    floorNumber: '',
    areaId: 'upper-floor',
  })
})

const PIXEL = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAQAAAC1HAwCAAAAC0lEQVR42mNk+A8AAQUBAScY42YAAAAASUVORK5CYII=',
  'base64',
)

test('a photo of 50 MB is uploaded with a progress bar, and a larger one is rejected', async ({
  page,
  hub,
}) => {
  // Uploading 50 MB is slow on a busy machine, so each step may use the test's whole timeout.
  const patiently = expect.configure({ timeout: test.info().timeout })
  const folder = await mkdtemp(join(tmpdir(), 'photos-'))
  // Creates a file of exactly the given size that begins with the picture. `truncate` cuts the
  // picture off at 10 bytes, which makes it unreadable, or fills a larger file with zeros, so 50
  // MB needn't be held in memory.
  async function photo(name: string, bytes: number) {
    const path = join(folder, name)
    const file = await open(path, 'w')
    await file.write(PIXEL)
    await file.truncate(bytes)
    await file.close()
    return path
  }
  // This is 52,428,800 bytes. A file of exactly this size is accepted, and one more byte is too
  // much.
  const LIMIT = 50 * 1024 ** 2
  await signIn(page, hub)
  await page.goto('/rooms/studio')
  await page.getByRole('button', { name: 'Edit Room' }).click()
  const plans = editor(page).getByRole('region', { name: 'Layout Image' })
  async function choose(path: string) {
    // The waiting starts before the click, because the event could otherwise pass before anyone
    // listens.
    const chooser = page.waitForEvent('filechooser')
    await plans.getByRole('button', { name: 'Click to upload' }).click()
    await (await chooser).setFiles(path)
  }
  await choose(await photo('huge.png', LIMIT + 1))
  await patiently(plans.getByRole('alert')).toHaveText('File size must be less than 50MB.')
  await choose(await photo('broken.png', 10))
  await patiently(plans.getByRole('alert')).toHaveText('This file could not be read as a picture')
  // Both files must be rejected in the browser, before anything is sent.
  expect(hub.journal.of('POST /rooms/studio/images')).toEqual([])

  // Such a session exists in Chromium only. The limit is in bytes per second, so 50 MB take about
  // 2.5 seconds, long enough for the progress bar to show steps in between. A value of -1 leaves
  // downloads unlimited.
  const network = await page.context().newCDPSession(page)
  await network.send('Network.emulateNetworkConditions', {
    offline: false,
    latency: 0,
    downloadThroughput: -1,
    uploadThroughput: 20 * 1024 ** 2,
  })
  // The set stays in the page and the handle refers to it, so it keeps growing during the upload.
  // The observer must be running before the file is chosen, or it would miss the first values.
  const steps = await page.evaluateHandle(() => {
    const seen = new Set<string>()
    new MutationObserver(() => {
      const value = document.querySelector('[role=progressbar]')?.getAttribute('aria-valuenow')
      if (value) seen.add(value)
    }).observe(document.body, { attributes: true, childList: true, subtree: true })
    return seen
  })
  await choose(await photo('plan.png', LIMIT))
  await patiently(plans.getByRole('listitem')).toContainText('plan.png')
  await patiently(plans.getByRole('listitem')).toContainText('50.0 MB')
  // A bar that jumps from 0 to 100 would give two values, so at least one step between them is
  // needed.
  expect(await steps.evaluate(({ size }) => size)).toBeGreaterThan(2)
  await patiently(plans.getByRole('progressbar')).toBeHidden()

  await editor(page).getByRole('button', { name: 'Cancel' }).click()
  await patiently(page.getByRole('img', { name: 'Studio layout' })).toBeVisible()
  // If the layout image can't be loaded, as away from home, the devices are listed instead.
  const lamp = page.getByRole('main').getByRole('button', { name: /^Desk Lamp/ })
  await patiently(lamp).toBeHidden()
  // Blocking affects new requests, while the image on the page is already loaded. Hence the page
  // is reloaded afterwards.
  await page.route('**/*', (route) =>
    route.request().resourceType() === 'image' ? route.abort() : route.continue(),
  )
  await page.reload()
  await patiently(lamp).toBeVisible()
  await rm(folder, { recursive: true })
})

test('a device added on a room’s page begins in that room, and a click beside the form discards nothing', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/rooms/studio')
  await page.getByRole('button', { name: 'Add Device' }).click()
  const wizard = page.getByRole('dialog', { name: 'Add New Device' })
  await wizard.getByText('House Wiring').click()
  await wizard.getByRole('button', { name: 'Next' }).click()
  // The room is filled in from the page where the wizard was opened, without being chosen.
  await expect(wizard.getByRole('combobox', { name: 'Room' })).toHaveText('Studio')

  // A click beside the dialog must not discard what was typed.
  const name = wizard.getByRole('textbox', { name: 'Device Name' })
  await name.fill('Reading Lamp')
  const question = page.getByRole('alertdialog', { name: 'Discard unsaved changes?' })
  // This point is near the upper left corner of the window, outside the dialog. The first click is
  // answered with "Cancel" and must keep the text. The second is answered with "Discard" and
  // closes the wizard.
  await page.mouse.click(5, 5)
  await question.getByRole('button', { name: 'Cancel' }).click()
  await expect(question).toBeHidden()
  await expect(name).toHaveValue('Reading Lamp')
  await page.mouse.click(5, 5)
  await question.getByRole('button', { name: 'Discard' }).click()
  await expect(wizard).toBeHidden()
})
