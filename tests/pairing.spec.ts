/*
 * Turns browsers into wall panels or televisions, by PIN or by QR code, and checks what the device
 * and the hub remember afterwards. Pairing first chooses a hub, then presents a PIN or code, and
 * then offers to set an exit PIN; the tests interrupt this path with errors, double presses and
 * Back. The outcome is read from the panel in the hub's home, where `ONLINE` shows that the device
 * has connected. The last test skips pairing and writes the stored state itself.
 */
import type { Page } from '@playwright/test'
import { renderSVG } from 'uqr'
import { startHub, type RunningHub } from '../hub/server'
import { issueToken } from '../hub/sessions'
import { launchBrowser } from '../scripts/browser'
import { expect, separatePresses, signIn, test } from './hub'

const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).click()
/** On a screen of this size, the buttons of each step lie where the previous step had some. */
const phone = { width: 390, height: 844 }
/** Presses a button twice, like a user whose finger trembles. */
const pressTwice = (page: Page, name: string) => page.getByRole('button', { name }).dblclick()
/**
 * Takes the first PIN that the hub has ready. The tests rely on there being at least one.
 */
const freePin = (hub: RunningHub) => [...hub.home.panelPins.keys()][0]!
const panelOf = (hub: RunningHub) => hub.home.panels.find(({ id }) => id === 'terrace-panel')!

test('a tablet is paired with a PIN, and stays a panel even if a user is signed in', async ({
  page,
  hub,
}) => {
  await page.setViewportSize(phone)
  await signIn(page, hub)
  await page.goto('/pair')
  await page.getByLabel('Hub IP address').fill('http://somewhere')
  await press(page, 'Connect')
  await expect(page.getByText('Not a hub address')).toBeVisible()
  // The port is left as the page suggests it, and the device ends up paired with the test's own
  // hub.
  await page.getByLabel('Hub IP address').fill('localhost')
  await pressTwice(page, 'Connect')

  // The second press of the double click must not have entered a digit in this step.
  await expect(page.getByText('0 of 6 digits entered')).toBeAttached()
  // After the wrong PIN the digits are gone and the button is disabled, so the next PIN can be
  // typed at once. Typing it removes the error.
  await page.keyboard.type('000000')
  await press(page, 'Pair Device')
  await expect(page.getByRole('alert')).toHaveText('Invalid or expired PIN')
  await expect(page.getByRole('button', { name: 'Pair Device' })).toBeDisabled()
  await page.keyboard.type(freePin(hub))
  await expect(page.getByRole('alert')).toBeEmpty()
  await press(page, 'Pair Device')

  hub.faults.fail('PUT /touch-panels/terrace-panel', 500, { error: 'The disk is full' })
  await expect(page.getByText('Set Exit PIN')).toBeVisible()
  await page.keyboard.type('2468')
  await expect(page.getByText('The disk is full')).toBeVisible()
  // The PIN isn't typed again, so 2468 can only reach the hub if the page kept it after the error.
  await press(page, 'Try Again')
  await expect(page).toHaveURL(/\/panel\/terrace-panel-1$/)
  expect(panelOf(hub).adminPin).toBe('2468')
  // One entry is for the wrong PIN and one for the right one. Neither carries the token of the
  // signed-in user.
  expect(
    hub.journal.of('POST /auth/pair-device').map(({ headers }) => headers.authorization),
  ).toEqual([undefined, undefined])

  // The user's session still exists, yet the start address must lead to the panel.
  await page.goto('/')
  await expect(page).toHaveURL(/\/panel\/terrace-panel-1$/)
  await expect.poll(() => panelOf(hub).status).toBe('ONLINE')
})

test('another hub gets no request but the pairing, and the panel then connects only to that hub', async ({
  page,
  hub,
}) => {
  const other = await startHub({ simulateActivity: false })
  // These entries hold the full path with `/api`, unlike the short form that `journal.of` takes.
  const heard = () => other.journal.entries.map(({ method, path }) => `${method} ${path}`)
  const choose = async () => {
    await page.getByLabel('Port').fill(String(other.port))
    await press(page, 'Connect')
  }
  await signIn(page, hub)
  await page.goto('/pair')
  await choose()
  await page.keyboard.type('000000')
  await press(page, 'Pair Device')
  await expect(page.getByRole('alert')).toHaveText('Invalid or expired PIN')
  await press(page, 'Back')
  await page.goto('/devices')
  await expect(page.getByPlaceholder('Search devices')).toBeVisible()
  // The devices page has loaded by now, so its requests would be listed here if they had gone to
  // the other hub.
  expect(heard()).toEqual(['POST /api/auth/pair-device'])

  await page.goto('/pair')
  await choose()
  await page.keyboard.type(freePin(other))
  await press(page, 'Pair Device')
  await press(page, 'Skip')
  await expect(page).toHaveURL(/\/panel\/terrace-panel-1$/)
  await expect.poll(() => panelOf(other).status).toBe('ONLINE')
  // The chosen hub must be remembered across a reload, not just until the page closes.
  await page.reload()
  await expect(page.getByRole('button', { name: /^Next page/ })).toBeVisible()
  await expect(page.getByRole('img', { name: 'Disconnected' })).toBeHidden()
  expect(panelOf(hub).status).toBe('OFFLINE')

  // After panel mode has ended, users sign in to the original hub again.
  await page.evaluate(() => localStorage.removeItem('touch_panel_mode'))
  // Only the marker of panel mode was removed. Whatever else the pairing stored is still there and
  // must not direct the sign-in to the other hub.
  await page.goto('/login')
  await page.getByPlaceholder('Email or username').fill('anna@home.example')
  await page.getByPlaceholder('Enter your password').fill('sunflower')
  // Cleared just before the form is sent, so the list shows only what the sign-in causes.
  other.journal.clear()
  await page.keyboard.press('Enter')
  await expect(page).toHaveURL(/\/dashboard$/)
  expect(heard()).toEqual([])
  // This hub was started by the test itself, so the test has to stop it.
  await other.stop()
})

test('leaving the pairing page cancels the pairing, and the user stays signed in', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/connect')
  const touch = page.getByText('Touch', { exact: true })
  const setUp = page.getByRole('link', { name: 'Set Up as Touch Panel' })
  await touch.click()
  await expect(setUp).toBeVisible()
  // The opened choice counts as a step in the history, so Back closes it instead of leaving the
  // page.
  await page.goBack()
  await expect(setUp).toBeHidden()
  await touch.click()
  await setUp.click()
  await press(page, 'Connect')
  // The hub's answer is held back, so that Back is pressed while the pairing is still under way.
  const answer = hub.faults.hold('POST /auth/pair-device')
  await page.keyboard.type(freePin(hub))
  await press(page, 'Pair Device')
  await page.goBack()
  await expect(page.getByLabel('Hub IP address')).toBeVisible()
  await page.goBack()
  await expect(page).toHaveURL(/\/connect$/)

  // The wait begins before the answer is released, and `finished()` also waits for its body. If
  // the late answer still turned the device into a panel, the user's device list wouldn't open
  // below.
  const late = page.waitForResponse('**/auth/pair-device')
  answer()
  await (await late).finished()
  await page.goto('/devices')
  await expect(page.getByPlaceholder('Search devices')).toBeVisible()
})

test('Back doesn’t interrupt a completed pairing while the device saves it', async ({
  page,
  hub,
}) => {
  // Imitates the native app before any script of the page runs. Storage is empty, and `set` stays
  // pending until the test calls `endNoting`, which stretches the moment of saving for as long as
  // needed. The changed title tells the test that saving has begun.
  await page.addInitScript(() => {
    const noted = new Promise<void>((resolve) => Object.assign(window, { endNoting: resolve }))
    const set = () => {
      document.title = 'Noting'
      return noted
    }
    const Preferences = { get: async () => ({ value: null }), set, remove: async () => {} }
    Object.assign(window, { Capacitor: { isNativePlatform: () => true, Plugins: { Preferences } } })
  })
  await page.goto('/#/pair')
  await page.getByLabel('Hub IP address').fill('localhost')
  await page.getByLabel('Port').fill(String(hub.port))
  await press(page, 'Connect')
  await page.keyboard.type(freePin(hub))
  await press(page, 'Pair Device')
  await expect(page).toHaveTitle('Noting')
  // The hub has already accepted the PIN at this point. If Back dropped the pairing now, the hub
  // would have a paired panel that the device knows nothing about.
  await press(page, 'Back')
  // Passed as a string, because `endNoting` exists only in the page and TypeScript doesn't know
  // it.
  await page.evaluate('endNoting()')
  await expect(page.getByText('Set Exit PIN')).toBeVisible()
})

test('an expired session doesn’t prevent pairing or registering', async ({ page }) => {
  for (const path of ['/pair', '/play-pair', '/register']) {
    // The token has to be stored under the hub's origin before the client starts, and this address
    // allows that. It is set anew for each path, since the page removes it every time.
    await page.goto('/config.json')
    await page.evaluate(() => localStorage.setItem('accessToken', 'run-out'))
    await page.goto(path)
    await expect.poll(() => page.evaluate(() => localStorage.getItem('accessToken'))).toBeNull()
    await expect(page.getByRole('heading', { level: 1 })).toBeVisible()
    // The page must stay where it is instead of sending the user to the sign-in.
    await expect(page).toHaveURL(path)
  }
})

test('a television is paired by scanning the QR code on an administrator’s screen', async ({
  page: desk,
  hub,
}, testInfo) => {
  await signIn(desk, hub)
  await desk.goto('/')
  // The function runs in the browser and can't see the test's variables, so the hub's address is
  // handed over as an argument.
  const code = await desk.evaluate(async (hubUrl) => {
    const answer = await fetch('/api/auth/panel/generate-qr', {
      method: 'POST',
      headers: { Authorization: `Bearer ${localStorage.getItem('accessToken')}` },
      body: JSON.stringify({ name: 'Television', hubUrl }),
    })
    return answer.text()
  }, hub.url)
  // The code replaces the administrator's page. The wide border gives the scanner the empty margin
  // it needs to find the code.
  await desk.setContent(renderSVG(code, { border: 8 }))
  // Chromium can play an MJPEG file as its camera. A single JPEG is a film of one frame, so the
  // television keeps looking at the same code.
  const file = testInfo.outputPath('code.mjpeg')
  await desk.locator('svg').screenshot({ path: file, type: 'jpeg' })
  // The camera's file can only be given at launch, which is why the television needs a browser of
  // its own. Address, size and script are then set here by hand.
  const browser = await launchBrowser(`--use-file-for-fake-video-capture=${file}`)
  const page = await browser.newPage({ baseURL: hub.url, viewport: phone })
  await page.addInitScript(separatePresses)

  // Only the first scan is refused. The same code is accepted on the second.
  hub.faults.fail('POST /auth/pair-device', 401, { error: 'This code has run out' })
  await page.goto('/play-pair')
  await pressTwice(page, 'Connect')
  await press(page, /^Scan QR Code/)
  await expect(page.getByRole('alert')).toHaveText('This code has run out')
  await page.goBack()
  await expect(page.getByText('Pair this device')).toBeVisible()
  await page.goBack()
  await press(page, 'Connect')
  await press(page, /^Scan QR Code/)

  await expect(page.getByText('Set Exit PIN')).toBeVisible()
  await page.keyboard.type('2468')
  await pressTwice(page, 'Confirm PIN')
  // The first entry was 2468, so 2469 doesn't match and the digits are emptied. The first entry is
  // kept: typing 2468 once more is enough to finish.
  await page.keyboard.type('2469')
  await expect(page.getByRole('alert')).toHaveText("PINs don't match. Try again.")
  await expect(page.getByText('0 of 4 digits entered')).toBeAttached()
  await page.keyboard.type('2468')
  await page.getByRole('link', { name: 'Start Play Mode' }).click()
  await expect(page).toHaveURL(/\/play\/media$/)
  // The name comes from the request that created the code, since nobody types one on the
  // television.
  const television = hub.home.panels.find(({ name }) => name === 'Television')!
  expect(television.adminPin).toBe('2468')
  await expect.poll(() => television.status).toBe('ONLINE')
  await browser.close()
})

test('a remote control moves through a television’s screens, and leaves them with the PIN', async ({
  page,
  hub,
}) => {
  panelOf(hub).adminPin = '2468'
  // Without a delay the zone is armed at once, and the status below needs no countdown.
  hub.home.securityZones.find(({ id }) => id === 'house')!.exitDelaySeconds = 0
  await page.goto('/login')
  // Written on a page that belongs to the hub, before the start address is opened, so the device
  // appears to have been paired for play mode already.
  await page.evaluate((stored) => Object.assign(localStorage, stored), {
    touch_panel_mode: 'true',
    touch_device_token: issueToken('panel', 'terrace-panel'),
    touch_panel_id: 'terrace-panel',
    yavo_device_mode: 'play',
  })
  const keys = async (...names: string[]) => {
    for (const name of names) await page.keyboard.press(name)
  }
  const focused = page.locator(':focus')

  // The panel belongs to the zone Garden. Another zone is selected and started with the remote
  // control.
  await page.goto('/')
  await expect(page.getByRole('button', { name: 'Garden', pressed: true })).toBeVisible()
  // This also shows that the socket is connected, which the announcement below depends on.
  await expect.poll(() => hub.hub.io.sockets.adapter.rooms.has('zone:garden')).toBe(true)
  await keys('ArrowDown')
  await expect(focused).toHaveAccessibleName('Previous')
  hub.hub.emitTo('panel:terrace-panel', 'touch:command', {
    command: 'announce',
    payload: { text: 'Dinner is ready' },
  })
  await expect(page.getByRole('alert')).toContainText('Dinner is ready')
  // An announcement ignores keys and clicks for a moment.
  await page.getByRole('button', { name: 'Dismiss' }).click({ trial: true })
  // The trial click before this presses nothing. It only waits until the button would accept a
  // click, so the keys aren't sent while they are still ignored.
  await keys('ArrowDown')
  await expect(focused).toHaveText('Dismiss')
  await keys('Enter')
  await expect(page.getByRole('alert')).toHaveCount(0)
  await keys('ArrowDown')
  await expect(focused).toHaveAccessibleName('Previous')
  await keys('ArrowDown', 'Enter')
  await expect(page.getByRole('button', { name: 'Downstairs', pressed: true })).toBeVisible()
  await keys('ArrowUp')
  await expect(focused).toHaveAccessibleName('Previous')
  await keys('ArrowRight', 'Enter')
  await expect(page.getByText('Downstairs · Playing')).toBeVisible()

  // The first press goes from the play button back to Previous, the second from there to the menu.
  await keys('ArrowLeft', 'ArrowLeft')
  await expect(focused).toHaveAttribute('href', /^\/play\//)
  await page.getByRole('link', { name: 'Security' }).focus()
  await keys('Enter')
  const house = page.getByRole('article', { name: 'House' })
  await house.getByRole('button', { name: 'Away' }).focus()
  // In the last row ArrowDown must not jump to the menu beside it.
  await keys('ArrowDown')
  await expect(focused).toHaveText('Away')
  // Spreading the string yields six single key presses after Enter, which opens the PIN dialog.
  await keys('Enter', ...'111111')
  await expect(page.getByRole('alert').filter({ hasText: 'Wrong PIN' })).toBeVisible()
  await expect(page.getByRole('dialog', { name: 'Arm Zone: Away' })).toBeVisible()
  // Escape closes the dialog and has to return the focus to Away, or ArrowRight wouldn't arrive at
  // Stay.
  await keys('Escape', 'ArrowRight')
  await expect(focused).toHaveText('Stay')
  await keys('Enter', ...'246810')
  await expect(house.getByRole('status')).toHaveText('Armed – Stay')

  await page.getByRole('button', { name: 'Exit Play Mode' }).click()
  await page.keyboard.type('1111')
  await expect(page.getByText('Incorrect PIN')).toBeVisible()
  // Leaving play mode loads the page afresh. The wait is set up before the PIN is typed, so that
  // this load can't be missed.
  const begunAnew = page.waitForEvent('load')
  await page.keyboard.type('2468')
  await begunAnew
  await expect(page).toHaveURL(/\/login$/)
  // The play screens must be closed to the device now, even when opened by their address.
  await page.goto('/play/clock')
  await expect(page).toHaveURL(/\/login$/)
})
