/*
 * Runs forms against a hub whose responses go missing, and compares the page with the hub's state
 * afterwards. Two tables supply most of the tests: one for editing existing records, where
 * responses are dropped in the browser, and one for creating records, where the hub is told to
 * lose a call. The last two tests follow the same pattern by hand, because they also check the hub
 * between the steps.
 */
import type { Page } from '@playwright/test'
import { configureWidget } from './configureWidget'
import { expect, signIn, test } from './hub'

/**
 * The hub stores a change, but its response is lost. If the user then restores the old value, the
 * hub has to store that as well.
 */
interface Case {
  /**
   * Becomes the beginning of the test's title.
   */
  what: string
  page: string
  /**
   * Called twice per test, the second time after the page was loaded anew, so it must not depend
   * on anything left open.
   */
  open: (page: Page) => Promise<void>
  /**
   * The field that is changed. Its old content is read from the form, so it has to differ from
   * `text` in the hub's data.
   */
  label: string
  text: string
  save: string
}

/**
 * Returns the step instead of doing it, so that a table can hold it. The first match is taken
 * because a page can have several buttons of that name.
 */
const press = (name: string) => (page: Page) =>
  page.getByRole('button', { name, exact: true }).first().click()
const choose = (menu: string, item: string) => async (page: Page) => {
  await page.getByRole('button', { name: menu }).click()
  await page.getByRole('menuitem', { name: item }).click()
}

const cases: Case[] = [
  {
    what: 'a room',
    page: '/rooms/studio',
    open: press('Edit Room'),
    label: 'Room Name',
    text: 'Atelier',
    save: 'Update',
  },
  {
    what: 'a device',
    page: '/devices?deviceId=worktop',
    // Waits for the values as well, so that the form is complete before the test reads and changes
    // the name.
    async open(page) {
      await press('Device Settings')(page)
      await expect(page.getByRole('heading', { name: 'Device Values' })).toBeVisible()
    },
    label: 'Device Name',
    text: 'Counter',
    save: 'Save Changes',
  },
  {
    what: 'a dashboard',
    page: '/dashboards/home',
    open: choose('Dashboard actions', 'Edit dashboard'),
    label: 'Columns',
    text: '8',
    save: 'Save',
  },
  {
    what: 'a card of a dashboard',
    page: '/dashboards/garden',
    open: configureWidget('garden-1'),
    label: 'Column',
    text: '3',
    save: 'Save',
  },
  {
    what: 'an alarm',
    page: '/alarms',
    open: press('Edit'),
    label: 'Label',
    text: 'Up!',
    save: 'Save Alarm',
  },
  {
    what: 'a calendar event',
    page: '/calendar',
    // An event may be shown more than once in the calendar, and any one of them opens the form.
    open: (page) => page.getByRole('button').filter({ hasText: 'Dentist, Jonas' }).first().click(),
    label: 'Start time',
    text: '04:05',
    save: 'Save Changes',
  },
]

/**
 * Until the returned function is called, the hub carries out all changes, but the page receives no
 * responses to them.
 */
async function loseAnswers(page: Page) {
  // The same function has to be given to `unroute` later, as Playwright finds a function matcher
  // by identity.
  const changes = (url: URL) => url.pathname.startsWith('/api/')
  await page.route(changes, async (route) => {
    // Reading still works, so the page can load data while its changes go unanswered.
    if (route.request().method() === 'GET') return route.fallback()
    // Waits for the hub's response before dropping the request. When the page reports the failure,
    // the change is therefore already stored.
    await route.fetch()
    return route.abort()
  })
  return () => page.unroute(changes)
}

for (const { what, page: path, open, label, text, save } of cases) {
  test(`${what} is saved as the form shows it, even if an earlier response was lost`, async ({
    page,
    hub,
  }) => {
    await signIn(page, hub)
    await page.goto(path)
    await open(page)
    // The last dialog is the one opened most recently. Locators are evaluated at each use, so
    // `input` also works after the page is loaded again.
    const dialog = page.getByRole('dialog').last()
    const input = dialog.getByLabel(label).first()
    const before = await input.inputValue()
    const submit = dialog.getByRole('button', { name: save, exact: true })

    const answersAgain = await loseAnswers(page)
    await input.fill(text)
    await submit.click()
    // Shows that the response really was lost before responses are let through again.
    await expect(page.getByText("The home can't be reached").first()).toBeVisible()
    await answersAgain()
    const notice = page.getByRole('alertdialog').getByRole('button', { name: 'OK' })
    // Some forms report the failure in a notice on top, which has to be closed before the form can
    // be used. `isVisible` doesn't wait, so the text above must have appeared first.
    if (await notice.isVisible()) await notice.click()

    // Now the form shows what it was opened with, but the hub has the new text. With the
    // dashboard, the hub has 8 columns: a form that compared only with the number it first loaded
    // would see no change and send nothing, and 8 would remain.
    await input.fill(before)
    await submit.click()
    await expect(input).toBeHidden()
    // Loads the page again, so the value checked below comes from the hub and not from the form.
    await page.goto(path)
    await open(page)
    await expect(input).toHaveValue(before)
  })
}

/** The hub creates a record, but its response is lost, so the user submits the form again. */
interface NewCase extends Pick<Case, 'what' | 'page' | 'label' | 'save'> {
  /**
   * Redeclared with a wider result than in `Case`, as the steps here may end with anything.
   */
  open: (page: Page) => Promise<unknown>
  /**
   * Method and path of the creating request, in the form the hub's faults expect.
   */
  call: string
}

const newCases: NewCase[] = [
  {
    what: 'an integration',
    page: '/integrations',
    // The form is the second step of a wizard, so the kind has to be chosen first.
    async open(page) {
      await press('Add Integration')(page)
      await page.getByRole('radio', { name: 'KNX' }).click()
      await press('Next')(page)
    },
    label: 'Integration Name',
    save: 'Finish',
    call: 'POST /integrations',
  },
  {
    what: 'an audio zone',
    page: '/media',
    async open(page) {
      await page.getByRole('tab', { name: 'Zones' }).click()
      await press('New Zone')(page)
    },
    label: 'Name',
    save: 'Create',
    call: 'POST /audio-zones',
  },
  {
    what: 'a photo album',
    page: '/gallery',
    async open(page) {
      await page.getByRole('tab', { name: 'Albums' }).click()
      await press('New Album')(page)
    },
    label: 'Name',
    save: 'Create',
    call: 'POST /gallery/albums',
  },
  {
    what: 'a shopping list',
    page: '/shopping',
    open: press('New List'),
    label: 'List Name',
    save: 'Create',
    call: 'POST /shopping',
  },
  {
    what: 'a calendar',
    page: '/calendar',
    open: press('Add calendar'),
    label: 'Calendar name',
    save: 'Create',
    call: 'POST /calendars',
  },
  {
    what: 'a wall panel',
    page: '/settings/touch',
    open: press('Add Device'),
    label: 'Panel name',
    save: 'Generate PIN',
    call: 'POST /auth/panel/generate-pin',
  },
]

for (const { what, page: path, open, label, save, call } of newCases) {
  test(`${what} is created only once, even if the first response was lost`, async ({
    page,
    hub,
  }) => {
    // Matches the whole text, so each record made by the test counts once in the list.
    const made = page.getByText('Lindenhof', { exact: true })
    await signIn(page, hub)
    await page.goto(path)
    await open(page)
    const input = page.getByRole('textbox', { name: label, exact: true })
    const submit = page.getByRole('button', { name: save, exact: true })
    await input.fill('Lindenhof')
    // Has to be set before the form is submitted. Unlike `loseAnswers`, this happens at the hub
    // and affects the given call alone.
    hub.faults.lose(call)
    await submit.click()
    // Most forms show the status of the failed response; the integration wizard has its own
    // message.
    await expect(page.getByText(/504|Failed to create integration/).first()).toBeVisible()
    const notice = page.getByRole('alertdialog').getByRole('button', { name: 'OK' })
    if (await notice.isVisible()) await notice.click()
    // Submits the same, unchanged form. The hub already has the record, so this must not add a
    // second one.
    await submit.click()
    await expect(submit).toBeHidden()
    await page.goto(path)
    await open(page)
    // Waits for the list to show the record before the next line counts: two records would give
    // two matches.
    await expect(made.first()).toBeVisible()
    await expect(made).toHaveCount(1)
  })
}

test('after a lost response a security zone is loaded again, and the dialog shows if that fails', async ({
  page,
  hub,
}) => {
  // Looks the zone up on every call, by id, since its name changes during the test.
  const zone = () => hub.home.securityZones.find(({ id }) => id === 'house')!
  await signIn(page, hub)
  await page.goto('/settings/security')
  await press('Edit House')(page)
  const dialog = page.getByRole('dialog')
  const delay = dialog.getByLabel('Exit Delay (s)')
  const disarms = dialog.getByRole('switch', { name: 'Auto-disarm when someone arrives' })
  const save = dialog.getByRole('button', { name: 'Save' })
  // Both are read from the form before any change. The seconds are text here and are converted for
  // the comparison with the hub.
  const [seconds, isDisarmed] = [await delay.inputValue(), await disarms.isChecked()]

  let answersAgain = await loseAnswers(page)
  await delay.fill('75')
  await disarms.click()
  await save.click()
  await expect(dialog.getByText("The home can't be reached")).toBeVisible()
  // Checked at once, without waiting, because the hub had finished before the page could report
  // the failure.
  expect(zone()).toMatchObject({ exitDelaySeconds: 75, autoDisarmOnArrive: !isDisarmed })
  await answersAgain()
  // Meanwhile another user renames the zone.
  zone().zoneName = 'Villa'

  await delay.fill(seconds)
  await disarms.click()
  await save.click()
  await expect(dialog).toBeHidden()
  // The other user's name has to survive: saving the old delay must not bring back the name this
  // page loaded earlier.
  expect(zone()).toMatchObject({
    zoneName: 'Villa',
    exitDelaySeconds: Number(seconds),
    autoDisarmOnArrive: isDisarmed,
  })

  // The new name on the button shows that the page has taken over the zone as it is now.
  await press('Edit Villa')(page)
  answersAgain = await loseAnswers(page)
  await delay.fill('80')
  await save.click()
  await expect(dialog.getByText("The home can't be reached")).toBeVisible()
  await answersAgain()
  // Cancelling leaves open whether 80 was stored, so the next opening has to ask the hub.
  await dialog.getByRole('button', { name: 'Cancel' }).click()

  hub.faults.fail('GET /security/zones', 503, { error: 'Not now' })
  await press('Edit Villa')(page)
  await expect(dialog.getByRole('alert')).toContainText('Not now')
  // Without the loaded zone there is nothing that could be saved, only the offer to try again.
  await expect(save).toBeHidden()
  await dialog.getByRole('button', { name: 'Try again' }).click()
  // The hub had stored 80 although the page was never told.
  await expect(delay).toHaveValue('80')
})

test('a settings form can restore the old value after a lost response', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/settings/system')
  // Limits the search to one section, as others on the page may have a Save button too.
  const card = page.locator('section').filter({
    has: page.getByRole('heading', { name: 'System Settings', exact: true }),
  })
  const name = card.getByLabel('System Name')
  // Waits until the form is filled; text typed earlier could be overwritten by the loaded name.
  await expect(name).toHaveValue(hub.home.name)
  const before = hub.home.name
  const answersAgain = await loseAnswers(page)
  await name.fill('Lime House')
  await card.getByRole('button', { name: 'Save' }).click()
  await expect(card.getByText("The home can't be reached")).toBeVisible()
  expect(hub.home.name).toBe('Lime House')
  await answersAgain()
  // The same trap as in the table above: the old name equals what the form loaded, yet the hub has
  // "Lime House" and needs the request.
  await name.fill(before)
  await card.getByRole('button', { name: 'Save' }).click()
  await expect(card.getByRole('status')).toContainText('Settings saved successfully')
  expect(hub.home.name).toBe(before)
})
