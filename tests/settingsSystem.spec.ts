/*
 * Works through the cards of the system settings page: name and picture, time, location, weather
 * and cloud. Each test finds its card by heading, acts as a user would, and then compares the
 * notice on the card with the request in the hub's journal or with the values after a reload.
 * Public map services are replaced by routes in the browser, which have to be in place before the
 * page is opened. Other failures are set in the hub.
 */
import type { Page } from '@playwright/test'
import { truncateSync, writeFileSync } from 'node:fs'
import { expect, signIn, test } from './hub'

/**
 * Serves both as a map tile and as the uploaded picture. Its natural width of 1 is how the tests
 * recognise it on the page.
 */
const dot = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

/**
 * The heading has to match exactly, so a title that is only part of another heading doesn't select
 * a second section.
 */
const section = (page: Page, title: string) =>
  page.locator('section').filter({ has: page.getByRole('heading', { name: title, exact: true }) })

/**
 * Simulates the public map services: map tiles, and an elevation for each latitude, which is sent
 * when its promise resolves.
 */
async function world(page: Page, elevations: Record<string, Promise<number>> = {}) {
  await page.route('https://tile.openstreetmap.org/**', (route) =>
    route.fulfill({ contentType: 'image/png', body: dot }),
  )
  await page.route('https://api.open-elevation.com/**', async (route) => {
    // Takes the latitude as text: `locations=46.3,14.5` gives 46.3. The keys of `elevations`
    // therefore have to be written just as the page sends them.
    const latitude = /locations=([\d.]+),/.exec(route.request().url())![1]!
    // Awaiting a missing entry gives undefined, so a latitude that isn't listed is answered with
    // status 500.
    const elevation = await elevations[latitude]
    if (elevation === undefined) return route.fulfill({ status: 500 })
    // The page may have dropped the request while the promise was pending. Answering it then
    // fails, which must not fail the test.
    return route.fulfill({ json: { results: [{ elevation }] } }).catch(() => {})
  })
}

test('the hub gets a name and a picture', async ({ page, hub }, testInfo) => {
  // The page has to show the rest of the information even if the number of cores is missing.
  hub.faults.omit('GET /system/info', 'cores')
  await signIn(page, hub)
  await page.goto('/settings/system')
  await expect(section(page, 'System Information')).toContainText('(Cortex-A76)')
  const card = section(page, 'System Settings')
  const before = hub.home.name
  await card.getByLabel('System Name').fill('Lime House')
  await card.getByRole('button', { name: 'Save' }).click()
  await expect(card.getByRole('status')).toContainText('Settings saved successfully')
  const inMenu = page.getByRole('link', { name: 'Lime House' })
  await expect(inMenu).toBeVisible()

  const send = async (file: string) => {
    // Waiting starts before the click, which opens the chooser; the promise is awaited only
    // afterwards.
    const chooser = page.waitForEvent('filechooser')
    // Matches by the end of the name, because the helper is used again when the word before Image
    // may have changed.
    await card.getByRole('button', { name: /Image$/ }).click()
    await (await chooser).setFiles(file)
  }
  const file = testInfo.outputPath('house.png')
  writeFileSync(file, dot)
  // Extends the file with zero bytes to 10,485,761, one byte above the limit of 10 × 1024 × 1024.
  truncateSync(file, 10 * 1024 * 1024 + 1)
  await send(file)
  await expect(card.getByRole('status')).toContainText('Image file is too large (max 10MB)')
  // Ten bytes are well within the limit but only the start of a picture, so this reaches the check
  // of the content. The empty journal below shows that both files were refused before any upload.
  truncateSync(file, 10)
  await send(file)
  await expect(card.getByRole('status')).toContainText('could not be read as a picture')
  expect(hub.journal.of('POST /system/settings/image')).toHaveLength(0)
  writeFileSync(file, dot)
  await send(file)
  await expect(card.getByRole('status')).toContainText('Image uploaded successfully')
  // A natural width is known only once the browser has decoded the picture, so this proves more
  // than the presence of the element.
  await expect(inMenu.locator('img')).toHaveJSProperty('naturalWidth', 1)

  // After a reload, the name and picture come from the hub and not from what the page remembered.
  await page.reload()
  await expect(card.getByLabel('System Name')).toHaveValue('Lime House')
  await expect(card.getByRole('img')).toHaveJSProperty('naturalWidth', 1)
  await card.getByRole('button', { name: 'Remove' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Remove' }).click()
  await expect(card.getByRole('button', { name: 'Upload Image' })).toBeVisible()
  await expect(inMenu.locator('img')).not.toHaveJSProperty('naturalWidth', 1)
  // The name was changed in the hub itself, so it is put back by hand.
  hub.home.name = before
})

test('a guest is told what isn’t allowed, and what was typed stays', async ({ page, hub }) => {
  await signIn(page, hub, hub.home.users.find(({ role }) => role === 'guest')!.email)
  await page.goto('/settings/system')
  await expect(section(page, 'System Information').getByRole('alert')).toContainText('not allowed')
  await expect(section(page, 'Cloud Services').getByRole('alert')).toContainText('not allowed')

  const clock = section(page, 'Time Configuration')
  await clock.getByLabel('NTP Servers').press('End')
  // Typed at the end of the two servers already there, whereas `fill` would replace them. The
  // empty parts between the commas are left out of the request, which names three servers, but the
  // field keeps the text as typed.
  await clock.getByLabel('NTP Servers').pressSequentially(', , ntp3.example.com,')
  await clock.getByRole('button', { name: 'Save' }).click()
  const notice = page.getByRole('alertdialog')
  await expect(notice).toContainText('Error: You are not allowed to do this')
  await notice.getByRole('button', { name: 'OK' }).click()
  await expect(clock.getByLabel('NTP Servers')).toHaveValue(/, , ntp3.example.com,$/)
  // The journal also holds requests that the hub refused, so the body can be checked although
  // nothing was saved.
  expect(hub.journal.of('POST /system/time')[0]!.body).toMatchObject({
    ntpServers: ['ntp1.example.com', 'ntp2.example.com', 'ntp3.example.com'],
  })
})

test('the home’s location is chosen on the map, with the elevation of the last chosen point', async ({
  page,
  hub,
}) => {
  let answerLate = (_: number) => {}
  // Keeps the resolver outside the promise, so the test decides when the elevation for 46.3
  // arrives.
  const late = new Promise<number>((resolve) => (answerLate = resolve))
  await world(page, { '46.3': late, '46.4': Promise.resolve(501.6) })
  await signIn(page, hub)
  await page.goto('/settings/system')
  const card = section(page, 'Hub Location')
  await card.getByText('Manual').click()
  await card.getByRole('button', { name: 'Pick Location on Map' }).click()

  const dialog = page.getByRole('dialog', { name: 'Select Hub Location' })
  const latitude = dialog.getByLabel('Latitude')
  const elevation = dialog.getByLabel('Elevation')
  const map = dialog.locator('.leaflet-container')
  // A click counts only when the map is ready, which a loaded tile shows.
  await expect(map.locator('.leaflet-tile-loaded').first()).toBeVisible()
  await expect(elevation).toHaveValue('295')

  await map.click({ position: { x: 200, y: 100 } })
  await expect(latitude).toHaveValue(/^46\.\d{4,6}$/)
  // Rules out that the field still holds the latitude from before the click, which the pattern
  // alone would accept.
  await expect(latitude).not.toHaveValue('46.0569')
  await latitude.fill('46.3')
  const select = dialog.getByRole('button', { name: 'Select Location' })
  // The elevation for 46.3 is still pending, so the button is busy. Typing an elevation by hand
  // ends the wait.
  await expect(select).toHaveAttribute('aria-busy', 'true')
  await elevation.fill('300')
  await expect(select).not.toHaveAttribute('aria-busy')
  await latitude.fill('46.4')
  // 501.6 is rounded to 502.
  await expect(elevation).toHaveValue('502')
  // The answer for 46.3 comes after the one for 46.4. It belongs to a point no longer chosen, so
  // its 12 must not replace 502.
  answerLate(12)
  // The next check passes at once if the value is still right, so this key press first gives the
  // page a moment to handle the late answer.
  await dialog.getByLabel('Longitude').press('End')
  await expect(elevation).toHaveValue('502')

  await select.click()
  await card.getByRole('button', { name: 'Save' }).click()
  await expect(card.getByRole('status')).toContainText('Hub location saved successfully')
  await page.reload()
  await expect(card.getByLabel('Latitude')).toHaveValue('46.4')
  await expect(card.getByLabel('Elevation')).toHaveValue('502')
})

test('without map services the location can be typed in', async ({ page, hub }) => {
  await page.route(/openstreetmap|open-elevation/, (route) => route.abort())
  // A status of 200 makes this an ordinary answer, here a manual location without coordinates, so
  // the dialog starts with nothing to show.
  hub.faults.fail('GET /system/hub-location', 200, { id: 3, automatic: false }, 2)
  await signIn(page, hub)
  await page.goto('/settings/system')
  await page.getByRole('button', { name: 'Pick Location on Map' }).click()
  const dialog = page.getByRole('dialog', { name: 'Select Hub Location' })
  await expect(dialog).toContainText('The map service cannot be reached.')
  const select = dialog.getByRole('button', { name: 'Select Location' })
  // With a latitude of 0, the button stays disabled even though a longitude is given.
  await dialog.getByLabel('Latitude').fill('0')
  await dialog.getByLabel('Longitude').fill('14.5')
  await expect(select).toBeDisabled()
  await dialog.getByLabel('Latitude').fill('46.1')
  // No service can supply the elevation, so it stays 0 until it is typed in.
  await expect(dialog.getByLabel('Elevation')).toHaveValue('0')
  await dialog.getByLabel('Elevation').fill('310')
  await select.click()
  const card = section(page, 'Hub Location')
  await expect(card.getByLabel('Elevation')).toHaveValue('310')
  await card.getByRole('button', { name: 'Save' }).click()
  await expect(card.getByRole('status')).toContainText('Hub location saved successfully')
  // The hub's answer contained an id. It must not be sent back with the new location; `at(-1)`
  // takes the latest request.
  expect(hub.journal.of('POST /system/hub-location').at(-1)!.body).not.toHaveProperty('id')
})

test('the location for the weather is found by searching for a city', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/settings/system')
  const card = section(page, 'Weather')
  await card.getByLabel('Units').click()
  await page.getByRole('option', { name: /Imperial/ }).click()
  await card.getByLabel('Weather Location').click()

  const dialog = page.getByRole('dialog', { name: 'Search City' })
  const name = dialog.getByPlaceholder('Enter city name')
  await expect(name).toBeFocused()
  await name.fill('L')
  await name.press('Enter')
  await expect(dialog).toContainText('Enter at least 2 characters to search')
  await name.fill('Lilliput')
  await expect(dialog).toContainText('No cities found')
  // Neither the single letter nor Enter sent a request, and Lilliput, which is filled in as a
  // whole, was searched without pressing Enter.
  expect(hub.journal.of('GET /weather/search-cities')).toHaveLength(1)
  await name.fill('london')
  await dialog.getByRole('button', { name: 'London, England' }).click()

  await expect(card.getByLabel('Weather Location')).toHaveValue('London')
  await card.getByRole('button', { name: 'Save' }).click()
  await expect(card.getByRole('status')).toContainText('Weather settings saved successfully')
  // The units were chosen before the city, so this also shows that choosing a city keeps them.
  // `toEqual` admits no further fields.
  expect(hub.journal.of('POST /weather/settings')[0]!.body).toEqual({
    city: 'London',
    country: 'GB',
    lat: 51.5073,
    lon: -0.1276,
    units: 'imperial',
  })
})

test('the hub registers with the cloud, is shared, and unregisters', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/settings/system')
  const card = section(page, 'Cloud Services')
  const confirm = (name: string) =>
    page.getByRole('alertdialog').getByRole('button', { name }).click()
  await card.getByLabel('Cloud Account Email').fill('anna@home.example')
  // An empty URL has to be left out of the request, so the body below holds the email alone.
  await card.getByLabel('Cloud API URL').fill('')
  await card.getByRole('button', { name: 'Register with Cloud' }).click()
  await expect(card).toContainText('Registered successfully')
  expect(hub.journal.of('POST /cloud/register')[0]!.body).toEqual({ email: 'anna@home.example' })
  await expect(card.getByText('Connected', { exact: true })).toBeVisible()

  const email = card.getByLabel('Email Address')
  await email.fill('grandma@home.example')
  hub.faults.fail('POST /cloud/shares', 503, { error: 'The cloud is out of reach' })
  await email.press('Enter')
  await expect(card.getByRole('status')).toContainText('Error: The cloud is out of reach')
  await expect(email).toHaveValue('grandma@home.example')
  // The failure applied once and the address stayed in the field, so Enter alone repeats the
  // request. Only success empties the field.
  await email.press('Enter')
  await expect(card).toContainText('grandma@home.example • viewer')
  await expect(email).toHaveValue('')

  // The hub shares the home, but its response is lost. The new user has to be listed all the same.
  await email.fill('uncle@home.example')
  hub.faults.lose('POST /cloud/shares')
  await email.press('Enter')
  await expect(card).toContainText('uncle@home.example • viewer')
  // Fails repeatedly until `clear`, so the reloaded page has no list. It must say so rather than
  // claim that nobody shares the hub.
  hub.faults.fail('GET /cloud/shares', 503, { error: 'The cloud is out of reach' }, 99)
  await page.reload()
  await expect(card).toContainText('The cloud is out of reach')
  await expect(card).not.toContainText('This hub is not shared with anyone else.')
  hub.faults.clear()
  await card.getByRole('button', { name: 'Try again' }).click()
  await expect(card).toContainText('uncle@home.example • viewer')
  // Two people are listed and the newest is last. After this only one Remove button is left, which
  // the second removal relies on by not choosing among several.
  await card.getByRole('button', { name: 'Remove' }).last().click()
  await confirm('Remove')
  // The dot after the address limits the check to the entry in the list.
  await expect(card).not.toContainText('uncle@home.example •')
  await card.getByRole('button', { name: 'Remove' }).click()
  await confirm('Remove')
  await expect(card).toContainText('This hub is not shared with anyone else.')

  await card.getByRole('button', { name: 'Unregister' }).click()
  await confirm('Unregister')
  await expect(card).toContainText('Not Registered')
})
