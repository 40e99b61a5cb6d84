/*
 * Drives a real browser through signing in, staying signed in and starting up while the hub or its
 * network misbehaves. The `hub` fixture takes both sides of each scenario: `faults` makes chosen
 * requests fail or hang, and `journal` shows which requests arrived. Tests about an existing
 * session call `signIn` first, while `fillIn` works the form itself. Where timing matters, a test
 * prepares its fault, route or clock before the step that triggers the request, then lifts the
 * obstacle and checks that the client recovers.
 */
import type { Page } from '@playwright/test'
import { expect, waitForSocket, signIn, waitUntilClickable, test } from './hub'

/**
 * Resolves after the click, not after the hub's answer, so callers have to wait for a visible
 * result. `fill` replaces the old content, which allows a second attempt on a form that still
 * holds the first one.
 */
async function fillIn(page: Page, email: string, password: string) {
  await page.getByPlaceholder('Email or username').fill(email)
  await page.getByPlaceholder('Enter your password').fill(password)
  await page.getByRole('button', { name: 'Sign In' }).click()
}

/** Simulates the phone app, which was connected to this hub last and to another one before. */
const inPhoneShell = (page: Page, hubPort: number) =>
  page.addInitScript((port) => {
    // An init script runs before the page's own scripts, and again at each full load. Whatever the
    // app writes to these two hub keys in between is therefore reset by the next load.
    Object.assign(window, { Capacitor: { isNativePlatform: () => true } })
    localStorage.setItem('yavo_active_hub_ip', 'localhost')
    localStorage.setItem('yavo_active_hub_port', String(port))
    const other = { id: 'other', name: 'Lake Cabin', ip: '10.0.0.9', port: 16161 }
    localStorage.setItem('yavo_saved_connections', JSON.stringify([other]))
  }, hubPort)

test('a click beside the cloud sign-in closes it, and keeps the typed email address', async ({
  page,
}) => {
  await page.goto('/connect')
  const open = page.getByRole('main').getByRole('button', { name: 'Sign in to Cloud' })
  await open.click()
  const dialog = page.getByRole('dialog')
  // Locators are resolved at each use, so `email` also finds the field of the dialog that is
  // opened the second time.
  const email = dialog.getByRole('textbox').first()
  await email.fill('anna@home.example')
  await waitUntilClickable(dialog)
  // This point near the upper left corner lies beside the dialog, not on it.
  await page.mouse.click(5, 5)
  await expect(dialog).toBeHidden()
  // Closing must not ask whether to discard the typed text either, so no confirmation may be open.
  await expect(page.getByRole('alertdialog')).toHaveCount(0)
  await open.click()
  await expect(email).toHaveValue('anna@home.example')
})

test('a user signs in, and stays signed in after a reload', async ({ page, hub }) => {
  await page.goto('/devices')
  await expect(page).toHaveURL(/\/login$/)

  await fillIn(page, 'anna@home.example', 'wrong')
  await expect(page.getByRole('alert')).toHaveText(/Invalid email or password/)
  // The body is HTML rather than JSON, so the form can't take an error message from it and has to
  // show its general one. Without a count the fault is used up by one request, which is why the
  // third attempt below succeeds without `clear`.
  hub.faults.fail('POST /auth/login', 503, '<!doctype html>')
  await fillIn(page, 'anna@home.example', 'sunflower')
  await expect(page.getByRole('alert')).toHaveText(/An error occurred/)
  await expect(page.getByPlaceholder('Email or username')).toHaveValue('anna@home.example')

  await fillIn(page, 'anna@home.example', 'sunflower')
  await expect(page.getByRole('button', { name: 'Account' })).toBeVisible()
  // A reload discards everything in memory, so the session has to be restored from what the
  // browser has stored.
  await page.reload()
  await expect(page.getByRole('button', { name: 'Account' })).toBeVisible()
})

test('a tablet that starts before its hub continues as soon as the hub is available', async ({
  page,
  hub,
}) => {
  const waits = page.getByText("Your home can't be reached. Trying again…")
  // `Infinity` keeps the fault in place for each retry until `faults.clear()`. With a single
  // failure the client could recover before the test has seen the notice.
  const starting = () =>
    hub.faults.fail('GET /users/me', 503, { error: 'The hub is starting' }, Infinity)
  // The clock has to be installed before the page sets its timers, otherwise `fastForward`
  // couldn't skip the wait between two attempts.
  await page.clock.install()
  await signIn(page, hub)
  starting()
  await page.goto('/devices')
  await expect(waits).toBeVisible()
  hub.faults.clear()
  await page.clock.fastForward(10_000)
  await expect(page).toHaveURL(/\/devices$/)
  await expect(page.getByRole('button', { name: 'Account' })).toBeVisible()

  // If the page is reloaded while it waits, it starts at the sign-in page, and has to continue from
  // there as well.
  starting()
  await page.goto('/login')
  await expect(waits).toBeVisible()
  hub.faults.clear()
  await page.clock.fastForward(10_000)
  await expect(page.getByRole('button', { name: 'Account' })).toBeVisible()
})

test.describe('a phone that is opened away from home', () => {
  const notice = (page: Page) => page.getByText("Your home can't be reached. Trying again…")
  // Shared by the route handler and both tests. The handler reads the variable at each request, so
  // assigning a new array is enough to start a new record.
  let asked: { path: string; token: boolean }[]

  test.beforeEach(async ({ page, hub }) => {
    await page.clock.install()
    await signIn(page, hub)
    await inPhoneShell(page, hub.port)
    asked = []
    // In this network another device has the hub's address.
    await page.route(`${hub.url}/api/**`, (route) => {
      const path = new URL(route.request().url()).pathname
      // Playwright reports header names in lower case, so this one spelling is sufficient. The
      // record holds whether a token was sent, not the token.
      asked.push({ path, token: 'authorization' in route.request().headers() })
      // The address does answer, but not like a hub. The client has to treat this as being away
      // from home, not as a reason to end the session.
      return route.fulfill({ status: 404, body: 'No such page' })
    })
    await page.goto('/#/devices')
    await expect(notice(page)).toBeVisible()
    await expect(page).toHaveURL(/#\/connect$/)
    // Drops the requests made during the start. The tests then judge just those sent after the
    // client has noticed that its home is missing.
    asked = []
  })

  test('continues when it is home again, and sends its token to no other server', async ({
    page,
    hub,
  }) => {
    await page.clock.fastForward(10_000)
    // The route has to stay until an attempt has been recorded. If it were removed earlier, the
    // attempt would reach the real hub and there would be nothing to check.
    await expect.poll(() => asked).not.toEqual([])
    await page.unroute(`${hub.url}/api/**`)
    // A slow page may have looked for its home more than once.
    for (const request of asked) expect(request).toEqual({ path: '/api/info', token: false })
    await page.clock.fastForward(10_000)
    await expect(page).toHaveURL(/#\/devices$/)
    await expect(page.getByPlaceholder('Search devices')).toBeVisible()
  })

  test('stops waiting once another home is chosen, but stays signed in', async ({ page, hub }) => {
    await page.getByText('Lake Cabin').click()
    await page.keyboard.press('Escape')
    await expect(notice(page)).toBeHidden()
    // The first home is reachable again from here on, so a client that was still waiting for it
    // would find it and leave the connect page.
    await page.unroute(`${hub.url}/api/**`)
    await page.clock.fastForward(10_000)
    // `fastForward` fires a due timer at most once. The second jump gives a timer that was set
    // during the first one its chance too.
    await page.clock.fastForward(10_000)
    await expect(page).toHaveURL(/#\/connect$/)
    // A slow page may have looked for its home once more before the other one was chosen.
    expect(asked.filter(({ token }) => token)).toEqual([])
    // Without a `#` part this is a full load, so the init script makes the test hub the active one
    // again. The account button then shows that choosing another home didn't end the session
    // there.
    await page.goto('/')
    await expect(page.getByRole('button', { name: 'Account', exact: true })).toBeVisible()
  })
})

test('if a phone loses its hub, the app offers the connection through the cloud', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await inPhoneShell(page, hub.port)
  await page.goto('/#/devices')
  await waitForSocket(hub)
  // Refusing has to come before dropping, otherwise the client could reconnect at once and would
  // never offer the cloud.
  hub.faults.refuseSockets = true
  hub.dropSockets()
  await page.getByRole('status').getByRole('link', { name: 'Cloud' }).click()
  await expect(page.getByRole('button', { name: 'Sign in to Cloud' })).toBeVisible()
  // The user is still signed in.
  await page.goBack()
  await expect(page.getByPlaceholder('Search devices')).toBeVisible()
})

test('a page that waits for a slow hub shows that it is loading', async ({ page, hub }) => {
  await signIn(page, hub)
  // `hold` keeps the response back and returns the function that releases it, so the loading state
  // lasts as long as the test needs.
  const answer = hub.faults.hold('GET /dashboards')
  await page.goto('/')
  await expect(page.getByRole('status').getByText('Loading...')).toBeVisible()
  answer()
  await expect(page.getByText('Worktop')).toBeVisible()

  await page.goto('/notes')
  const goHome = page.getByRole('link', { name: 'Home', exact: true })
  await expect(goHome).toBeVisible()
  // This response is never released. The link to the timers therefore has to work while the
  // dashboards are still loading.
  hub.faults.hold('GET /dashboards')
  await goHome.click()
  await expect(page.getByRole('status').getByText('Loading...')).toBeVisible()
  await page.getByRole('link', { name: 'Timers' }).click()
  await expect(page).toHaveURL(/\/timers$/)
})

test('an account is created only if both passwords match', async ({ page, hub }) => {
  await page.goto('/login')
  await page.getByRole('link', { name: 'Sign Up' }).click()
  await expect(page.getByRole('heading', { name: 'Create Account' })).toBeVisible()
  await page.getByPlaceholder('Email Address').fill('eva@home.example')
  await page.getByPlaceholder('Name (optional)').fill('Eva Kos')
  await page.getByPlaceholder('Password (min 8 characters)').fill('long enough')
  // The last two letters are swapped. Both passwords have 11 characters, so the rule of at least 8
  // is met and the mismatch alone can stop the form.
  await page.getByPlaceholder('Confirm Password').fill('long enouhg')
  await page.getByRole('button', { name: 'Create Account' }).click()
  await expect(page.getByRole('alert')).toHaveText(/Passwords do not match/)
  expect(hub.journal.of('POST /auth/register')).toHaveLength(0)

  await page.getByPlaceholder('Confirm Password').fill('long enough')
  await page.getByRole('button', { name: 'Create Account' }).click()
  await expect(page.getByRole('button', { name: 'Account', exact: true })).toBeVisible()
  // Comparing the whole list also proves that a single request was sent. The email address travels
  // as `username`, and the repeated password stays in the browser.
  expect(hub.journal.of('POST /auth/register').map(({ body }) => body)).toEqual([
    { username: 'eva@home.example', displayName: 'Eva Kos', password: 'long enough' },
  ])
})

test('the sign-in reports missing fields, and a hub that doesn’t respond doesn’t block another one', async ({
  page,
  hub,
}) => {
  // Stands in for the desktop app's search, so that the page lists two hubs without a real network
  // scan. The first address is answered by the route below, the second by the test hub.
  await page.addInitScript((port) => {
    const discoverLocalHubs = async () => [
      { name: 'Silent', ip: '10.0.0.9', port },
      { name: 'Linden House', ip: 'localhost', port },
    ]
    Object.assign(window, { electronAPI: { discoverLocalHubs } })
  }, hub.port)
  let answer = () => {}
  // The function passed to `Promise` runs at once, so `answer` is already the real resolver when
  // the first request arrives.
  const held = new Promise<void>((resolve) => (answer = resolve))
  await page.route('http://10.0.0.9:*/**', async (route) => {
    await held
    // The page has a different origin than this address. Without the header the browser would
    // withhold the late response from the client, and the test would pass without testing
    // anything.
    await route.fulfill({
      json: { accessToken: 'given', user: { id: 'anna' } },
      headers: { 'Access-Control-Allow-Origin': '*' },
    })
  })
  await page.goto('/')
  // Only this much of the page is visible above a phone's keyboard.
  await page.setViewportSize({ width: 390, height: 400 })
  await page.getByText('Silent').click()
  // Both fields are still empty here, which has to produce an alert that is visible even in the
  // small viewport.
  await page.getByRole('button', { name: 'Connect', exact: true }).click()
  await expect(page.getByRole('alert')).toBeInViewport()
  await page.keyboard.press('Escape')

  const signInTo = async (name: string) => {
    await page.getByText(name, { exact: true }).click()
    await page.getByLabel('Email').fill('anna@home.example')
    await page.getByLabel('Password', { exact: true }).fill('sunflower')
    await page.keyboard.press('Enter')
  }
  await signInTo('Silent')
  // Proves that the first attempt is under way before the test leaves it.
  await expect(page.getByRole('button', { name: 'Connecting…' })).toBeVisible()
  await page.keyboard.press('Escape')
  await signInTo('Linden House')
  await expect(page.getByRole('button', { name: 'Account', exact: true })).toBeVisible()

  // A late response of the first hub must not switch the user back to it.
  const late = page.waitForResponse('http://10.0.0.9:*/**')
  // The wait above has to begin before this release, as the response could otherwise arrive
  // unnoticed.
  answer()
  await (await late).finished()
  // After a reload the client relies on what it stored, so this would reveal a late response that
  // replaced the stored hub or session.
  await page.reload()
  await expect(page.getByRole('button', { name: 'Account', exact: true })).toBeVisible()
  const home = await page.evaluate(() => localStorage.getItem('yavo_active_hub_ip'))
  expect(home).toBe('localhost')
})

test('a late response doesn’t sign in a user who has left the sign-in form', async ({
  page,
  hub,
}) => {
  const answer = hub.faults.hold('POST /auth/login')
  await page.goto('/login')
  await fillIn(page, 'anna@home.example', 'sunflower')
  await page.getByRole('link', { name: 'Sign Up' }).click()
  await expect(page.getByRole('heading', { name: 'Create Account' })).toBeVisible()
  const late = page.waitForResponse('**/auth/login')
  answer()
  // Waits for the whole body, so that the client has received the tokens before the reload checks
  // whether it used them.
  await (await late).finished()
  await page.reload()
  await expect(page.getByRole('heading', { name: 'Create Account' })).toBeVisible()
})

test('a sign-in link leaves no tokens in the address, and asks before it replaces the current user', async ({
  page,
  hub,
}) => {
  const login = { email: 'jonas@home.example', password: 'sunflower' }
  const answer = await page.request.post('/api/auth/login', { data: login })
  // Each field of the login response becomes a query parameter, which gives the link real tokens
  // of a second user.
  const link = `/auth/callback?${new URLSearchParams(await answer.json())}`
  const jonas = () => hub.journal.of('GET /users/me').length

  await signIn(page, hub)
  await page.goto(link)
  // The pattern ends with the path, so it fails while any query remains. The tokens have to be
  // gone while the question is still open, not just after it is answered.
  await expect(page).toHaveURL(/\/auth\/callback$/)
  await page.getByRole('button', { name: 'Cancel' }).click()
  await expect(page).not.toHaveURL(/callback/)
  const before = jonas()
  await page.goto(link)
  await page.getByRole('button', { name: 'Sign in' }).click()
  await expect(page).not.toHaveURL(/callback/)
  expect(jonas()).toBeGreaterThan(before)
})

test('a page whose files were replaced by an update is loaded from the new build', async ({
  page,
}) => {
  await page.goto('/login')
  // Just the first request fails, as it does when a page asks for a file of the previous build.
  // The next one, after the page has recovered, gets the real file.
  await page.route('**/assets/Register-*.js', (route) => route.fulfill({ status: 404 }), {
    times: 1,
  })
  await page.getByRole('link', { name: 'Sign Up' }).click()
  await expect(page.getByPlaceholder('Confirm Password')).toBeVisible()
})

test('an old page whose scripts are gone is reloaded once the hub responds', async ({ page }) => {
  await page.clock.install()
  await page.route('**/login', async (route) => {
    const response = await route.fetch()
    const oldPage = (await response.text()).replace(/\/assets\/index-/, '/assets/index-old-')
    // Playwright tries the newest route first, so from now on this one catches each request, even
    // the next one for `/login`. It is added before the old page is delivered, so that none of its
    // scripts gets through.
    await page.route('**/*', (request) => request.abort())
    await route.fulfill({ response, body: oldPage })
  })
  await page.goto('/login')
  const failed = page.waitForEvent('requestfailed', (request) => request.url().endsWith('/login'))
  // Unlike `fastForward`, `runFor` fires each timer as often as it is due. The failed request for
  // `/login` shows that the page tried to reload while the hub was away.
  await page.clock.runFor(20_000)
  await failed
  await page.unrouteAll()
  await page.clock.runFor(20_000)
  await expect(page.getByPlaceholder('Email or username')).toBeVisible()
})

test('a page whose first screen is missing for a while is reloaded until it is there', async ({
  page,
}) => {
  await page.clock.install()
  // There is no `times` here, so each reload meets the same missing file until the routes are
  // removed.
  await page.route('**/assets/Login-*.js', (route) => route.fulfill({ status: 404 }))
  await page.goto('/login')
  await expect(page.getByText('This could not be loaded')).toBeVisible()
  await page.unrouteAll()
  await page.clock.runFor(30_000)
  await expect(page.getByPlaceholder('Email or username')).toBeVisible()
})

test('a dialog that failed to load opens once the hub is back', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/devices')
  // The 600 ms between pressing and releasing make this a long press, which opens the dialog.
  const open = () => page.getByText('Ceiling Light').first().click({ delay: 600 })
  await expect(page.getByText('Ceiling Light').first()).toBeVisible()

  // The devices have to be visible before this, because from here on nothing more can be loaded,
  // including the code of the dialog.
  await page.route('**/*', (route) => route.abort())
  await open()
  await expect(page.getByText('This could not be loaded')).toBeVisible()
  await page.unrouteAll()
  // The lost connection leads to a new load of the page, so the wait has to start before the
  // sockets are dropped.
  const loadedAnew = page.waitForEvent('load')
  hub.dropSockets()
  await loadedAnew
  await open()
  await expect(page.getByRole('dialog')).toBeVisible()
})

test.describe('with a service worker', () => {
  test.use({ serviceWorkers: 'allow' })

  test('the app starts offline, and caches no data of the home', async ({ page, context }) => {
    await page.goto('/login')
    // `controller` is null until a worker controls the page. Going offline earlier would leave
    // nobody to answer the next request.
    await page.waitForFunction(() => navigator.serviceWorker.controller)
    // Gives the worker an API response that it could wrongly keep, so the check for `/api/` below
    // has something to find.
    await page.evaluate(() => fetch('/api/users/anna/image.png'))
    await context.setOffline(true)
    // This path was never visited, so the worker has to answer it with the app's general page.
    await page.goto('/rooms/5')
    await expect(page.getByPlaceholder('Email or username')).toBeVisible()
    const kept = await page.evaluate(async () => {
      const caches = await Promise.all(
        (await window.caches.keys()).map((key) => window.caches.open(key)),
      )
      return (await Promise.all(caches.map((cache) => cache.keys()))).flat().map(({ url }) => url)
    })
    // An empty cache would pass the next check as well, so this first proves that files were kept.
    expect(kept.length).toBeGreaterThan(10)
    expect(kept.filter((url) => /\/api\/|config\.json/.test(url))).toEqual([])
    expect(kept.filter((url) => /\/icons-[^/]+\.woff2$/.test(url))).toHaveLength(1)
  })
  test('after an update the next page is loaded from the new build', async ({ page }) => {
    await page.goto('/login')
    await page.waitForFunction(() => navigator.serviceWorker.controller)
    const registered = page.waitForEvent('console', (line) => line.text().includes('registered'))
    await page.reload()
    await registered
    await page.evaluate(() => {
      // The title marks the current document. Only a full load brings back “Yavo”; a change of
      // route inside the app would keep the mark or at least the old scripts.
      document.title = 'old build'
      navigator.serviceWorker.dispatchEvent(new Event('controllerchange'))
    })
    await page.getByRole('link', { name: 'Sign Up' }).click()
    await expect(page.getByPlaceholder('Confirm Password')).toBeVisible()
    await expect(page).toHaveTitle('Yavo')
  })
})

test('signing out in one tab signs out all tabs', async ({ page, hub }) => {
  await page.goto('/login')
  await fillIn(page, 'anna@home.example', 'sunflower')
  const other = await page.context().newPage()
  // The second tab never used the form. It is signed in because pages of one context share their
  // storage.
  for (const tab of [page, other]) {
    await tab.goto('/devices')
    await expect(tab.getByPlaceholder('Search devices')).toBeVisible()
  }
  const waiting = await page.context().newPage()
  const notice = waiting.getByText("Your home can't be reached. Trying again…")
  await waiting.clock.install()
  // Fails once, so the third tab is waiting when the user signs out. Its retry comes after that
  // and must not continue the old session.
  hub.faults.fail('GET /users/me', 503, { error: 'The hub is starting' })
  await waiting.goto('/devices')
  await expect(notice).toBeVisible()

  await other.getByRole('button', { name: 'Account', exact: true }).click()
  await other.getByRole('button', { name: 'Logout' }).click()
  await expect(page).toHaveURL(/\/login$/)
  await waiting.clock.fastForward(10_000)
  await expect(notice).toBeHidden()
})
