/*
 * Tests the app away from home, where the browser reaches the hub through a cloud account and a
 * relay. The `away` fixture runs a hub and a cloud for a test, and the tests disturb the
 * connection in two ways: `page.route` refuses, aborts or holds back requests, and `dropRelays`
 * cuts connections that are already open. Which of the two journals a test reads matters, since
 * the hub's shows what arrived at the home and the cloud's what the service was asked. Routes are
 * set up or removed before the step that triggers the request.
 */
import { test as base, expect, type Page } from '@playwright/test'
import { startCloud, type RunningCloud } from '../hub/cloud/cloud'
import { startHub, type RunningHub } from '../hub/server'
import { openModule } from './openModule'
import type { Client } from './relayPage'

/**
 * Exists only in the browser, where `relayPage.ts` provides it. It may be used inside
 * `page.evaluate` callbacks, but not in the code of the test itself.
 */
declare const client: Client

/** A hub that is reached through a cloud account, with a client configured for the cloud. */
const test = base.extend<{ away: { hub: RunningHub; cloud: RunningCloud } }>({
  // eslint-disable-next-line no-empty-pattern
  away: async ({}, use) => {
    // The hub and the cloud need each other. The hub starts first and gets a function instead of a
    // finished configuration, because `cloud` has no value until the next line is done. Calling
    // `config` while the hub is still starting would throw a ReferenceError.
    const hub = await startHub({ simulateActivity: false, config: () => cloud.config() })
    const cloud = await startCloud(hub)
    // Returns when the test is over. The cloud is then stopped before the hub that it was started
    // with.
    await use({ hub, cloud })
    await cloud.stop()
    await hub.stop()
  },
  // Relative addresses lead to the hub of the running test. As this depends on `away`, both
  // servers also start for a test that asks only for `page`.
  baseURL: ({ away }, use) => use(away.hub.url),
})

/**
 * Returns right after the click, without waiting for the answer. A caller that loads another
 * address next has to wait for something on the signed-in page first, such as the Connect button.
 */
async function signIn(page: Page) {
  await page.goto('/')
  await page.getByPlaceholder('Email Address').fill('anna@home.example')
  await page.getByPlaceholder('Enter your password').fill('sunflower')
  await page.getByRole('button', { name: 'Sign In' }).click()
}

test('a user signs in to the cloud account and opens a home from elsewhere', async ({
  page,
  away,
}) => {
  await signIn(page)
  await expect(page.getByRole('button', { name: 'Offline' })).toHaveCount(2)
  // No home is open yet, so the page sends no requests to one and shows no system status.
  await page.getByRole('button', { name: 'Account', exact: true }).click()
  await expect(page.getByText('My Devices')).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(page.getByRole('button', { name: 'System Status' })).toBeHidden()
  // Read once, after the account panel was opened and closed, so requests that these steps sent
  // too early would be listed.
  expect(away.cloud.journal.entries.filter(({ status }) => status === 503)).toEqual([])
  await page.getByRole('button', { name: 'Connect' }).click()
  const home = page.getByRole('link', { name: 'Linden House' })
  await expect(page).toHaveURL(/\/h\/hub-linden-house\//)
  await expect(home).toBeVisible()

  // Opening an address of the home connects the relay again, even if no such page exists.
  await page.goto('/h/hub-linden-house/nowhere')
  await expect(home).toBeVisible()
  await page.getByRole('link', { name: 'Go home' }).click()
  await expect(page).toHaveURL(/\/h\/hub-linden-house\/dashboards/)

  // The home's settings load over the relay as well. Only the hub's cloud status isn't requested
  // that way.
  await page.goto('/h/hub-linden-house/settings/system')
  await expect(page.getByLabel('System Name')).toHaveValue(away.hub.home.name)
  await expect(page.getByText('Not Registered')).toBeVisible()
  // Reads the hub's own journal, so it would also show a request that came over the relay. By now
  // the page shows the status, so it did so without asking the hub.
  expect(away.hub.journal.of('GET /cloud/status')).toEqual([])

  // The group monitor needs a socket of its own to the hub. Away from home it says so, and doesn't
  // open one to the cloud instead.
  await page.goto('/h/hub-linden-house/integrations/knx/knx')
  const monitor = page.getByRole('tab', { name: 'Group Monitor' })
  await expect(monitor).toBeVisible()
  let sockets = 0
  // Counts only from here on, so sockets that the page opened while loading don't matter. The
  // count is read after the message has appeared.
  page.on('websocket', () => sockets++)
  await monitor.click()
  await page.getByRole('button', { name: 'Start Monitor' }).click()
  await expect(page.getByText('This only works while you are at home')).toBeVisible()
  expect(sockets).toBe(0)

  // The account can't open this home at present, so the address leads back to the list of homes.
  await page.goto('/h/hub-lake-cabin/rooms')
  await expect(page).toHaveURL(/\/cloud$/)
})

test('away from home the doorbell rings, and features that only work at home say so', async ({
  page,
  away,
}) => {
  await signIn(page)
  await expect(page.getByRole('button', { name: 'Connect' })).toBeVisible()
  await page.goto('/h/hub-linden-house/notes')
  // The link contains the home's ID, because a new tab couldn't know the home otherwise.
  const entry = page.getByRole('link', { name: 'Photos' })
  await expect(entry).toHaveAttribute('href', '/h/hub-linden-house/gallery')
  await expect(page.getByRole('heading', { name: 'Closing the summer house' })).toBeVisible()
  await expect(page.getByRole('article').locator('[data-icon=image]')).toHaveCount(3)

  // The overlay for incoming calls loads a moment after the page, so wait for its first request.
  const ring = page.getByRole('alertdialog', { name: 'Incoming Call: Front Door' })
  const known = () => away.hub.journal.of('GET /intercom/calls/active').length
  // The doorbell is a single event. If it were emitted before the overlay had contacted the hub,
  // the page could miss it and the call would never show.
  await expect.poll(known).toBeGreaterThan(0)
  away.hub.hub.internalEvents.emit('doorbell', 'front-door-camera')
  await ring.getByRole('button', { name: 'Reject' }).click()
  await expect(ring).toBeHidden()

  const onlyAtHome = 'This only works while you are at home'
  await page.getByRole('button', { name: 'Account', exact: true }).click()
  await page.getByRole('radio', { name: 'Do Not Disturb' }).click()
  await expect(page.getByRole('alert')).toHaveText(onlyAtHome)
  // The choice was refused, so the selection has to be Online again and not stay on the status
  // that was clicked.
  await expect(page.getByRole('radio', { name: 'Online' })).toBeChecked()
  await page.getByRole('tab', { name: 'Yavo' }).click()
  await page.getByPlaceholder('Ask Yavo...').fill('Lights off')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('region', { name: 'Yavo' })).toContainText(onlyAtHome)
  await page.getByRole('tab', { name: 'Chats' }).click()
  await page.getByRole('button', { name: /^Jonas Weber/ }).click()
  await page.getByPlaceholder('Type a message...').fill('Hello')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('region', { name: 'Jonas Weber' })).toContainText(onlyAtHome)
})

test('a user signs in to the cloud account through another service, until the session expires', async ({
  page,
  away,
}) => {
  // Starts at the cloud's own address instead of the app's. The check of `/cloud` below shows that
  // the sign-in ends in the app.
  await page.goto(`${away.cloud.url}/api/auth/google`)
  await page.getByPlaceholder('E-mail').fill('anna@home.example')
  await page.getByPlaceholder('Password').fill('sunflower')
  await page.getByRole('button', { name: 'Continue' }).click()
  await expect(page.getByRole('button', { name: 'Connect' })).toBeVisible()
  await expect(page).toHaveURL(/\/cloud$/)

  // The cloud has another origin than the page. Without this header the browser would hide the 401
  // from the app, which would see a failed connection instead of an expired session.
  const refusal = { status: 401, headers: { 'Access-Control-Allow-Origin': '*' }, json: {} }
  // Set up only after the sign-in has succeeded, so it affects a session that was valid until now.
  await page.route(`${away.cloud.url}/**`, (route) => route.fulfill(refusal))
  await page.getByRole('button', { name: 'Refresh' }).click()
  await expect(page).toHaveURL(/\/login$/)
  await expect(page.getByRole('alert')).toHaveText(/Your session has expired/)
})

test('the requested page opens as soon as the cloud can be reached again', async ({
  page,
  away,
}) => {
  // The clock has to be replaced before the first page loads, so that the app's timers run on it
  // and can be moved forward below.
  await page.clock.install()
  await signIn(page)
  await expect(page.getByRole('button', { name: 'Connect' })).toBeVisible()

  // An aborted request looks like a lost network, not like a refusal. The session therefore
  // remains, and the page opens later without another sign-in.
  await page.route(`${away.cloud.url}/**`, (route) => route.abort())
  await page.goto('/h/hub-linden-house/notes')
  await expect(page).toHaveURL(/\/login$/)
  await expect(page.getByText("Your home can't be reached. Trying again…")).toBeVisible()
  // The cloud has to be reachable again before the clock moves, or the next attempt would fail
  // too.
  await page.unroute(`${away.cloud.url}/**`)
  // Jumps ahead and fires timers that are due, at most once. The next attempt therefore has to be
  // planned within ten seconds.
  await page.clock.fastForward(10_000)
  await expect(page).toHaveURL(/\/h\/hub-linden-house\/notes$/)
  await expect(page.getByRole('heading', { name: 'Closing the summer house' })).toBeVisible()
})

test('a home that is opened for the first time is not shown as a lost connection', async ({
  page,
}) => {
  await page.clock.install()
  await signIn(page)
  // The handler neither answers nor aborts, so the request stays open and the app keeps waiting
  // for its first connection.
  await page.route('**/webrtc/session', () => {})
  await page.getByRole('button', { name: 'Connect' }).click()
  const button = page.getByRole('button', { name: 'Connecting...' })
  await expect(button).toBeVisible()
  // Unlike `fastForward`, this fires timers as often as they fall due in the ten seconds, so a
  // repeated check of the connection gets its chance to report a loss.
  await page.clock.runFor(10_000)
  await expect(button).toBeVisible()
  await expect(page.getByText('Connection lost')).toBeHidden()
})

test('a user who loses access to a home is led to the list of homes and told why', async ({
  page,
  away,
}) => {
  await signIn(page)
  const connect = page.getByRole('button', { name: 'Connect' })
  await expect(connect).toBeVisible()
  // This first failure is a network error, so the user stays on the list and reads that the home
  // can't be reached. The 404 further down has a different meaning: access was withdrawn.
  await page.route('**/webrtc/session', (route) => route.abort())
  await connect.click()
  await expect(page.getByText("The home can't be reached")).toBeVisible()
  await page.unroute('**/webrtc/session')

  await page.goto('/h/hub-linden-house/notes')
  await expect(page.getByRole('heading', { name: 'Closing the summer house' })).toBeVisible()
  const refusal = { status: 404, headers: { 'Access-Control-Allow-Origin': '*' } }
  // Set up while the home is open, so only the attempt to connect again is refused. It has to be
  // in place before the relays are dropped, because that attempt may follow at once.
  await page.route('**/webrtc/session', (route) =>
    route.fulfill({ ...refusal, json: { error: 'No longer shared with you' } }),
  )
  await away.cloud.dropRelays()
  await expect(page).toHaveURL(/\/cloud$/)
  await expect(page.getByText('Linden House: No longer shared with you')).toBeVisible()
})

test('a lamp is switched over the relay’s data channels', async ({ page, away }) => {
  await openClientWithoutScreens(page)
  await page.evaluate(async () => {
    await client.auth().loginToCloud('anna@home.example', 'sunflower')
    await client.openCloudHub('hub-linden-house')
    await client.home().initialize()
  })
  // Gives `undefined` as long as the device or its value isn't known in the page, so polling for a
  // defined result waits until the state has loaded.
  const isLit = () =>
    page.evaluate(() => {
      const values = client.home().getDevice('living-ceiling')?.deviceValues
      return values?.find(({ valueKey }) => valueKey === 'on_off')?.currentValue
    })
  await expect.poll(isLit).toBeDefined()
  // The opposite of the present state, so the last poll can't succeed unless the lamp was really
  // switched.
  const wish = !(await isLit())
  // The callback runs in the browser and can't see variables of the test, so the wish is passed as
  // an argument.
  await page.evaluate((value) => {
    const lamp = client.home().getDevice('living-ceiling')!
    return client.control().setProperty(lamp, 'on_off', value)
  }, wish)
  await expect.poll(isLit).toBe(wish)

  await away.cloud.dropRelays()
  // Waits until the client has noticed the loss. Before that, the request below might still be
  // sent over the relay that was cut.
  await expect.poll(() => page.evaluate(() => client.isOnline())).toBe(false)
  // `catch(String)` turns the rejection into text that can be returned from the browser. If the
  // request succeeded, the result wouldn't contain the message and the check would fail.
  const failure = await page.evaluate(() => client.apiJson('/rooms').catch(String))
  expect(failure).toContain('Your hub is not connected')
  // If the cloud service responds with 404, the scene doesn't count as deleted, because the service
  // doesn't know the home's records.
  await page.route('**/api/scenes/siesta', (route) =>
    route.fulfill({
      status: 404,
      headers: { 'Access-Control-Allow-Origin': '*', 'Access-Control-Allow-Headers': '*' },
      json: { error: 'Unknown' },
    }),
  )
  // The text of the error shows that the call was rejected. If the 404 were taken as a sign that
  // the scene is already gone, the call would succeed and there would be no such text.
  const removal = await page.evaluate(() => client.apiDelete('/scenes/siesta').catch(String))
  expect(removal).toContain('Unknown')
})

/**
 * Opens the client as a module, without the app's screens. The module sets `client` some time
 * after the page has opened, and an earlier `page.evaluate` would fail because the name doesn't
 * exist yet.
 */
async function openClientWithoutScreens(page: Page) {
  await openModule(page, 'relayPage.ts')
  await page.waitForFunction(() => 'client' in window)
}
