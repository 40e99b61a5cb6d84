/*
 * Drives the security pages in a browser against a running hub, and compares what the screen shows
 * with what the hub holds and received. `hub.home` is the hub's live state, `hub.faults` prepares
 * delayed, failed or lost responses, and `hub.journal` lists the requests that arrived. A fault
 * has to be set before the action that sends its request. The `house` fixture hands out the live
 * zone, so a test changes the exit delay by plain assignment and reads the alarm flag without
 * going through the page.
 */
import type { Page } from '@playwright/test'
import type { RunningHub } from '../hub/server'
import { expect, signIn, test as base } from './hub'

const PIN = '246810'
/**
 * As long as `PIN`, so the dialog sends it after the sixth digit in the same way, and `disarm`
 * works with either.
 */
const DURESS_PIN = '246811'

/** The security zone of the house, which is reset after each test. */
const test = base.extend<{ house: RunningHub['home']['securityZones'][number] }>({
  house: async ({ hub }, use) => {
    const zone = hub.home.securityZones.find(({ id }) => id === 'house')!
    // `zone` is the live object that the tests change, down to its nested contacts, so only a deep
    // copy still holds the old values afterwards.
    const before = structuredClone(zone)
    await use(zone)
    // Writes the old values into the same object instead of replacing it, so whatever refers to
    // the zone sees them.
    Object.assign(zone, before)
    // The door's state isn't part of the zone, so the copy above doesn't cover it.
    hub.home.setValue('terrace-door', 'state', false)
  },
})

/**
 * The name matches as a substring, regardless of case. The locator is looked up anew at each use,
 * so it also works after a change of page.
 */
const card = (page: Page) => page.getByRole('article', { name: 'House' })

/**
 * Presses no button after the last digit, because the dialog sends the PIN by itself once six
 * digits are in.
 */
async function enter(page: Page, pin: string) {
  const dialog = page.getByRole('dialog')
  // Without `exact`, a digit would also match any button whose name merely contains it, and a
  // click needs a single match.
  for (const digit of pin) await dialog.getByRole('button', { name: digit, exact: true }).click()
}

/**
 * Needs a zone whose card offers Disarm, which is also the case while it is arming or in alarm. It
 * returns only when the card says Disarmed, so the next step starts from a settled state.
 */
async function disarm(page: Page, pin: string) {
  await card(page).getByRole('button', { name: 'Disarm' }).click()
  await enter(page, pin)
  await expect(page.getByRole('dialog')).toBeHidden()
  await expect(card(page).getByRole('status')).toHaveText('Disarmed')
}

test('two screens show arming, alarm and disarming together, and the duress PIN looks like the usual one', async ({
  page,
  hub,
  house,
  browser,
}) => {
  // A context of its own has separate cookies and storage, so `other` acts as a second device and
  // has to sign in itself.
  const other = await (await browser.newContext({ baseURL: hub.url })).newPage()
  await page.setViewportSize({ width: 360, height: 640 })
  for (const screen of [page, other]) {
    await signIn(screen, hub)
    await screen.goto('/security')
    await expect(card(screen)).toBeVisible()
  }

  async function armAndOpenDoor() {
    // A long delay holds the zone in the arming state, so the other screen can be checked before
    // it changes. Setting the delay to 0 below then ends the countdown that is already running.
    house.exitDelaySeconds = 600
    await card(page).getByRole('button', { name: 'Away' }).click()
    await enter(page, PIN)
    // The PIN was entered on `page` only, so `other` can show this only if the hub told it.
    await expect(card(other).locator('[aria-live]')).toContainText('Arming Away…')
    house.exitDelaySeconds = 0
    await expect(card(other).getByRole('status')).toHaveText('Armed Away')
    hub.home.setValue('terrace-door', 'state', true)
    for (const screen of [page, other]) {
      await expect(card(screen).getByRole('status')).toHaveText('ALARM ACTIVE')
      await expect(screen.getByRole('alert')).toHaveText('ALARM ACTIVE — House')
    }
    // The banner leaves room for the button, also on a small phone that shows its address bar.
    for (const height of [560, 640]) {
      await page.setViewportSize({ width: 360, height })
      // A ratio of 1 demands that the whole button is visible. The loop ends with 640, the height
      // set at the start, so both rounds are captured at the same size.
      await expect(card(page).getByRole('button', { name: 'Disarm' })).toBeInViewport({ ratio: 1 })
    }
  }
  /** Returns everything that a person beside the user can see on both screens. */
  const seen = async () => {
    // `innerHTML` is read once and doesn't wait. Without these two checks, it could catch a screen
    // that still shows the alarm.
    await expect(page.getByRole('alert')).toBeHidden()
    await expect(card(other).getByRole('status')).toHaveText('Disarmed')
    return Promise.all([page, other].map((screen) => screen.getByRole('main').innerHTML()))
  }

  await armAndOpenDoor()
  await disarm(page, PIN)
  const usual = await seen()
  await armAndOpenDoor()
  await disarm(page, DURESS_PIN)
  // Both rounds take the same steps except for the PIN, so any difference in the markup, even an
  // attribute, would give the duress PIN away.
  expect(await seen()).toEqual(usual)
  await other.context().close()
})

test('a wrong PIN is reported in the dialog, and each PIN is sent only once', async ({
  page,
  hub,
  house,
}) => {
  await signIn(page, hub)
  await page.goto('/security')
  await card(page).getByRole('button', { name: 'Night' }).click()
  const dialog = page.getByRole('dialog')
  const submit = dialog.getByRole('button', { name: 'Arm Night' })
  // Keys go to the focused element, so digits typed before this moment would be lost.
  await expect(dialog.getByRole('group', { name: 'PIN' })).toBeFocused()
  await page.keyboard.type('12345')
  await expect(submit).toBeDisabled()
  // Keeps the request under way while 7 and 8 are typed. With 12345 already entered, 6 completes
  // the PIN and sends 123456; the two further digits must neither change it nor send another.
  hub.faults.delay('POST /security/zones/house/arm', 300)
  await page.keyboard.type('678')
  await expect(dialog.getByRole('alert')).toHaveText('Wrong PIN')
  const sent = () => hub.journal.of('POST /security/zones/house/arm').map(({ body }) => body)
  expect(sent()).toEqual([{ mode: 'ARMED_NIGHT', pin: '123456' }])

  // Six presses empty the field, however many digits it still holds after the refusal, so the next
  // PIN starts at its first digit.
  for (let digits = 0; digits < 6; digits++) await page.keyboard.press('Backspace')
  // The alert element stays in the page and only its text goes; `toBeEmpty` would fail if the
  // element were gone.
  await expect(dialog.getByRole('alert')).toBeEmpty()
  house.exitDelaySeconds = 0
  await page.keyboard.type(PIN)
  await expect(dialog).toBeHidden()
  await expect(card(page).getByRole('status')).toHaveText('Armed Night')
  await disarm(page, PIN)
})

test('Enter or a press on the button after the PIN doesn’t reach the page behind the dialog', async ({
  page,
  hub,
}) => {
  // Has to come before the page loads, so that the page's timers run on the controlled clock.
  await page.clock.install()
  await signIn(page, hub)
  await page.goto('/security')
  await card(page).getByRole('button', { name: 'Away' }).click()
  const dialog = page.getByRole('dialog')
  await expect(dialog.getByRole('group', { name: 'PIN' })).toBeFocused()
  // The clock can only be paused at a later time, hence one second is added to the page's own
  // time. From here on its timers stand still, which keeps the dialog open after the PIN is
  // accepted.
  await page.clock.pauseAt(await page.evaluate(() => Date.now() + 1000))
  // Waiting starts before typing, since the sixth digit sends the request and a quick response
  // could otherwise be missed.
  const armed = page.waitForResponse('**/security/zones/house/arm')
  await page.keyboard.type(PIN)
  await (await armed).finished()
  await page.keyboard.press('Enter')
  // `force` skips the checks that the button can be clicked, so the press is made even if the
  // dialog has disabled it.
  await dialog.getByRole('button', { name: 'Arm Away' }).click({ force: true })
  await expect(dialog.getByRole('status')).toHaveText('6 of 6 digits entered')

  // Lets the timers of the next second fire, which closes the dialog. The single request in the
  // journal shows that neither Enter nor the click sent another.
  await page.clock.runFor(1000)
  await expect(dialog).toBeHidden()
  expect(hub.journal.of('POST /security/zones/house/arm')).toHaveLength(1)
})

test('if a panic alarm fails, any open page says so and offers to send it again', async ({
  page,
  hub,
  house,
}) => {
  await signIn(page, hub)
  await page.goto('/security')
  hub.faults.fail('POST /security/zones/house/panic', 503, { error: 'The hub is starting' })
  // The delay leaves time to open Timers first, so the failure arrives when the page with the
  // panic button is gone.
  hub.faults.delay('POST /security/zones/house/panic', 1000)
  await card(page).getByRole('button', { name: 'Panic Alarm' }).click()
  // Without `exact`, this would also match Panic Alarm, because names are compared as substrings
  // regardless of case.
  await page.getByRole('button', { name: 'PANIC', exact: true }).click()
  await page.getByRole('link', { name: 'Timers' }).click()
  const question = page.getByRole('alertdialog')
  await expect(question).toContainText('The hub is starting')
  expect(house.alarmActive).toBe(false)
  // A failure set without a count applies to one request, so this second attempt gets through.
  await question.getByRole('button', { name: 'Try again' }).click()
  // The alarm flag is read from the hub, not from the page, so it has to be polled until the
  // request has arrived.
  await expect.poll(() => house.alarmActive).toBe(true)
  await page.getByRole('link', { name: 'Security', exact: true }).click()
  await disarm(page, PIN)
})

test('a zone is edited, and an error keeps what was typed', async ({ page, hub, house }) => {
  await signIn(page, hub)
  await page.goto('/settings/security')
  await page.getByRole('button', { name: 'Edit House' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('Zone Name').fill('Our house')
  await dialog.getByRole('button', { name: '+ Add' }).click()
  const save = dialog.getByRole('button', { name: 'Save' })
  // The new entry is the last one. 23:00 is a time but not a cron expression; 0 23 * * * means
  // minute 0 of hour 23 on each day.
  await dialog.getByLabel('When').last().fill('23:00')
  await expect(dialog.getByRole('alert')).toContainText('such as 0 23 * * *')
  await expect(save).toBeDisabled()
  await dialog.getByLabel('When').last().fill('0 23 * * *')
  hub.faults.fail('PUT /security/zones/house', 500, { error: 'The disk is full' })
  await save.click()
  await expect(dialog).toContainText('The disk is full')
  await expect(dialog.getByLabel('Zone Name')).toHaveValue('Our house')
  // The failure was used up by the first click, so the same form is now saved without typing
  // anything again.
  await save.click()
  await expect(dialog).toBeHidden()
  expect(house.autoArmSchedule).toHaveLength(2)

  // Disabling a contact must keep the phone number that another user has corrected meanwhile.
  await page.getByRole('tab', { name: 'Contacts' }).click()
  const [contact] = house.emergencyContacts
  // This is the hub's own object, so the page still knows the old number, and the check below
  // reads what the hub holds after the request.
  contact!.phoneNumber = '+386 1 555'
  await page.getByRole('button', { name: 'Disable', exact: true }).first().click()
  await expect(page.getByText('Disabled')).toBeVisible()
  expect(contact).toMatchObject({ enabled: false, phoneNumber: '+386 1 555' })
  await page.getByRole('tab', { name: 'Zones' }).click()

  await page.getByRole('button', { name: 'Show details of Our house' }).click()
  await page.getByRole('button', { name: 'Add Sensors' }).click()
  await dialog.getByRole('searchbox').fill('kitchen')
  await dialog.getByRole('button', { name: 'Select All' }).click()
  // A new search must not drop what was selected under the previous one: the button counts 3, two
  // from the kitchen and the detector on the landing.
  await dialog.getByRole('searchbox').fill('landing')
  await dialog.getByLabel('Landing Smoke Detector').check()
  await dialog.getByRole('button', { name: 'Add (3)' }).click()
  await expect(page.getByText('7 sensors · 2 outputs · 1 panels')).toBeVisible()

  await page.getByRole('tab', { name: 'Log' }).click()
  await expect(page.getByText('SENSOR_BYPASS').first()).toBeVisible()
})

test('the television shows that the zone is arming, and after disarming the focus stays on the zone', async ({
  page,
  hub,
  house,
}) => {
  await signIn(page, hub)
  await page.goto('/play/security')
  // Long enough for the zone to be still arming when the test moves on to the other page and
  // disarms it.
  house.exitDelaySeconds = 600
  const status = card(page).getByRole('status')
  await expect(status).toHaveText('Disarmed')
  await card(page).getByRole('button', { name: 'Stay' }).click()
  await enter(page, PIN)
  await expect(status).toHaveText('Arming...')

  await page.goto('/security')
  // `press` puts the focus on the button first. Disarming removes that button, and the focus would
  // be lost with it if the card didn't take it over.
  await card(page).getByRole('button', { name: 'Disarm' }).press('Enter')
  await expect(page.getByRole('dialog').getByRole('group', { name: 'PIN' })).toBeFocused()
  await page.keyboard.type(PIN)
  await expect(card(page).getByRole('button', { name: 'Disarm' })).toBeHidden()
  await expect(card(page)).toBeFocused()
})

test('a log that failed to load isn’t shown as empty, and that of a deleted zone gives way to all logs', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  for (const service of ['security', 'irrigation']) {
    // The zones fail to load, not the log itself, and yet the log tab has to show the error. The
    // count of 99 also covers repeated requests until `clear` is called.
    hub.faults.fail(`GET /${service}/zones`, 500, { error: 'The disk is full' }, 99)
    await page.goto(`/settings/${service}`)
    await page.getByRole('tab', { name: 'Log' }).click()
    await expect(page.getByRole('tabpanel')).toContainText('The disk is full')
    hub.faults.clear()
    await page.getByRole('button', { name: 'Try again' }).click()
    await expect(page.getByRole('tabpanel').getByRole('listitem').first()).toBeVisible()
  }

  await page.goto('/settings/security')
  await page.getByRole('tab', { name: 'Log' }).click()
  const zone = page.getByRole('combobox', { name: 'Zone' })
  await zone.click()
  // The log is now filtered by a zone that is deleted next, while another tab is open. On return,
  // the filter must not keep pointing to it.
  await page.getByRole('option', { name: 'Garden' }).click()
  await page.getByRole('tab', { name: 'Zones' }).click()
  await page.getByRole('button', { name: 'Delete Garden' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await expect(page.getByText('Garden')).toBeHidden()
  await page.getByRole('tab', { name: 'Log' }).click()
  await expect(zone).toHaveText('All zones')
  await expect(page.getByRole('tabpanel').getByRole('listitem').first()).toBeVisible()
})

test('Back closes a half-written contact without a question, and what was typed is kept', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/settings/security')
  await page.getByRole('tab', { name: 'Contacts' }).click()
  const add = page.getByRole('button', { name: 'Add Contact' }).first()
  const dialog = page.getByRole('dialog')
  await add.click()
  await dialog.getByLabel('Name').fill('Grandma')
  // The open dialog takes up a step in the browser's history, so Back closes it and leaves the
  // contacts page in place.
  await page.goBack()
  await expect(dialog).toBeHidden()
  await add.click()
  await expect(dialog.getByLabel('Name')).toHaveValue('Grandma')
})

test('after lost responses an emergency contact and a zone exist only once', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/settings/security')
  await page.getByRole('tab', { name: 'Contacts' }).click()
  const dialog = page.getByRole('dialog')
  // Gives the name and number of the last `count` contacts, in the order in which the hub holds
  // them.
  const added = (count: number) =>
    hub.home.securityZones[0]!.emergencyContacts.slice(-count).map(
      ({ contactName, phoneNumber }) => [contactName, phoneNumber],
    )
  const others = hub.home.securityZones[0]!.emergencyContacts.length
  await page.getByRole('button', { name: 'Add Contact' }).first().click()
  await dialog.getByLabel('Name').fill('Grandma')
  await dialog.getByLabel('Phone Number').fill('+49 30 1')
  // One loss is for Grandma and the other is still left for Grandpa below. The hub carries out a
  // lost request, but the page sees a 504.
  hub.faults.lose('POST /security/contacts', 2)
  const save = dialog.getByRole('button', { name: 'Add Contact' })
  await save.click()
  await expect(dialog).toContainText('504')
  await dialog.getByLabel('Phone Number').fill('+49 30 12')
  // The hub already has Grandma with the first number, so saving again has to correct that contact
  // instead of adding a second one.
  await save.click()
  await expect(dialog).toBeHidden()
  expect(added(1)).toEqual([['Grandma', '+49 30 12']])

  // The hub adds Grandpa, but the response is lost. After Cancel he is in the list, while the form
  // still holds his name. Typing another name over it must add a new contact.
  await page.getByRole('button', { name: 'Add Contact' }).first().click()
  await dialog.getByLabel('Name').fill('Grandpa')
  await dialog.getByLabel('Phone Number').fill('+49 30 3')
  await save.click()
  await expect(dialog).toContainText('504')
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  await expect(page.getByText('Grandpa')).toBeVisible()
  await page.getByRole('button', { name: 'Add Contact' }).first().click()
  await dialog.getByLabel('Name').fill('Aunt')
  await save.click()
  await expect(dialog).toBeHidden()
  expect(added(3).map(([name]) => name)).toEqual(['Grandma', 'Grandpa', 'Aunt'])
  // Counts the whole list, so a duplicate further up, which `added` doesn't look at, would be
  // noticed too.
  expect(hub.home.securityZones[0]!.emergencyContacts).toHaveLength(others + 3)

  await page.getByRole('tab', { name: 'Zones' }).click()
  await page.getByRole('button', { name: 'Add Zone' }).click()
  await dialog.getByLabel('Zone Name').fill('Shed')
  hub.faults.lose('POST /security/zones')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog).toContainText('504')
  // The zone was already created by the first request, so the repeated one must not add a second
  // Shed.
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog).toBeHidden()
  expect(hub.home.securityZones.map(({ zoneName }) => zoneName)).toEqual([
    'House',
    'Garden',
    'Shed',
  ])
})
