/*
 * Pairs real browser pages with a running test hub and checks how a wall panel behaves. All but
 * one of the tests call hang and then work from two sides: they touch the page, and they send
 * events to the panel through hub.hub. Results come from the page, from the records in hub.home,
 * and from the requests in hub.journal. Tests also alter those records in place, so what a panel
 * should load at its start has to be changed before hang, while later changes need an event, a
 * reload or a new connection to reach it.
 */
import type { Page } from '@playwright/test'
import type { RunningHub } from '../hub/server'
import { pairPanel } from '../scripts/browser'
import { fingerOn, middleOf } from './finger'
import { expect, signIn, test, waitUntilClickable } from './hub'

test.use({ viewport: { width: 1280, height: 800 }, hasTouch: true })

/**
 * Pairing comes before the navigation, because a browser that isn't paired gets only a hint at
 * /panel. Callers that leave out the ID go on to expect the pages of hall-panel, so pairPanel must
 * fall back to that panel.
 */
async function hang(page: Page, id?: string) {
  await pairPanel(page, id)
  await page.goto('/panel')
}

/**
 * This goes to hall-panel whichever page the test holds, so a second panel is not affected. It
 * doesn't wait for the page to react, so callers follow it with an expectation or a click that
 * retries.
 */
const order = (hub: RunningHub, command: string, payload?: object) =>
  hub.hub.emitTo('panel:hall-panel', 'touch:command', { command, payload })

/**
 * Only the start of the label is matched, so the rest may change with the page. The button also
 * serves as the place from which an upward swipe opens the panel's settings.
 */
const bar = (page: Page) => page.getByRole('button', { name: /^Next page/ })

/**
 * The finger starts at x = 600, and right is the distance it travels: -200 ends at x = 400 and
 * turns to the next page, while 200 ends at x = 800 and goes back.
 */
const swipe = async (page: Page, right: number) =>
  (await fingerOn(page)).swipe({ x: 600, y: 300 }, right, 0)

test('a panel shows its pages, switches a light and follows the hub’s navigation commands', async ({
  page,
  hub,
}) => {
  await hang(page)
  await expect(page).toHaveURL(/\/panel\/hall-panel-1$/)
  await page.getByRole('button', { name: /^Hall Light/ }).click()
  // Reads the hub's record and not the button, so the poll passes only after the click has changed
  // the device in the hub.
  const isLit = () =>
    hub.home.devices.find(({ id }) => id === 'hall-light')!.values[0]!.currentValue
  await expect.poll(isLit).toBe(true)

  await swipe(page, -200)
  await expect(page).toHaveURL(/hall-panel-2$/)
  await expect(page.getByRole('heading', { name: 'Living Room Blinds' })).toBeVisible()
  await swipe(page, 200)
  await expect(page).toHaveURL(/hall-panel-1$/)
  await bar(page).click()
  await expect(page).toHaveURL(/hall-panel-2$/)

  // A path that starts with two slashes names another host, and the browser must not leave the hub
  // for it. The second path names a page that the panel doesn't have. The panel is on page 2 at
  // this point, so reaching page 1 shows that it reacted and fell back to its first page.
  order(hub, 'navigate', { path: '//elsewhere.example' })
  order(hub, 'navigate', { path: '/panel/gone' })
  await expect(page).toHaveURL(/hall-panel-1$/)
})

test('a panel whose page was removed shows its first one, and without any page a hint', async ({
  page,
  hub,
}) => {
  const panel = hub.home.panels.find(({ id }) => id === 'hall-panel')!
  const pages = panel.pages!
  // The record and the event are both needed: the event changes the page that is open, and the
  // record is what a reload gets.
  const save = (saved: typeof pages) => {
    panel.pages = saved
    hub.hub.emitTo('panel:hall-panel', 'touch:config:updated', { pages: saved })
  }
  const light = page.getByRole('button', { name: /^Hall Light/ })
  /** While the previous page fades out, there may be two such buttons, so try again. */
  const showsLight = () => expect(() => expect(light).toBeVisible()).toPass()
  await hang(page)
  await showsLight()
  await bar(page).click()
  await expect(page).toHaveURL(/hall-panel-2$/)
  // The page being shown is disabled but stays in the list, and the panel has to leave it all the
  // same. The map makes copies, so that pages keeps the original entries for the later saves.
  save(pages.map((item) => ({ ...item, enabled: item.id !== 'hall-panel-2' })))
  await expect(page).toHaveURL(/hall-panel-1$/)
  await showsLight()

  // All IDs change at once, so the ID in the address no longer exists. The panel must go from
  // hall-panel-1 to new-hall-panel-1 without a reload.
  save(pages.map((item) => ({ ...item, id: `new-${item.id}` })))
  await expect(page).toHaveURL(/new-hall-panel-1$/)
  await showsLight()

  save([])
  const guidance = page.getByText('This panel has no pages yet')
  await expect(guidance).toBeVisible()
  // Before the reload the hint came from the event. Now it must also follow from the empty list in
  // the hub's record.
  await page.reload()
  await expect(guidance).toBeVisible()
  save(pages)
  await expect(page).toHaveURL(/\/hall-panel-1$/)
  await showsLight()
})

test('a swipe turns the page or sets a slider, and switches no device', async ({ page, hub }) => {
  // Takes the first widget for the device across the panels in their order, and returns the hub's
  // own object, so that assigning to it changes what the panel will load.
  const widgetOf = (deviceId: string) =>
    hub.home.panels
      .flatMap(({ pages }) => pages!.flatMap(({ widgets }) => widgets!))
      .find(({ widgetConfig }) => widgetConfig?.deviceId === deviceId)!
  widgetOf('hall-light').widgetType = 'device-grid'
  widgetOf('floor-lamp').widgetType = 'device-control'
  await hang(page)
  const finger = await fingerOn(page)
  // Filters the journal anew at each call, so it can be polled and starts from nothing after the
  // journal is cleared.
  const commands = () => hub.journal.entries.filter(({ path }) => path.endsWith('/control'))
  const tiles = [/^Hall Light/, /^Path Lights/].map((name) => page.getByRole('button', { name }))
  for (const tile of tiles) {
    // The previous round ended on page 2, so each tile needs a fresh start on page 1.
    await page.goto('/panel/hall-panel-1')
    const from = await middleOf(tile)
    // The first swipe is too short to turn the page. If 30 pixels were enough, the second swipe
    // would begin on page 2 and the address below wouldn't match. Both start on the tile, so one
    // mistaken for a tap would leave a control request.
    await finger.swipe(from, -30, 0)
    await finger.swipe(from, -90, 0)
    await expect(page).toHaveURL(/hall-panel-2$/)
    expect(commands()).toEqual([])
  }

  // The loop ended on page 2, which holds this slider. The finger starts a tenth of the way
  // across: on a dial 200 wide at x = 100, it goes from x = 120 to x = 190. Such a sideways move
  // could also count as a page swipe, so the address is checked again afterwards.
  const dial = (await page.getByRole('slider', { name: 'Target temperature' }).boundingBox())!
  await finger.swipe({ x: dial.x + dial.width * 0.1, y: dial.y + dial.height / 2 }, 70, 15)
  await expect.poll(() => commands().length).toBeGreaterThan(0)
  await expect(page).toHaveURL(/hall-panel-2$/)

  // A narrow card opens its controls in a dialog, where a swipe moves vertical sliders too.
  await page.setViewportSize({ width: 1024, height: 768 })
  await page.getByRole('button', { name: /^Floor Lamp/ }).click()
  const dialog = page.getByRole('dialog', { name: 'Floor Lamp' })
  await waitUntilClickable(dialog)
  // Without this, the requests from the temperature slider would already satisfy the poll below.
  hub.journal.clear()
  await finger.swipe(await middleOf(dialog.getByRole('slider', { name: 'Brightness' })), 0, -80)
  await expect.poll(() => commands().length).toBeGreaterThan(0)
})

test('a panel sleeps, shows announcements, and can be left only with its PIN', async ({
  page,
  hub,
}) => {
  await hang(page)
  // Leave a dialog open. The announcement must be shown above it.
  await page.getByRole('button', { name: 'Device controls' }).first().click()
  const controls = page.getByRole('dialog', { name: 'Hall Light' })
  await expect(controls).toBeVisible()
  order(hub, 'announce', { text: 'Dinner is ready' })
  const announcement = page.getByText('Dinner is ready')
  await expect(announcement).toBeVisible()
  // The click also checks the stacking, because Playwright doesn't click an element while another
  // one covers it.
  await page.getByText('Dismiss').click()
  await expect(announcement).toBeHidden()

  // The settings are nested under config here, while later events carry screensaverTimeout at the
  // top level. The panel has to understand both forms.
  hub.hub.emitTo('panel:hall-panel', 'touch:config:updated', {
    config: { screensaverSource: 'photos', screensaverTimeout: 0.1 },
  })
  await expect(page.locator('img[src*="/api/gallery/"]')).toBeVisible()
  // Looks up the hub's record at each call, so the poll waits until the hub itself knows that the
  // panel sleeps.
  const status = () => hub.home.panels.find(({ id }) => id === 'hall-panel')!.status
  await expect.poll(status).toBe('SLEEPING')
  // The screensaver closes the dialog, because somebody else may use the panel next.
  await expect(controls).toHaveCount(0)
  await expect(page.getByRole('region', { name: 'Screensaver' })).toBeFocused()

  // A page that reloads at night must stay black, so that it doesn't light up a bedroom.
  let goOn = () => {}
  // The executor runs at once, so goOn is the real resolver before anything can call it. Until
  // then, the route below holds back the scripts, which keeps the page in its state before any of
  // its code runs.
  const isSeen = new Promise<void>((resolve) => (goOn = resolve))
  await page.route('**/*.js', (route) => isSeen.then(() => route.continue()))
  // The default would wait for the load event, which can't come while the scripts are held, and
  // the test would hang here.
  await page.reload({ waitUntil: 'commit' })
  // The cover is a pseudo-element of the root, which no locator can find, so its computed colour
  // is read instead.
  const cover = () =>
    page.evaluate(() => getComputedStyle(document.documentElement, '::after').backgroundColor)
  await expect.poll(cover).toBe('rgb(0, 0, 0)')
  goOn()
  await expect(page.getByRole('region', { name: 'Screensaver' })).toBeVisible()
  // Once the screensaver is up, the cover must be gone, or it would hide the photos and the clock.
  expect(await cover()).not.toBe('rgb(0, 0, 0)')

  // With the short timeout still in place, the panel could fall asleep again during the steps
  // below. The announcement then has to appear over the screensaver, and dismissing it leads on to
  // the Admin button without a separate touch to wake.
  hub.hub.emitTo('panel:hall-panel', 'touch:config:updated', { screensaverTimeout: 0 })
  order(hub, 'announce', { text: 'The taxi is here' })
  await page.getByText('Dismiss').click()
  await page.getByText('Admin').click()

  const dialog = page.getByRole('dialog', { name: 'Admin' })
  await page.keyboard.type('1111')
  await expect(dialog.getByText('Incorrect PIN')).toBeVisible()
  // A wrong PIN must clear the digits, or the next four would be added to them. Waiting for this
  // count keeps the typing below from starting too early. The text only has to be in the document,
  // not visible.
  await expect(dialog.getByText('0 of 4 digits entered')).toBeAttached()
  await page.keyboard.type('1357')
  await dialog.getByRole('button', { name: 'Exit Panel Mode' }).click()
  await expect(page).toHaveURL(/\/(connect|login)/)
  // Leaving panel mode must also end the connection, which the hub shows by its status for the
  // panel.
  await expect.poll(status).toBe('OFFLINE')
})

test('a photo that fails to load isn’t shown behind the screensaver’s clock', async ({
  page,
  hub,
}) => {
  // The wait starts before the panel opens, so that an early request isn't missed. It is awaited
  // only after the screensaver has been set up.
  const isAsked = page.waitForRequest('**/api/gallery/*/**')
  await page.route('**/api/gallery/*/**', (route) => route.abort())
  await hang(page)
  // An event sent before the panel is running could be lost, so the test waits for one of its
  // buttons.
  await expect(page.getByRole('button', { name: 'Hey Yavo' })).toBeVisible()
  hub.hub.emitTo('panel:hall-panel', 'touch:config:updated', {
    config: { screensaverSource: 'photos', screensaverTimeout: 0.1 },
  })
  // Without this wait, the image could be hidden merely because nobody had asked for it yet.
  await isAsked
  await expect(page.getByRole('region', { name: 'Screensaver' })).toBeVisible()
  await expect(page.locator('img[src*="/api/gallery/"]')).toBeHidden()
})

test('on a panel, device settings need the PIN, and recordings can’t be downloaded or deleted', async ({
  page,
  hub,
}) => {
  const garden = hub.home.cameras.find(({ cameraId }) => cameraId === 'garden-camera')!
  garden.privacyBlurActive = false
  await hang(page)
  await page.getByRole('button', { name: 'Device controls' }).first().click()
  const settings = page.getByRole('button', { name: 'Device Settings' })
  await settings.click()
  const pin = page.getByRole('dialog', { name: 'Enter PIN' })
  await expect(pin).toBeVisible()
  await page.keyboard.type('1111')
  await expect(pin.getByRole('alert')).toHaveText('Incorrect PIN. Try again.')
  // Closing and opening the dialog again must start a new entry, in which the correct PIN works
  // after the wrong one.
  await page.keyboard.press('Escape')
  await settings.click()
  await expect(pin).toBeVisible()
  await page.keyboard.type('1357')
  const opened = page.getByRole('dialog', { name: /Hall Light/ })
  await expect(opened).toBeVisible()
  await opened.getByRole('button', { name: 'Delete Device' }).click()
  const question = page.getByRole('alertdialog')
  await expect(question).toBeVisible()
  // When the panel goes to sleep, the unlocked settings and their question close, because the next
  // user may not know the PIN.
  const sleepAfter = (screensaverTimeout: number) =>
    hub.hub.emitTo('panel:hall-panel', 'touch:config:updated', { screensaverTimeout })
  sleepAfter(0.1)
  await expect(page.getByRole('region', { name: 'Screensaver' })).toBeVisible()
  // Neither of the two may remain, so one locator matches both and has to find nothing.
  await expect(opened.or(question)).toHaveCount(0)
  // A timeout of zero doesn't wake a panel that already sleeps, so the touch is still needed.
  sleepAfter(0)
  await page.getByText('Touch to wake').click()

  order(hub, 'navigate', { path: '/panel/hall-panel-3' })
  await page.getByRole('button', { name: 'Garden', exact: true }).click()
  await page.getByRole('button', { name: 'Recordings' }).click()
  // Waits for a recording first. While the list is still loading, there would be no Download or
  // Delete button in any case.
  await expect(page.getByRole('button', { name: 'Play', exact: true }).first()).toBeVisible()
  await expect(page.getByRole('button', { name: /^(Download|Delete)$/ })).toHaveCount(0)
})

test('on a low panel “Tap to speak” doesn’t cover the assistant’s answer', async ({
  page,
  hub,
}) => {
  await page.setViewportSize({ width: 480, height: 480 })
  await hang(page)
  await page.getByRole('button', { name: 'Hey Yavo' }).click()
  const button = page.getByRole('button', { name: 'Tap to speak' })
  await expect(button).toBeVisible()
  // Four sentences of 34 characters each make an answer that takes up much of the small window.
  // The last one ends in a space, which is trimmed before the text is searched for.
  const response = 'The living room is at 22 degrees. '.repeat(4)
  hub.hub.emitTo('panel:hall-panel', 'touch:voice:state', {
    state: 'speaking',
    transcript: 'How warm is it?',
    response,
  })
  // Compares the lower edge of the answer with the upper edge of the button: an answer at y = 100
  // that is 150 high needs a button that starts below 250.
  const answer = (await page.getByText(response.trim()).boundingBox())!
  expect(answer.y + answer.height).toBeLessThan((await button.boundingBox())!.y)
})

test('a panel that its hub no longer knows says so, and can be paired again', async ({
  page,
  hub,
}) => {
  // The fake clock must be in place before the page starts its timers, or fastForward wouldn't
  // move them.
  await page.clock.install()
  // The tests block service workers, and checking a blocked one for updates would break the fake
  // clock after a minute.
  await page.addInitScript(() => Reflect.deleteProperty(Navigator.prototype, 'serviceWorker'))
  const { panels } = hub.home
  const own = panels.find(({ id }) => id === 'hall-panel')!
  // Keeps the screensaver from starting while the clock jumps ahead by minutes.
  own.config = { screensaverTimeout: 0 }
  const notice = page.getByRole('alert').filter({ hasText: 'has to be paired again' })
  // Takes the panel out of the hub's records and then cuts its connection, so that it asks for the
  // list again and doesn't find itself. The journal is cleared in between, so the one request
  // counted comes after the removal. The panel must be in the list beforehand: indexOf would
  // otherwise give -1, and splice would remove the last panel.
  async function forget() {
    panels.splice(panels.indexOf(own), 1)
    hub.journal.clear()
    hub.dropSockets()
    await expect.poll(() => hub.journal.of('GET /touch-panels')).toHaveLength(1)
    // A hub that is just starting may not know its panels yet, so the message is shown only after
    // some time.
    await expect(notice).toBeHidden()
    await page.clock.fastForward('00:30')
    await notice.getByRole('link', { name: 'Pair again' }).click()
    await expect(page).toHaveURL(/\/pair$/)
  }
  await hang(page)
  await expect(bar(page)).toBeVisible()

  // If nobody uses the pairing page, the panel shows the message again. It recovers by itself once
  // the hub's records are back.
  await forget()
  await page.clock.fastForward('05:00')
  await expect(notice).toBeVisible()
  // This lets the panel recover, and it also puts the record back for the second call of forget.
  panels.push(own)
  await page.clock.fastForward('00:30')
  await expect(notice).toBeHidden()
  await expect(bar(page)).toBeVisible()

  await forget()
  await page.getByRole('button', { name: 'Connect' }).click()
  // A Map keeps its insertion order, so this is the PIN that was added first. It belongs to
  // terrace-panel, as the address below shows, so the browser becomes a different panel from
  // before.
  await page.keyboard.type([...hub.home.panelPins.keys()][0]!)
  await page.getByRole('button', { name: 'Pair Device' }).click()
  await page.getByRole('button', { name: 'Skip' }).click()
  await expect(page).toHaveURL(/\/panel\/terrace-panel-1$/)
  await expect(notice).toBeHidden()
})

test('a browser that isn’t a panel says so, and keeps its theme', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/panel')
  await expect(page.getByText("This browser isn't set up as a touch panel")).toBeVisible()
  // Opening /panel without being paired must not switch the whole document to the dark theme.
  await expect(page.locator('html')).not.toHaveClass(/dark/)
  await page.getByRole('link', { name: 'Go home' }).click()
  await expect(page).toHaveURL(/\/dashboards\//)
})

test('after a lost connection a panel still has its page and volume', async ({ page, hub }) => {
  const registered: unknown[] = []
  // Has to listen before the panel opens, or the first registration would be missed and the counts
  // of one and two would be wrong.
  hub.hub.onSocket('touch:register', () => registered.push(1))
  await hang(page)
  await expect(page).toHaveURL(/hall-panel-1$/)
  await bar(page).click()
  await expect(page).toHaveURL(/hall-panel-2$/)
  expect(registered).toHaveLength(1)
  // Measures the button again at each call and swipes up by 120 pixels from its middle, which
  // opens the settings with the volume.
  const openSettings = async () => (await fingerOn(page)).swipe(await middleOf(bar(page)), 0, -120)
  await openSettings()
  const volume = page.getByRole('slider', { name: 'Volume' })
  await volume.press('Home')
  await expect(volume).toHaveValue('0')
  await page.keyboard.press('Escape')
  await expect(volume).toBeHidden()
  // New connections are refused before the old ones are dropped. In the other order, the panel
  // could be back before its Disconnected sign is seen.
  hub.faults.refuseSockets = true
  hub.dropSockets()
  await expect(page.getByRole('img', { name: 'Disconnected' })).toBeVisible()
  hub.faults.refuseSockets = false
  // The client may pause between its attempts to connect, so this needs far more time than usual.
  await expect(page.getByRole('img', { name: 'Disconnected' })).toBeHidden({ timeout: 60_000 })
  await expect.poll(() => registered.length).toBe(2)
  await expect(page).toHaveURL(/hall-panel-2$/)
  await openSettings()
  await expect(volume).toHaveValue('0')
})

test('two panels talk to each other, and both close their microphones afterwards', async ({
  page,
  hub,
  browser,
}) => {
  // A page created from the browser has its own context, so its storage is separate and both
  // panels can be paired at the same time.
  const kitchen = await browser.newPage({ baseURL: hub.url })
  for (const wall of [page, kitchen]) {
    // Must be added before hang, because it runs only in documents that are loaded afterwards. It
    // wraps getUserMedia and keeps each track that was opened, so the test can later ask whether
    // the microphone is still in use.
    await wall.addInitScript(() => {
      const opened: MediaStreamTrack[] = []
      Object.assign(window, { opened })
      // Without bind, the browser rejects the call, because getUserMedia needs its MediaDevices
      // object as this.
      const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices)
      navigator.mediaDevices.getUserMedia = async (wish) => {
        const stream = await open(wish)
        opened.push(...stream.getTracks())
        return stream
      }
    })
  }
  // A stopped track has the state "ended" but stays in the list, so the count falls to zero only
  // when all of them have been stopped.
  const live = (wall: Page) =>
    wall.evaluate(() => {
      const { opened } = window as unknown as { opened: MediaStreamTrack[] }
      return opened.filter(({ readyState }) => readyState === 'live').length
    })
  await hang(page)
  await hang(kitchen, 'kitchen-panel')
  await expect(kitchen).toHaveURL(/kitchen-panel-1$/)
  await expect(page).toHaveURL(/hall-panel-1$/)
  order(hub, 'navigate', { path: '/panel/hall-panel-4' })
  const call = page.getByRole('button', { name: /Kitchen Panel/ })

  await call.click()
  await expect(page.getByText('Ringing…')).toBeVisible()
  await kitchen.getByRole('button', { name: 'Decline' }).click()
  await expect(page.getByText('Not answered')).toBeVisible()
  await expect(call).toBeVisible()

  await call.click()
  await expect(kitchen.getByText('Hall Panel')).toBeVisible()
  // Going back in the history while it rings must not lose the call, so Accept has to be there
  // afterwards.
  await kitchen.goBack()
  await kitchen.getByRole('button', { name: 'Accept' }).click()
  for (const wall of [page, kitchen]) {
    await expect(wall.getByText('Connected')).toBeVisible()
    // The position of an audio element advances only while it plays, so a value above zero shows
    // more than the word "Connected" does.
    const heard = () =>
      wall
        .getByRole('dialog')
        .locator('audio')
        .evaluate((sound: HTMLAudioElement) => sound.currentTime)
    await expect.poll(heard).toBeGreaterThan(0)
  }
  // Only one side hangs up, but both have to release their microphones.
  await kitchen.getByRole('button', { name: 'End' }).click()
  await expect(page.getByText('Call ended')).toBeVisible()
  await expect.poll(() => live(page)).toBe(0)
  await expect.poll(() => live(kitchen)).toBe(0)
  await kitchen.close()
})
