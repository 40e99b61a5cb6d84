/*
 * Operates the client as a television does, in a large viewport and mostly with the keys of a
 * remote control: arrows, Enter for “OK” and Escape for Back. Before each test the browser is
 * paired as the terrace panel and put into play mode. The tests then act from the hub's side as
 * well, by sending socket events or changing the data in `hub.home`, and check where the focus
 * goes and which layer reacts. Events reach connected clients alone, so tests wait for the socket
 * or the panel's room if nothing else shows that it is ready.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Page } from '@playwright/test'
import { pairPanel } from '../scripts/browser'
import { returnToTab, expect, waitForSocket, test } from './hub'

test.use({ viewport: { width: 1920, height: 1080 } })

/**
 * Presses the keys one after another without waiting for any effect on the page. Each key goes to
 * the element that has the focus at that moment, so callers have to make sure that the page is
 * ready.
 */
async function press(page: Page, ...names: string[]) {
  for (const name of names) await page.keyboard.press(name)
}

test.beforeEach(async ({ page }) => {
  await pairPanel(page, 'terrace-panel')
  await page.addInitScript(() => {
    // Frames with an opaque origin have no access to `localStorage`.
    if (top === self) localStorage.setItem('yavo_device_mode', 'play')
  })
})

test('arrow keys move past a slider, and change it only after “OK”', async ({ page, hub }) => {
  const focused = page.locator(':focus')
  // Reads the journal anew at each call, so it can be polled.
  const sent = () => hub.journal.of('POST /devices/living-ceiling/values/brightness/control')
  await page.goto('/play/dashboards')
  const tile = page.locator('.tile', { hasText: 'Ceiling Light' }).first()
  await tile.getByRole('button', { name: 'Device controls' }).click()
  const dialog = page.getByRole('dialog', { name: 'Living Room Ceiling Light' })
  // A ratio of 1 demands that the whole button is visible, not just an edge of it.
  await expect(dialog.getByRole('button', { name: 'Close' })).toBeInViewport({ ratio: 1 })
  const { y, height } = (await dialog.boundingBox())!
  expect(y).toBeGreaterThan(0)
  expect(y + height).toBeLessThan(1080)

  // The slider isn't held yet, so the arrow key has to move the focus to the slider above instead
  // of changing the color temperature.
  await dialog.getByRole('slider', { name: 'Color Temperature' }).focus()
  await press(page, 'ArrowUp')
  const brightness = dialog.getByRole('slider', { name: 'Brightness', exact: true })
  await expect(brightness).toBeFocused()
  await press(page, 'ArrowUp')
  await expect(brightness).not.toBeFocused()
  await brightness.focus()
  // Enter takes hold of the slider, ArrowUp changes it, and Escape lets go without closing the
  // dialog. The last ArrowUp therefore moves the focus again and leaves the value at 70.
  await press(page, 'Enter', 'ArrowUp', 'Escape', 'ArrowUp')
  await expect(brightness).not.toBeFocused()
  await expect(dialog).toBeVisible()
  await expect(brightness).toHaveValue('70')
  // One request with 70 is the complete list, so the arrow keys that passed the slider earlier
  // sent nothing.
  await expect.poll(() => sent().map(({ body }) => body)).toEqual([{ value: 70 }])
  await brightness.focus()
  await press(page, 'Enter')
  await expect(brightness).toHaveAttribute('data-held')
  // Back can also arrive as a step in the browser's history. It has to release the slider first
  // and leave the dialog open, just as Escape does.
  await page.evaluate(() => history.back())
  await expect(brightness).not.toHaveAttribute('data-held')
  await expect(dialog).toBeVisible()

  await dialog.getByRole('tab', { name: '24h' }).focus()
  await press(page, 'ArrowRight')
  await expect(dialog.getByRole('tab', { name: '7d', selected: true })).toBeFocused()
  await press(page, 'ArrowLeft', 'ArrowLeft', 'ArrowLeft')
  await expect(dialog.getByRole('tab', { name: '1h', selected: true })).toBeFocused()
  // The first tab is already selected, so another step to the left leaves the row of tabs instead
  // of staying in it.
  await press(page, 'ArrowLeft')
  await expect(focused).not.toHaveRole('tab')
})

test('the remote control can dismiss an alarm while the doorbell rings', async ({ page, hub }) => {
  await page.goto('/play/clock')
  await waitForSocket(hub)
  hub.hub.emit('alarm:ring', { alarmId: 'school-days', label: 'Up', sound: 'bell' })
  const alarm = page.getByRole('alertdialog', { name: 'Up' })
  await expect(alarm).toBeVisible()
  // The doorbell's overlay ignores keys for a moment after it opens. This style extends that
  // moment, but not the alarm's own.
  const moment = await page.addStyleTag({
    content: '.animate-guard:not(dialog *) { animation-play-state: paused !important }',
  })
  hub.hub.internalEvents.emit('doorbell', 'front-door-camera')
  const door = page.getByText('Incoming Call', { exact: true })
  await expect(door).toBeVisible()
  const dismiss = alarm.getByRole('button', { name: 'Dismiss' })
  // A trial click waits until the button is visible, stable and not covered, but doesn't press it.
  // Keys sent before that could be ignored.
  await dismiss.click({ trial: true })
  await press(page, 'ArrowDown', 'ArrowRight')
  await expect(dismiss).toBeFocused()
  await press(page, 'Enter')
  await expect(alarm).toBeHidden()

  const answer = page.getByRole('button', { name: 'Answer' })
  // The same keys that will reach the button later must do nothing yet, because the style still
  // holds the overlay in its first moment.
  await press(page, 'ArrowDown', 'ArrowRight')
  await expect(answer).not.toBeFocused()
  // Without the style the paused animation runs to its end, and the trial click below waits until
  // the button can be used.
  await moment.evaluate((style) => (style as Element).remove())
  await answer.click({ trial: true })
  await press(page, 'ArrowDown', 'ArrowRight')
  await expect(answer).toBeFocused()
})

test('a television shows an incoming call, and the remote control declines or accepts it', async ({
  page,
  hub,
}) => {
  await page.goto('/play/dashboards')
  await expect(page.locator('.tile').first()).toBeVisible()
  // The room exists once the panel has joined it. Socket.IO doesn't keep an event for a room
  // without members, so a call sent earlier would be lost.
  await expect.poll(() => hub.hub.io.sockets.adapter.rooms.has('panel:terrace-panel')).toBe(true)
  const payload = { fromPanelId: 'hall-panel', fromPanelName: 'Hall Panel' }
  // The order matters: a declined call leaves the panel free for the next one, while the accepted
  // call stays open for the check after the loop.
  for (const [name, key] of [
    ['Decline', 'ArrowLeft'],
    ['Accept', 'ArrowRight'],
  ] as const) {
    hub.hub.emitTo('panel:terrace-panel', 'touch:command', { command: 'call:incoming', payload })
    await expect(page.getByRole('heading', { name: 'Hall Panel' })).toBeVisible()
    const button = page.getByRole('button', { name })
    await button.click({ trial: true })
    await press(page, 'ArrowDown', key)
    await expect(button).toBeFocused()
    await press(page, 'Enter')
    // The first call has to be gone before the loop sends the second, otherwise the old heading
    // could be taken for the new one.
    await expect(button).toBeHidden()
  }
  await expect(page.getByText('Connected')).toBeVisible()
})

test('an announcement is shown above a camera that fills the screen', async ({ page, hub }) => {
  await page.goto('/play/cameras')
  await page.getByRole('button', { name: 'Front Door' }).click()
  const live = page.getByRole('dialog', { name: 'Front Door' })
  await expect(live).toBeVisible()
  await expect.poll(() => hub.hub.io.sockets.adapter.rooms.has('panel:terrace-panel')).toBe(true)
  const payload = { text: 'Dinner is ready' }
  hub.hub.emitTo('panel:terrace-panel', 'touch:command', { command: 'announce', payload })
  // A real click fails if another element covers the target, so this also proves that the
  // announcement lies above the camera.
  await page.getByText('Dismiss').click()
  await expect(page.getByText('Dinner is ready')).toBeHidden()
  await expect(live).toBeVisible()
})

test('“OK” and Back close an announcement, and nothing beneath it', async ({ page, hub }) => {
  await page.goto('/play/dashboards')
  const tile = page.locator('.tile', { hasText: 'Ceiling Light' }).first()
  // The tile keeps its place as the focused element beneath the announcement, so a key that gets
  // through would open its dialog.
  await tile.getByRole('button', { name: /^Ceiling Light/ }).focus()
  await expect.poll(() => hub.hub.io.sockets.adapter.rooms.has('panel:terrace-panel')).toBe(true)
  const payload = { text: 'Dinner is ready' }
  hub.hub.emitTo('panel:terrace-panel', 'touch:command', { command: 'announce', payload })
  await page.getByText('Dismiss').click({ trial: true })
  await press(page, 'Enter')
  await expect(page.getByText('Dinner is ready')).toBeHidden()
  // The key that closed the announcement must not have reached the tile as well.
  await expect(page.getByRole('dialog')).toHaveCount(0)
  // Now the same key opens the dialog, which shows that the focus is back on the tile.
  await press(page, 'Enter')
  const dialog = page.getByRole('dialog', { name: 'Living Room Ceiling Light' })
  await expect(dialog).toBeVisible()

  hub.hub.emitTo('panel:terrace-panel', 'touch:command', { command: 'announce', payload })
  await page.getByText('Dismiss').click({ trial: true })
  // Two layers are open, and Back may close just the upper one.
  await press(page, 'Escape')
  await expect(page.getByText('Dinner is ready')).toBeHidden()
  await expect(dialog).toBeVisible()
})

test('a notification is as large as the page, and the remote control can close it', async ({
  page,
  hub,
}) => {
  await page.goto('/play/dashboards')
  const door = page.getByRole('button', { name: /^Front Door/ })
  await expect(door).toBeVisible()
  await waitForSocket(hub)
  hub.hub.emitTo('panel:terrace-panel', 'notification', {
    notification_id: 'leak',
    notification_type: 'water',
    level: 'critical',
    title: 'Water in the cellar',
    message: 'The main valve was closed.',
  })
  const title = page.getByRole('heading', { name: 'Water in the cellar' })
  await expect(title).toBeVisible()
  // `currentCSSZoom` includes the zoom of the ancestors, so it gives the factor at which the
  // heading is really shown, wherever the zoom is set.
  expect(await title.evaluate((element) => element.currentCSSZoom)).toBe(1.5)
  const close = page.getByRole('button', { name: 'Close' })
  // Repeat the key until the dashboard's cards are loaded, because they move the door's tile.
  await expect(async () => {
    // Each attempt starts from the door's tile again, because a failed one may have left the focus
    // elsewhere. The short timeout below lets the next attempt follow quickly.
    await door.focus()
    await press(page, 'ArrowRight')
    await expect(close).toBeFocused({ timeout: 500 })
  }).toPass()
  await press(page, 'Enter')
  await expect(title).toBeHidden()
})

test('a web page on a dashboard can’t take the focus from the remote control', async ({
  page,
  hub,
}) => {
  // Serves a page that claims the focus for its input every 50 ms. Port 0 lets the system choose a
  // free port, which `address()` reports afterwards.
  const site = createServer((_, answer) => {
    answer.setHeader('Content-Type', 'text/html')
    answer.end(
      '<input><script>setInterval(() => document.querySelector("input").focus(), 50)</script>',
    )
  }).listen(0)
  // This is the hub's own widget object, so changing it before the page is opened is enough to
  // have the web page on the first dashboard.
  const [widget] = hub.home.dashboards[0]!.widgets
  const url = `http://127.0.0.1:${(site.address() as AddressInfo).port}/`
  Object.assign(widget!, {
    widgetType: 'webpage',
    widgetConfig: { url, title: 'Radar', allowScripts: true, col: 1, row: 1 },
  })
  await page.goto('/play/dashboards')
  await expect(page.frameLocator('iframe').locator('input')).toBeVisible()
  await expect(page.getByRole('button', { name: 'Refresh', exact: true })).toBeVisible()
  await expect(page.getByRole('link', { name: 'Open in new tab' })).toHaveCount(0)

  const home = page.getByRole('button', { name: 'Home', exact: true })
  // Not awaited here, because the listener has to be in place before the button gets the focus.
  // The window receives `blur` when the frame takes the focus away.
  const taken = page.evaluate(
    () => new Promise((resolve) => addEventListener('blur', resolve, { once: true })),
  )
  await home.focus()
  // Without this wait the next check could pass before the embedded page has made its first
  // attempt.
  await taken
  await expect(home).toBeFocused()
  // A key press is lost if the embedded page has the focus at that moment, so press again.
  await expect(async () => {
    await home.focus()
    await press(page, 'ArrowRight')
    await expect(page.getByRole('button', { name: 'Family', exact: true })).toBeFocused({
      timeout: 1000,
    })
  }).toPass()
  site.close()
})

test('if the dashboard on a television is deleted, another one opens', async ({ page, hub }) => {
  // This is the array that the hub itself serves. It has to be changed in place, because a new
  // array wouldn't reach the hub.
  const { dashboards } = hub.home
  // Remove the next three, so that two dashboards with tiles follow.
  dashboards.splice(1, 3)
  // Reads the name at each call, so it follows whichever dashboard is first by then. With
  // positions 0, 4 and 5 left at the start, the two `shift` calls below bring up 4 and then 5.
  const firstIsShown = async () => {
    const button = page.getByRole('button', { name: dashboards[0]!.name, exact: true })
    await expect(button).toHaveAttribute('aria-pressed', 'true')
    await expect(page.locator('.tile').first()).toBeVisible()
  }
  await page.goto('/play/dashboards')
  await firstIsShown()
  dashboards.shift()
  // The client isn't told about the deletion. It notices after it has lost its connection and made
  // a new one.
  hub.dropSockets()
  await firstIsShown()

  await page.getByRole('link', { name: 'Clock' }).click()
  await expect(page).toHaveURL(/clock$/)
  // This time the connection stays up, so opening the dashboards again has to reveal that the last
  // one shown is gone.
  dashboards.shift()
  await page.getByRole('link', { name: 'Dashboards' }).click()
  await firstIsShown()

  // `splice(0)` empties the array and returns its former content, which is put back below.
  const others = dashboards.splice(0)
  hub.dropSockets()
  await expect(page.getByText('No dashboards configured')).toBeVisible()

  // Dashboards are created while the television is off.
  dashboards.push(...others)
  // The sockets aren't dropped for this last step, so returning to the page has to be enough to
  // find the new dashboards.
  await returnToTab(page)
  await firstIsShown()
})

test('a television that starts before its hub shows a dashboard as soon as the hub is available', async ({
  page,
  hub,
}) => {
  await page.clock.install()
  hub.faults.fail('GET /devices', 503, { error: 'Starting' }, Infinity)
  await page.goto('/play/dashboards')
  await expect(page.getByText('Failed to load entities')).toBeVisible()
  // Lets the running requests finish while the fault is still active. One that was answered after
  // `clear` could load the devices without the retry that is tested here.
  await page.waitForLoadState('networkidle')
  hub.faults.clear()
  // Skips 30 seconds, so the test doesn't have to wait for the next attempt in real time.
  await page.clock.fastForward('00:30')
  await expect(page.locator('.tile').first()).toBeVisible()
})

test('the remote control reaches the port field beside the hub’s address', async ({ page }) => {
  await page.addInitScript(() => localStorage.clear())
  await page.goto('/play-pair')
  const address = page.getByLabel('Hub IP address')
  // After `fill` the cursor stands behind the third letter. ArrowLeft moves it to position 2 and
  // the focus stays; the first ArrowRight brings it back to 3, and the second finds no more text
  // and moves on to the port.
  await address.fill('hub')
  await press(page, 'ArrowLeft')
  await expect(address).toBeFocused()
  await press(page, 'ArrowRight', 'ArrowRight')
  const port = page.getByLabel('Port')
  await expect(port).toBeFocused()
  const typed = await port.inputValue()
  // In a number field ArrowUp would normally raise the value, so moving around with the remote
  // control could change the port unnoticed.
  await press(page, 'ArrowUp')
  await expect(port).toHaveValue(typed)
})

test('a camera closes when its privacy mode begins, and can’t be opened until it ends', async ({
  page,
  hub,
}) => {
  const camera = hub.home.cameras.find(({ cameraName }) => cameraName === 'Front Door')!
  // Changes the hub's data together with the event, so a client that fetches the cameras again
  // finds the same state that it was told about.
  const setPrivacy = (privacyBlurActive: boolean) => {
    camera.privacyBlurActive = privacyBlurActive
    hub.hub.emit('camera:privacy_blur', {
      cameraId: camera.cameraId,
      privacyBlurActive,
      minutes: privacyBlurActive ? 15 : 0,
    })
  }
  await page.goto('/play/cameras')
  const tile = page.getByRole('button', { name: 'Front Door' })
  const live = page.getByRole('dialog', { name: 'Front Door' })
  await tile.click()
  await expect(live).toBeVisible()
  setPrivacy(true)
  await expect(live).toBeHidden()
  await expect(tile).toContainText('Privacy Mode')
  await tile.focus()
  await press(page, 'Enter')
  await expect(live).toBeHidden()
  setPrivacy(false)
  await expect(tile).not.toContainText('Privacy Mode')
  // The end of privacy mode makes the camera available but must not reopen it. The focus is still
  // on the tile, so the next Enter does.
  await expect(live).toBeHidden()
  await press(page, 'Enter')
  await expect(live).toBeVisible()
})

test('a small television shows the whole message that nothing is playing', async ({ page }) => {
  await page.setViewportSize({ width: 960, height: 540 })
  await page.addInitScript(() => localStorage.setItem('yavo-locale', 'it'))
  await page.goto('/play/media')
  const message = page.getByRole('heading', { name: 'Nessuna riproduzione in corso' })
  await expect(message).toBeVisible()
  // The part of the text's height that doesn't fit into its element. Anything above 0 means that
  // lines are cut off.
  const hiddenHeight = await message.evaluate((text) => text.scrollHeight - text.clientHeight)
  expect(hiddenHeight).toBe(0)
})

test('the Tab key reaches the last title of a long music library', async ({ page }) => {
  await page.route('**/api/media-library?*', async (route) => {
    const response = await route.fetch()
    const { items } = (await response.json()) as { items: object[] }
    // Copies the first real item 60 times, with a different `id` and title each. `total` matches
    // that number, so the list has no further page to ask for.
    const manyItems = Array.from({ length: 60 }, (_, index) => ({
      ...items[0],
      id: `song-${index}`,
      title: `Song ${index}`,
    }))
    await route.fulfill({ response, json: { items: manyItems, total: 60 } })
  })
  await page.goto('/play/media')
  await page.getByRole('button', { name: 'Browse Library' }).click()
  // A name given as text matches any part of a button's name. “Song 0” and “Song 59” each fit one
  // title, but “Song 5” would also fit 50 to 59.
  const song = (name: string) => page.getByRole('dialog').getByRole('button', { name })
  await song('Song 0').focus()
  // Each title takes one press, so 59 presses lead from number 0 to number 59. The counter hides
  // the helper `press` in this loop, hence the direct call.
  for (let press = 0; press < 59; press++) {
    await page.keyboard.press('Tab')
    // Gives the page a frame to react to the new focus before the next key, so that the presses
    // don't run ahead of the list.
    await page.evaluate(() => new Promise(requestAnimationFrame))
  }
  await expect(song('Song 59')).toBeFocused()
})
