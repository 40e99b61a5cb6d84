/*
 * Drives the live view of one camera in a real browser against a running hub, from its tile to the
 * dialog, the floating window and the full-screen page. Each test gets a page that is signed in
 * and already shows the camera tiles. A test then acts through roles and labels as a user would,
 * while `hub` gives it a second way in: `hub.faults` makes requests fail, wait or freeze,
 * `hub.home` changes the state of the devices, and `hub.journal` tells which requests arrived.
 * Faults have to be set before the action that triggers the request, and the journal is read after
 * it.
 */
import type { Page, Route } from '@playwright/test'
import { trackConnections, countOpenConnections } from './connections'
import type { RunningHub } from '../hub/server'
import { fingerOn } from './finger'
import { expect, signIn, waitUntilClickable, test as base } from './hub'
import { sendSoundOnly } from './sendSoundOnly'

/** Every test begins on the page of devices, filtered to cameras. */
const test = base.extend({
  page: async ({ page, hub }, use) => {
    // Tracking is set up before signing in and before the first page of the app, so that it
    // precedes every connection a test opens and `countOpenConnections` can be relied on at the
    // end.
    await trackConnections(page)
    await signIn(page, hub)
    await showCameras(page)
    await use(page)
  },
})

// The floating window is placed relative to this size, so the coordinates in its test hold for
// 1280 × 800 only.
test.use({ viewport: { width: 1280, height: 800 } })

/**
 * `goto` loads the whole app anew, so tests also call this to get a reload. The search text is
 * lost with that and is typed again.
 */
async function showCameras(page: Page) {
  await page.goto('/devices')
  await page.getByPlaceholder('Search devices').fill('camera')
}

const tile = (page: Page, name = 'Front Door Camera') =>
  page.getByRole('main').getByRole('button', { name, exact: true })
/**
 * The dialog bears the same name but has another role, so this finds the small window alone, even
 * while the dialog is closing.
 */
const floating = (page: Page) => page.getByRole('region', { name: 'Front Door Camera' })

test('a tap on a camera’s tile shows live video, and closing it ends the stream', async ({
  page,
}) => {
  await tile(page).click()
  const dialog = page.getByRole('dialog', { name: 'Front Door Camera' })
  const video = dialog.locator('video')
  // A function, so that each poll reads the position anew. A position beyond 0.2 seconds shows
  // that the video is really playing, not just that its element exists.
  const time = () => video.evaluate((element: HTMLVideoElement) => element.currentTime)
  await expect.poll(time).toBeGreaterThan(0.2)
  await expect(dialog.getByRole('img', { name: 'Stream healthy' })).toBeVisible()
  await expect(dialog.getByText('Connecting...')).toBeHidden()
  await expect(dialog.getByRole('button', { name: 'Unmute' })).toBeVisible()

  // Waiting starts before the click, because a download that began earlier than the wait would be
  // missed. The promise is awaited only afterwards.
  const download = page.waitForEvent('download')
  await dialog.getByRole('button', { name: 'Take snapshot' }).click()
  expect((await download).suggestedFilename()).toMatch(/^snapshot_Front Door Camera_[\dT-]+Z\.jpg$/)

  await page.keyboard.press('Escape')
  await expect(dialog).toBeHidden()
  // Read once, without polling: the connection must already be closed when the dialog has
  // disappeared.
  expect(await countOpenConnections(page)).toBe(0)
})

// Each row is a replacement for the stream line of the session description, where `$1` is the
// track's own id. With the first row `a=msid:s v` becomes `a=msid:v v`, so that picture and sound,
// having different track ids, end up in different streams. The second row drops both ids.
for (const [servers, msid] of [
  ['send picture and sound as two streams', 'a=msid:$1 $1'],
  ['name no stream', 'a=msid:-'],
] as const) {
  test(`the picture is shown and has sound, also from servers that ${servers}`, async ({
    page,
  }) => {
    // The offer still goes to the real server; just its answer is rewritten. The route has to
    // exist before the tap, which sends the offer.
    await page.route('**/webrtc?*', async (route) => {
      const response = await route.fetch()
      const body = (await response.text()).replace(/a=msid:\S+ (\S+)/g, msid)
      await route.fulfill({ response, body })
    })
    await tile(page).click()
    const video = page.getByRole('dialog', { name: 'Front Door Camera' }).locator('video')
    // `videoWidth` stays 0 until the browser knows the size of the picture, so a greater value
    // proves that the picture track reached the element. The “Unmute” button does the same for the
    // sound.
    const width = () => video.evaluate((element: HTMLVideoElement) => element.videoWidth)
    await expect.poll(width).toBeGreaterThan(0)
    await expect(page.getByRole('button', { name: 'Unmute' })).toBeVisible()
  })
}

test('a refused stream shows the error, and its requests carry no credentials', async ({
  page,
  hub,
}) => {
  // Two refusals are needed: the dialog uses up the first, and the floating window, which makes an
  // offer of its own, the second. The third offer, from “Retry”, gets through.
  hub.faults.fail('POST /webrtc', 404, {}, 2)
  const failure = page.waitForEvent('console', (line) => line.text().includes('Connection failed'))
  await tile(page).click()
  expect((await failure).text()).toContain('WHEP request failed: 404')
  // The stream still counts as healthy although the offer was refused, because this sign follows
  // what the hub says about the camera, not the connection of this browser.
  await expect(page.getByRole('img', { name: 'Stream healthy' })).toBeVisible()
  await expect(page.getByRole('button', { name: 'Reconnect stream' })).toBeVisible()

  await page.getByRole('button', { name: 'Picture in Picture' }).click()
  await expect(floating(page).getByRole('alert')).toHaveText('WHEP request failed: 404')
  const offers = hub.journal.of('POST /webrtc')
  expect(offers).toHaveLength(2)
  for (const { headers } of offers) {
    expect(headers['content-type']).toBe('application/sdp')
    expect(headers).not.toHaveProperty('authorization')
  }
  // Holding the third offer keeps the window in its connecting state until `release()`, so that
  // the state can be checked without a race. “Retry” is pressed by keyboard to check the focus: it
  // must stay on the button when the label changes, and must not fall back to the body once the
  // button gives way to the picture.
  const release = hub.faults.hold('POST /webrtc')
  await floating(page).getByRole('button', { name: 'Retry' }).press('Enter')
  await expect(floating(page).getByRole('button', { name: 'Connecting...' })).toBeFocused()
  release()
  await expect(floating(page).getByText('LIVE')).toBeVisible()
  await expect(page.locator('body')).not.toBeFocused()
})

test('motion shows on the tile for as long as it lasts', async ({ page, hub }) => {
  const door = tile(page)
  await door.waitFor()
  const report = (value: unknown) =>
    hub.home.setValue('front-door-camera', 'motion_detected', value)
  // A report sent before the page listens for changes could be missed, so it is repeated until the
  // tile shows it. The short timeout keeps each round brief.
  await expect(async () => {
    report('true')
    await expect(door).toContainText('MOTION', { timeout: 200 })
  }).toPass()
  // Here the string 'true' stands for motion, whereas the number 1 must end it.
  report(1)
  await expect(door).not.toContainText('MOTION')
})

test('the floating window keeps its place, on every page and after a reload', async ({ page }) => {
  const float = async () => {
    await tile(page).click()
    await page.getByRole('button', { name: 'Picture in Picture' }).click()
    // The dialog has to be gone before a drag begins, or it could catch the mouse.
    await expect(page.getByRole('dialog')).toBeHidden()
  }
  const drag = async (x: number, y: number, toX: number, toY: number) => {
    await page.mouse.move(x, y)
    await page.mouse.down()
    // Several steps produce moves in between, as a hand does, instead of one leap to the target.
    await page.mouse.move(toX, toY, { steps: 3 })
    await page.mouse.up()
  }
  await float()
  const place = () => floating(page).boundingBox()
  // The first place is the lower right corner: 1280 − 340 leaves a margin of 20 at the right, and
  // 800 − 220 one of 40 below.
  await expect.poll(place).toEqual({ x: 920, y: 540, width: 340, height: 220 })
  await expect(page.locator('[data-stays]').and(floating(page))).toBeVisible()

  // The first drag moves the window by −520 and −340, from (920, 540) to (400, 200). The second
  // grabs it 5 pixels inside its lower right corner at (740, 420) and resizes it. The corner
  // follows the pointer itself, so the size is 895 − 400 = 495 by 495 − 200 = 295.
  await drag(1000, 550, 480, 210)
  await drag(735, 415, 895, 495)
  const chosen = { x: 400, y: 200, width: 495, height: 295 }
  await expect.poll(place).toEqual(chosen)
  await page.getByRole('link', { name: 'Linden House' }).click()
  await expect(page).not.toHaveURL(/devices/)
  await expect.poll(place).toEqual(chosen)

  // After a full load the window is closed and has to be opened again, so its place can only come
  // from storage that outlives the page.
  await showCameras(page)
  await float()
  await expect.poll(place).toEqual(chosen)
  await page.setViewportSize({ width: 390, height: 844 })
  // On the narrow screen the width is cut to 390, and x becomes 290, which keeps 100 pixels of the
  // window in view. The chosen place itself must not be overwritten by this, as the return to the
  // wide screen shows.
  await expect.poll(place).toEqual({ ...chosen, x: 290, width: 390 })
  await page.setViewportSize({ width: 1280, height: 800 })
  await expect.poll(place).toEqual(chosen)

  await floating(page).getByRole('button', { name: 'Expand' }).click()
  await expect(floating(page)).toBeHidden()
  await expect(page.getByRole('dialog', { name: 'Front Door Camera' })).toBeVisible()
})

test('the floating window lies above open dialogs, and can be used there', async ({ page }) => {
  await tile(page).click()
  await page.getByRole('button', { name: 'Picture in Picture' }).click()
  await page.getByPlaceholder('Search devices').fill('Thermostat')
  await page.getByRole('main').locator('[data-press]').first().click()
  const dialog = page.getByRole('dialog')
  await expect(dialog).toBeVisible()
  // Located by attributes, because everything outside an open dialog is hidden from the
  // accessibility tree.
  const window = page.locator('section[aria-label="Front Door Camera"]')
  // Playwright clicks only if the button would receive the click, so this fails if the dialog or
  // its backdrop covers the window. The dialog must not take the click for one outside it and
  // close.
  await window.locator('button[aria-label="Close"]').click()
  await expect(window).toBeHidden()
  await expect(dialog).toBeVisible()
})

test('a stream that the hub has lost can be reconnected', async ({ page, hub }) => {
  await tile(page).waitFor()
  // The page is loaded again after the clock is installed, so that the app's timers run on it from
  // the start.
  await page.clock.install()
  await showCameras(page)
  await tile(page).click()
  const dialog = page.getByRole('dialog', { name: 'Front Door Camera' })
  await expect(dialog.getByText('LIVE')).toBeVisible()

  hub.home.cameras.find(({ cameraId }) => cameraId === 'front-door-camera')!.connected = false
  // Makes the timers of the next ten seconds due at once. The page has to notice the lost stream
  // within that time, without any action by the user.
  await page.clock.fastForward(10_000)
  await expect(dialog.getByRole('img', { name: 'Stream not connected' })).toBeVisible()
  await dialog.getByRole('button', { name: 'Reconnect stream' }).click()
  await expect(dialog.getByRole('img', { name: 'Stream healthy' })).toBeVisible()
  await expect(dialog.getByText('LIVE')).toBeVisible()
})

test('a frozen picture isn’t labelled as live, and can be reconnected', async ({ page, hub }) => {
  await tile(page).click()
  const dialog = dialogOf(page)
  const still = 'The picture is frozen'
  await expect(dialog.getByText('LIVE')).toBeVisible()
  hub.faults.freezeCameras = true
  await expect(dialog.getByText(still)).toBeVisible()
  await expect(dialog.getByText('LIVE')).toBeHidden()
  // Once pictures arrive again the label has to recover by itself, without a click on “Reconnect”.
  hub.faults.freezeCameras = false
  await expect(dialog.getByText('LIVE')).toBeVisible()
  await expect(dialog.getByText(still)).toBeHidden()

  hub.faults.freezeCameras = true
  // The click waits until the button appears, that is, until the page has noticed the second
  // freeze. `exact` is needed because “Reconnect stream” contains the same word.
  await dialog.getByRole('button', { name: 'Reconnect', exact: true }).click()
  hub.faults.freezeCameras = false
  await expect(dialog.getByText('LIVE')).toBeVisible()

  await dialog.getByRole('button', { name: 'Picture in Picture' }).click()
  await expect(floating(page).getByText('LIVE')).toBeVisible()
  hub.faults.freezeCameras = true
  await expect(floating(page).getByText(still)).toBeVisible()
  await expect(floating(page).getByRole('button', { name: 'Reconnect' })).toBeVisible()
})

test('a full-screen camera reconnects by itself, even if its stream address has no host', async ({
  page,
  hub,
}) => {
  await page.route('**/go2rtc/endpoints', async (route) => {
    const response = await route.fetch()
    // Cutting the hub's address out of the response leaves a path alone, which the page must
    // resolve against its own address.
    await route.fulfill({ response, body: (await response.text()).replace(hub.url, '') })
  })
  await page.clock.install()
  await page.goto('/cameras/front-door-camera/live')
  await expect(page.getByText('LIVE')).toBeVisible()
  const offers = () => hub.journal.of('POST /webrtc')
  expect(offers()[0]!.headers).not.toHaveProperty('authorization')

  // The refusal is in place before the picture freezes, so it meets the first attempt to
  // reconnect. The skipped 20 seconds then bring on the next attempt, which succeeds. That makes
  // three offers: the opening one, the refused one and the last.
  hub.faults.fail('POST /webrtc', 503, {})
  hub.faults.freezeCameras = true
  await expect(page.getByText('WHEP request failed: 503')).toBeVisible()
  hub.faults.freezeCameras = false
  await page.clock.fastForward(20_000)
  await expect(page.getByText('LIVE')).toBeVisible()
  expect(offers()).toHaveLength(3)
})

const POINTER = 'PTZ mouse active — click to switch to digital zoom'
const dialogOf = (page: Page) => page.getByRole('dialog', { name: 'Front Door Camera' })
const ptz = (hub: RunningHub, command: string) =>
  hub.journal.of(`POST /cameras/front-door-camera/ptz/${command}`)

/** Opens the live dialog and returns the centre of its picture. */
async function watchDoor(page: Page) {
  await tile(page).click()
  await expect(dialogOf(page).getByText('LIVE')).toBeVisible()
  // While the dialog is still moving into place, the measured centre would soon be wrong and later
  // clicks would miss.
  await waitUntilClickable(dialogOf(page))
  const { x, y, width, height } = (await dialogOf(page).locator('video').boundingBox())!
  return [x + width / 2, y + height / 2] as const
}

test('clicking and dragging the picture turns the camera, and it moves to saved presets', async ({
  page,
  hub,
}) => {
  const [x, y] = await watchDoor(page)
  await page.mouse.click(x, y)
  // A click is sent as its offset from the middle of the picture, so one on the centre gives zero
  // for both.
  await expect
    .poll(() => ptz(hub, 'click-center').map(({ body }) => body))
    .toEqual([{ x: 0, y: 0 }])
  // The mouse still rests on the centre after the click. A purely horizontal drag must leave y and
  // zoom at 0; x is not checked.
  await page.mouse.down()
  await page.mouse.move(x + 50, y, { steps: 5 })
  await page.mouse.up()
  await expect.poll(() => ptz(hub, 'stop').length).toBeGreaterThan(1)
  expect(ptz(hub, 'move')[0]!.body).toMatchObject({ y: 0, zoom: 0 })

  await dialogOf(page).getByRole('button', { name: 'PTZ Controls' }).click()
  await dialogOf(page).getByRole('button', { name: 'Save current position as preset' }).click()
  const name = dialogOf(page).getByPlaceholder('Preset name')
  await expect(name).toBeFocused()
  await name.fill('Street')
  await name.press('Enter')
  await expect(dialogOf(page).getByText('Preset "Street" already exists')).toBeVisible()
  await name.fill(' Bench ')
  await name.press('Enter')
  await dialogOf(page).getByRole('button', { name: 'Bench', exact: true }).click()
  await expect(name).toBeHidden()
  // The newest request to the camera's controls must be the one that goes to a preset. Saving uses
  // `ptz/presets`, which this pattern doesn't match.
  await expect
    .poll(() => hub.journal.entries.findLast(({ path }) => path.includes('/ptz/'))?.path)
    .toMatch(/ptz\/preset\/[\w-]+$/)

  // The hub saves the preset, but its response is lost. After cancelling, the preset is listed.
  const add = dialogOf(page).getByRole('button', { name: 'Save current position as preset' })
  await add.click()
  await name.fill('Gate')
  hub.faults.lose('POST /cameras/front-door-camera/ptz/presets')
  await name.press('Enter')
  await expect(dialogOf(page).getByRole('alert')).toBeVisible()
  await add.click()
  await expect(dialogOf(page).getByRole('button', { name: 'Gate', exact: true })).toBeVisible()
})

test('digital zoom enlarges the picture by wheel and fingers, and the mouse moves it', async ({
  page,
  hub,
}) => {
  const [x, y] = await watchDoor(page)
  const video = dialogOf(page).locator('video')
  const width = async () => Math.round((await video.boundingBox())!.width)
  const whole = await width()
  await dialogOf(page).getByRole('button', { name: POINTER }).click()
  await page.mouse.move(x, y)
  await page.mouse.wheel(0, -100)
  await page.mouse.wheel(0, -100)
  // Two turns of the wheel enlarge the picture to 1.6 times its width, so 500 pixels would become
  // 800.
  await expect.poll(width).toBe(Math.round(whole * 1.6))
  const left = (await video.boundingBox())!.x
  await page.mouse.down()
  await page.mouse.move(x + 40, y)
  await page.mouse.up()
  await expect.poll(async () => (await video.boundingBox())!.x).toBeCloseTo(left + 40)
  await page.mouse.dblclick(x, y)
  await expect.poll(width).toBe(whole)

  const fingers = await fingerOn(page)
  // The fingers go from 100 to 200 pixels apart, which doubles the picture. None of the gestures
  // in this mode may turn the camera, hence the empty list of moves.
  await fingers.press({ x: x - 50, y }, { x: x + 50, y })
  await fingers.move({ x: x - 100, y }, { x: x + 100, y })
  await fingers.lift()
  await expect.poll(width).toBe(whole * 2)
  expect(ptz(hub, 'move')).toEqual([])

  await dialogOf(page).getByRole('button', { name: 'Digital zoom active' }).click()
  await expect.poll(width).toBe(whole)
})

test('a recording plays in place of the live picture', async ({ page, hub }) => {
  await watchDoor(page)
  const dialog = dialogOf(page)
  const tab = dialog.getByRole('button', { name: 'Recordings', exact: true })
  const lists = () => hub.journal.of('GET /cameras/front-door-camera/recordings').length
  hub.faults.fail('GET /cameras/front-door-camera/recordings', 503, { error: 'The disk is full' })
  await tab.click()
  await expect(dialog.getByText('The disk is full')).toBeVisible()
  await dialog.getByRole('button', { name: 'Try again' }).click()
  await expect(dialog.getByAltText('Recording thumbnail').first()).toBeVisible()
  // The two clicks close and reopen the list. It must still be there without another request, so
  // the count stays at two: the failed one and the repeated one.
  await tab.click()
  await tab.click()
  expect(lists()).toBe(2)

  const card = dialog.getByRole('listitem').first()
  // A recording can fail because the file doesn't arrive or because it has no picture. `times: 1`
  // removes each route after one request, so the last “Play” gets the real file.
  for (const respond of [(route: Route) => route.abort(), sendSoundOnly]) {
    await page.route('**/*.webm', respond, { times: 1 })
    await card.getByRole('button', { name: 'Play' }).click()
    await expect(dialog.getByText('This recording cannot be played')).toBeVisible()
  }
  await card.getByRole('button', { name: 'Play' }).click()
  const film = dialog.locator('video[controls]')
  const time = () => film.evaluate((element: HTMLVideoElement) => element.currentTime)
  await expect.poll(time).toBeGreaterThan(0.2)
  // Jumping to the end spares the wait for the whole film. The player must then make way for the
  // live picture.
  await film.evaluate((element: HTMLVideoElement) => (element.currentTime = element.duration))
  await expect(film).toBeHidden()
  await expect(dialog.getByText('LIVE')).toBeVisible()

  const download = page.waitForEvent('download')
  await card.getByRole('button', { name: 'Download' }).click()
  expect((await download).suggestedFilename()).toMatch(/^recording_[\w-]+_seg1\.mp4$/)

  await card.getByRole('button', { name: 'Delete' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  // The third request shows that the list is fetched again after the deletion.
  await expect.poll(lists).toBe(3)
  const deleted = hub.journal.entries.filter(({ method }) => method === 'DELETE')
  expect(deleted.map(({ path }) => path)).toEqual([
    expect.stringMatching(/recordings\/front-door-camera\/[\w-]+$/),
  ])
})
