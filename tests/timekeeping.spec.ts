/*
 * Drives the pages for timers, alarms and reminders in a real browser and compares what they show
 * with the requests recorded in `hub.journal`. Tests about several screens open a second page, act
 * on one and expect the result on the other. Errors are prepared through `hub.faults` just before
 * the click that has to meet them, so their place in the order of steps matters. Events such as a
 * ringing alarm are emitted by the test itself, which saves waiting for real time to pass. Reloads
 * check that a state comes from the hub and not from the page's memory.
 */
import type { Page } from '@playwright/test'
import { expect, signIn, test } from './hub'

/**
 * The locator is evaluated anew at each use, so it follows a card that is rendered again. The text
 * may stand anywhere in the list item, so it has to be one that no other card contains.
 */
const card = (page: Page, text: string) => page.getByRole('listitem').filter({ hasText: text })

test('a timer is the same on two screens, and can be paused on either', async ({
  page,
  hub,
  browser,
}) => {
  // A new context shares no cookies with `page`, so this screen has to sign in for itself. It
  // needs `baseURL` for the relative paths below, and the test closes it at the end.
  const other = await (await browser.newContext({ baseURL: hub.url })).newPage()
  for (const screen of [page, other]) {
    await signIn(screen, hub)
    await screen.goto('/timers')
  }
  await page.getByRole('button', { name: 'New Timer' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('Label').fill('Eggs')
  await dialog.getByLabel('Minutes').fill('')
  await expect(dialog.getByRole('button', { name: 'Create Timer' })).toBeDisabled()
  await dialog.getByLabel('Minutes').fill('6')
  // The fault hits one request: the first click gets the 503 and the second one, without any
  // reset, creates the timer. In between, the dialog has to keep what was typed.
  hub.faults.fail('POST /timers', 503, { error: 'The hub is starting' })
  await dialog.getByRole('button', { name: 'Create Timer' }).click()
  await expect(dialog.getByRole('status')).toContainText('The hub is starting')
  await expect(dialog.getByLabel('Label')).toHaveValue('Eggs')
  await dialog.getByRole('button', { name: 'Create Timer' }).click()
  await expect(dialog).toBeHidden()

  await other.reload()
  const play = card(other, 'Eggs').getByRole('button', { name: 'Play' })
  // Measure before the click, because "Play" gives way to "Pause" once the timer runs.
  const place = await play.boundingBox()
  await play.click()
  await expect(card(page, 'Eggs')).toContainText('running')
  // Another press in the same place pauses the timer.
  const pause = card(other, 'Eggs').getByRole('button', { name: 'Pause' })
  expect(await pause.boundingBox()).toEqual(place)
  await card(page, 'Eggs').getByRole('button', { name: 'Pause' }).click()
  await expect(card(other, 'Eggs')).toContainText('paused')
  await expect(card(page, 'Eggs')).toContainText('paused')
  // Read the remaining time only after both screens show "paused". While the timer runs, the text
  // could change between the two reads.
  const left = await card(page, 'Eggs').locator('svg + span').textContent()
  await expect(card(other, 'Eggs').locator('svg + span')).toHaveText(left!)

  // When the time is over, "Reset" doesn't move to the place of "Pause".
  const reset = card(other, 'Eggs').getByRole('button', { name: 'Reset' })
  const resetPlace = await reset.boundingBox()
  // The timer's id is the part of the path before the last one: a path that ends in
  // `/timers/abc/start` gives `abc`.
  const start = hub.journal.entries.find(({ path }) => path.endsWith('/start'))!
  hub.hub.emit('timer:complete', { timerId: start.path.split('/').at(-2), sound: 'bell' })
  await expect(card(other, 'Eggs')).toContainText('completed')
  expect(await reset.boundingBox()).toEqual(resetPlace)
  await other.context().close()
})

test('an alarm is created, switched off and deleted', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/alarms')
  await page.getByRole('button', { name: 'New Alarm' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('Label').fill('Swimming')
  // The order and the repetition are deliberate. "Fr" before "Mo" shows that the days get sorted,
  // and the second "Sa" takes back the first, so `[1, 5]` is left. `exact` keeps "Mo" from
  // matching a longer name that contains it.
  for (const day of ['Fr', 'Mo', 'Sa', 'Sa'])
    await dialog.getByRole('button', { name: day, exact: true }).click()
  await dialog.getByRole('button', { name: 'Save Alarm' }).click()
  const alarm = card(page, 'Swimming')
  await expect(alarm).toContainText(/Mo\s*Fr/)
  expect(hub.journal.of('POST /alarms')[0]!.body).toMatchObject({ daysOfWeek: [1, 5] })

  const power = alarm.getByRole('switch')
  await power.click()
  await expect(power).toHaveAttribute('aria-checked', 'false')
  // The first PATCH is the one that switched the alarm off, and its path contains the alarm's id.
  // Faults are registered without the `/api` prefix, so it is cut off.
  const { path } = hub.journal.entries.find(({ method }) => method === 'PATCH')!
  hub.faults.fail(`PATCH ${path.replace('/api', '')}`, 500, { error: 'Not now' })
  // This click tries to switch the alarm on again. After the refusal the switch must show the
  // state that the hub still has, which is off.
  await power.click()
  await expect(page.getByText('Not now')).toBeVisible()
  await expect(power).toHaveAttribute('aria-checked', 'false')
  await alarm.getByRole('button', { name: 'Delete' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await expect(alarm).toBeHidden()
})

test('an alarm that two users switch off stays off', async ({ page, hub, browser }) => {
  const other = await (await browser.newContext({ baseURL: hub.url })).newPage()
  // Without a socket the second page doesn't learn that the alarm was switched off on the first
  // one.
  await other.routeWebSocket(/socket\.io/, (line) => line.close())
  const power = (screen: Page) => card(screen, '08:15').getByRole('switch')
  for (const screen of [page, other]) {
    await signIn(screen, hub)
    await screen.goto('/alarms')
    await expect(power(screen)).toHaveAttribute('aria-checked', 'true')
  }
  for (const screen of [page, other]) {
    // In the second round the page still shows the alarm as on, although it is off already. Its
    // click must therefore ask for "off". A request that merely inverted the state would switch
    // the alarm on, and the reload below would show it.
    await power(screen).click()
    await expect(power(screen)).toHaveAttribute('aria-checked', 'false')
  }
  await other.reload()
  await expect(power(other)).toHaveAttribute('aria-checked', 'false')
  await other.context().close()
})

test('an alarm keeps ringing after a reload, until it is dismissed in any tab', async ({
  page,
  context,
  hub,
}) => {
  await signIn(page, hub)
  const hidden = await context.newPage()
  for (const tab of [page, hidden]) {
    await tab.goto('/alarms')
    await expect(card(tab, '06:45')).toBeVisible()
  }
  // An event reaches only sockets that are connected when it is emitted, so wait for one socket
  // for each of the two tabs.
  await expect.poll(() => hub.hub.io.sockets.sockets.size).toBe(2)
  const ring = { alarmId: 'school-days', label: 'Get up', sound: 'bell', snoozeDuration: 5 }
  hub.hub.emit('alarm:ring', ring)
  const alarm = (tab: Page) => tab.getByRole('alertdialog', { name: 'Get up' })
  await expect(alarm(hidden)).toBeVisible()
  await expect(alarm(page)).toBeVisible()
  await expect(page.locator('html')).toHaveCSS('overscroll-behavior-y', 'none')
  // The event isn't emitted a second time, so after the reload the page has to learn from
  // elsewhere that the alarm still rings.
  await page.reload()
  await alarm(page).getByRole('button', { name: 'Dismiss' }).click()
  await expect(alarm(page)).toBeHidden()
  await expect(alarm(hidden)).toBeHidden()
})

test('an overdue reminder stays in the list until it is completed', async ({ page, hub }) => {
  // Block the socket, because connecting would load the list a second time.
  await page.routeWebSocket(/socket\.io/, (line) => line.close())
  await signIn(page, hub)
  await page.goto('/reminders')
  await page.getByRole('button', { name: 'New Reminder' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('Title').fill('Pay the chimney sweep')
  const date = dialog.getByRole('textbox', { name: 'Date' })
  await date.fill('2020-01-31')
  // Move to the year and correct it. The digits must not add up to the year 192020.
  for (const key of ['Tab', 'Tab', ...'192020']) await page.keyboard.press(key)
  // Of the six digits the last four remain: 1, 9, 2, 0, 2, 0 ends as the year 2020. Day and month
  // must be untouched.
  await expect(date).toHaveValue('2020-01-31')
  await dialog.getByRole('button', { name: 'Create Reminder' }).click()
  await expect(card(page, 'Pay the chimney sweep')).toBeVisible()
  await page.reload()
  await expect(card(page, 'Dentist, Jonas')).toBeVisible()
  await expect(card(page, 'Pay the chimney sweep')).toBeVisible()
})

test('a completed reminder moves to the other tab', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/reminders')
  const reminder = card(page, 'Dentist, Jonas')
  await reminder.getByRole('button', { name: 'Edit' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('Notes').fill('Bring the card')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(reminder).toContainText('Bring the card')
  await reminder.getByRole('button', { name: 'Mark as Complete' }).click()
  // The locator doesn't depend on the tab, so the same one serves to check that the reminder
  // leaves this list and appears under "Completed".
  await expect(reminder).toBeHidden()
  await page.reload()
  await page.getByRole('tab', { name: 'Completed' }).click()
  await expect(reminder).toBeVisible()
})

for (const { kind, field, early, late, save } of [
  { kind: 'Alarm', field: 'Time', early: '05:10', late: '05:50', save: 'Save Alarm' },
  { kind: 'Reminder', field: 'Title', early: 'Bins', late: 'Bottles', save: 'Create Reminder' },
]) {
  test(`a new ${kind} that is saved again after a lost response exists once, as it was saved last`, async ({
    page,
    hub,
  }) => {
    // "Alarm" becomes `/alarms`, which serves both as the address of the page and as the route of
    // the request.
    const path = `/${kind.toLowerCase()}s`
    await signIn(page, hub)
    await page.goto(path)
    await page.getByRole('button', { name: `New ${kind}` }).click()
    const dialog = page.getByRole('dialog')
    if (kind === 'Alarm') await dialog.getByLabel('Label').fill('Ferry')
    else await dialog.getByRole('textbox', { name: 'Date' }).fill('2040-01-31')
    const submit = dialog.getByRole('button', { name: save })
    await dialog.getByLabel(field).fill(early)
    hub.faults.lose(`POST ${path}`)
    await submit.click()
    await expect(dialog.getByRole('status')).toContainText('504')
    // The value changes between the two attempts, so the checks after the reload can tell the
    // outcomes apart. A second creation would leave the early card beside the late one, and a
    // retry that is ignored as a duplicate would leave only the early one.
    await dialog.getByLabel(field).fill(late)
    await submit.click()
    await expect(dialog).toBeHidden()
    await page.reload()
    await expect(card(page, late)).toBeVisible()
    await expect(card(page, early)).toBeHidden()
  })
}
