/*
 * Plays a user who creates, edits, switches, runs and deletes routines in the browser, and checks
 * that page and hub agree afterwards. Through `hub.faults` a test refuses a request or lets its
 * response get lost, then repeats the click or leaves the dialog. The page's state is read from
 * cards and dialogs, the hub's side from the requests in `hub.journal`. A fault has to be set
 * before the click that sends the request. Journal entries are in the order of sending, so their
 * indexes depend on how many attempts a test has made before.
 */
import type { Locator, Page } from '@playwright/test'
import type { Routine } from '@/automation/routines/types'
import { expect, signIn, test } from './hub'

/**
 * The heading has to match exactly, so a card is no longer found by its old name once the routine
 * is renamed, and a longer name that contains this one isn't matched either.
 */
const card = (page: Page, name: string) =>
  page.locator('section').filter({ has: page.getByRole('heading', { name, exact: true }) })

/**
 * The option is looked up in the whole page rather than in the dialog, so it doesn't matter where
 * the open list is attached. The exact match keeps "Equals" from also finding a longer option with
 * that word in it.
 */
async function choose(dialog: Locator, label: string, option: string) {
  await dialog.getByRole('combobox', { name: label }).click()
  await dialog.page().getByRole('option', { name: option, exact: true }).click()
}

/**
 * Serves the trigger and the action dialog alike. The button is matched by the start of its name,
 * which still works when a value was picked before. Waiting for the picker to disappear ensures
 * that the caller's next step meets the dialog beneath it.
 */
async function pickValue(page: Page, device: string, value: string) {
  await page.getByRole('button', { name: /^Device & Property/ }).click()
  const picker = page.getByRole('dialog', { name: 'Select Device Property' })
  await picker.getByPlaceholder('Search devices...').fill(device)
  await picker.getByRole('button', { name: device }).click()
  await picker.getByRole('button', { name: value }).click()
  await expect(picker).toBeHidden()
}

test('a routine is created with a trigger and an action, and errors keep what was entered', async ({
  page,
  hub,
}) => {
  // Triples the time limit, because this test goes through two nested dialogs and three attempts
  // to save.
  test.slow()
  await signIn(page, hub)
  await page.goto('/settings/routines')
  await page.getByRole('button', { name: 'Create Routine' }).click()
  const dialog = page.getByRole('dialog', { name: 'Create Routine' })
  const create = dialog.getByRole('button', { name: 'Create Routine' })
  await dialog.getByLabel('Routine Name').fill('Quiet hall')
  // A name alone doesn't make a routine, so the button has to stay disabled until there is more.
  await expect(create).toBeDisabled()

  await dialog.getByRole('tab', { name: 'Triggers' }).click()
  await dialog.getByRole('button', { name: 'Add Trigger' }).click()
  const trigger = page.getByRole('dialog', { name: 'Add Trigger' })
  const add = trigger.getByRole('button', { name: 'Add Trigger' })
  await choose(trigger, 'Trigger Type', 'Device State')
  await pickValue(page, 'Hall Motion', 'Occupancy')
  await choose(trigger, 'Condition', 'Equals')
  // The comparison has no value yet. Although the checkbox already reads "Off", that must not
  // count as a choice.
  await expect(add).toBeDisabled()
  // The checkbox is named after its present state. The first click turns "Off" into "On" and the
  // second one turns it back, which leaves an explicit `false` instead of no value.
  await trigger.getByRole('checkbox', { name: 'Off' }).click()
  await trigger.getByRole('checkbox', { name: 'On' }).click()
  await add.click()
  await expect(dialog.getByRole('listitem')).toContainText('Hall Motion - Occupancy')
  await expect(dialog.getByRole('listitem')).toContainText('When == false')

  await dialog.getByRole('tab', { name: 'Actions' }).click()
  await dialog.getByRole('button', { name: 'Add Action' }).click()
  const action = page.getByRole('dialog', { name: 'Add Action' })
  await choose(action, 'Action Type', 'Set Device Value')
  await pickValue(page, 'Hall Light', 'On/Off')
  // "Off" is preselected, so the action can be added without another click.
  await expect(action.getByRole('checkbox', { name: 'Off' })).toBeVisible()
  await expect(action.getByRole('button', { name: 'Add Action' })).toBeEnabled()
  // Picking another property has to drop the value of the first one. Brightness has no preselected
  // value, so the button is disabled again until a number is entered.
  await pickValue(page, 'Kitchen Ceiling Light', 'Brightness')
  await expect(action.getByRole('button', { name: 'Add Action' })).toBeDisabled()
  await action.getByRole('textbox', { name: 'Value' }).fill('20')
  await action.getByLabel('Delay').fill('1500')
  // The second Enter arrives while the dialog closes. It must not add the action again.
  await Promise.all([page.keyboard.press('Enter'), page.keyboard.press('Enter')])
  // This check accepts a single list item, so it would also fail if the second Enter had added the
  // action twice.
  await expect(dialog.getByRole('listitem')).toContainText('Delay: 1500ms')

  // The first attempt is refused. The dialog must stay open with its entries, because the next
  // click sends them without filling in anything again.
  hub.faults.fail('POST /routines', 503, { error: 'The hub is starting' })
  await create.click()
  await expect(page.getByText('The hub is starting')).toBeVisible()
  // The hub creates the routine, but its response is lost. The next click must not create another
  // one, even if the user has changed something.
  hub.faults.lose('POST /routines')
  await create.click()
  await expect(page.getByText('API error: 504')).toBeVisible()
  // Changes the form between the lost response and the next attempt, so the page can't simply
  // repeat the same request. The new description has to reach the routine that already exists.
  await dialog.getByRole('tab', { name: 'Basic Info' }).click()
  await dialog.getByLabel('Description').fill('By night')
  await create.click()
  await expect(dialog).toBeHidden()
  // A count of one shows that the third click led to no second routine with this name.
  await expect(card(page, 'Quiet hall')).toHaveCount(1)
  await expect(card(page, 'Quiet hall')).toContainText('By night')
  await expect(card(page, 'Quiet hall')).toContainText(/1 trigger\s*0 conditions\s*1 action/)
  // Index 0 is the refused request and index 1 the one whose response was lost, sent before the
  // description was added. The texts "1500" and "20" must arrive as numbers. Arrays have to match
  // in length too, so exactly one trigger and one action were sent.
  expect(hub.journal.of('POST /routines')[1]!.body).toMatchObject({
    enabled: true,
    triggers: [{ config: { value: false, _trait: { trait_type: 'Boolean' } } }],
    actions: [{ delayMs: 1500, config: { value: 20 } }],
  })
})

test('Back asks before it discards a new trigger, which is removed from the hub if it is deleted after a lost response', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/settings/routines')
  await card(page, 'School mornings').getByRole('button', { name: 'Edit' }).click()
  const dialog = page.getByRole('dialog', { name: 'Edit Routine' })
  await dialog.getByRole('tab', { name: 'Triggers' }).click()
  await dialog.getByRole('button', { name: 'Add Trigger' }).click()
  const trigger = page.getByRole('dialog', { name: 'Add Trigger' })
  await choose(trigger, 'Trigger Type', 'Sunset')
  await trigger.getByRole('button', { name: 'Add Trigger' }).click()
  await expect(trigger).toBeHidden()
  // Going back with an unsaved trigger must bring up the question. "Cancel" returns to the dialog
  // with the trigger still in it, which the steps below rely on.
  await page.goBack()
  const question = page.getByRole('alertdialog', { name: 'Discard unsaved changes?' })
  await question.getByRole('button', { name: 'Cancel' }).click()

  const saving = 'PUT /routines/school-mornings'
  // The hub stores both triggers, but the page sees a 504 and can't know whether they were saved.
  hub.faults.lose(saving)
  const update = dialog.getByRole('button', { name: 'Update Routine' })
  await update.click()
  await expect(page.getByText('API error: 504')).toBeVisible()
  // Items are counted from zero, so this deletes the second trigger, the one just added. The form
  // then equals what was loaded at first, yet the hub still has two triggers.
  await dialog.getByRole('listitem').nth(1).getByRole('button', { name: 'Delete' }).click()
  await update.click()
  await expect(dialog).toBeHidden()
  // The first update carried two triggers and the second one. If the page compared the form only
  // with what it had loaded, it would skip the second request and the hub would keep the deleted
  // trigger.
  const sent = hub.journal.of(saving).map(({ body }) => (body as Routine).triggers.length)
  expect(sent).toEqual([2, 1])
})

test('a routine that is switched off while the list is loading stays off', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/settings/routines')
  const routine = card(page, 'School mornings')
  const toggle = routine.getByRole('switch')
  await expect(toggle).toBeChecked()
  await routine.getByRole('button', { name: 'Edit' }).click()

  // The hub creates this response before the change, but it arrives after the change.
  let arrive = () => {}
  // Takes `resolve` out of the promise, so that the test itself decides when the held response may
  // go on.
  const isOff = new Promise<void>((resolve) => (arrive = resolve))
  // Starts to wait before the request is made, since a response that arrives earlier would be
  // missed.
  const reading = page.waitForResponse('**/api/routines')
  await page.route(
    '**/api/routines',
    async (route) => {
      // The hub answers now, while the routine is still on. The answer is kept back until `arrive`
      // is called, by which time it is outdated.
      const response = await route.fetch()
      await isOff
      await route.fulfill({ response })
    },
    { times: 1 },
  )
  const dialog = page.getByRole('dialog', { name: 'Edit Routine' })
  // Closing the dialog makes the page load the list again, which is the request held above.
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  await expect(dialog).toBeHidden()
  // The second request must have reached the hub before the switch is clicked. Otherwise the
  // response could already contain the change and the test would prove nothing.
  await expect.poll(() => hub.journal.of('GET /routines').length).toBe(2)
  await toggle.click()
  await expect(toggle).not.toBeChecked()
  arrive()
  // Waits until the outdated response has arrived in full and the network is quiet. Without this
  // the last check could pass before the page has dealt with the old list.
  await (await reading).finished()
  await page.waitForLoadState('networkidle')
  await expect(toggle).not.toBeChecked()
})

test('if the routines can’t be loaded, the message isn’t repeated at each reconnect', async ({
  page,
  hub,
}) => {
  // The last argument makes the fault last for many requests, because the loading after the
  // reconnect has to fail as well.
  hub.faults.fail('GET /routines', 500, { error: 'The disk is full' }, 99)
  let failureCount = 0
  // Counts failures in the console, since a missing message on the page alone wouldn't show
  // whether the page had tried again.
  page.on('console', (entry) => {
    if (entry.text().startsWith('Failed to load routines:')) failureCount++
  })
  await signIn(page, hub)
  await page.goto('/settings/routines')
  const toast = page
    .getByRole('alert')
    .filter({ has: page.getByRole('button', { name: 'Close' }) })
    .filter({ hasText: 'The disk is full' })
  await expect(toast).toBeVisible()
  // The first message has to disappear by itself before the connection is cut, or it couldn't be
  // told from a repeated one.
  await expect(toast).toBeHidden()
  const countBefore = failureCount
  hub.dropSockets()
  // Waits for a failure that is newer than the cut. Then `count` looks just once, whereas a
  // retrying check would also pass after a repeated message had gone away.
  await expect.poll(() => failureCount).toBeGreaterThan(countBefore)
  expect(await toast.count()).toBe(0)
})

test('cancelling after a lost response shows what the hub has saved', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/settings/routines')
  await card(page, 'School mornings').getByRole('button', { name: 'Edit' }).click()
  const dialog = page.getByRole('dialog', { name: 'Edit Routine' })
  await dialog.getByLabel('Routine Name').fill('Every morning')
  hub.faults.lose('PUT /routines/school-mornings')
  await dialog.getByRole('button', { name: 'Update Routine' }).click()
  await expect(page.getByText('API error: 504')).toBeVisible()
  // The hub has saved the new name although the page saw an error. After cancelling, the page has
  // to show the hub's state and not the one from before the edit.
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  await expect(card(page, 'Every morning')).toBeVisible()
})

test('the fields and the expression of a schedule always match', async ({ page, hub }) => {
  test.slow()
  await signIn(page, hub)
  await page.goto('/settings/routines')
  await card(page, 'School mornings').getByRole('button', { name: 'Edit' }).click()
  await page.getByRole('tab', { name: 'Triggers' }).click()
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  const trigger = page.getByRole('dialog', { name: 'Edit Trigger' })
  const expression = trigger.getByLabel('Expression')
  // The stored expression has been split into the fields, so the weekday field shows its fifth
  // part.
  await expect(trigger.getByLabel('Weekday', { exact: true })).toHaveValue('1-5')
  await trigger.getByLabel('Minute', { exact: true }).fill('45')
  // Changing one field replaces one part of the expression. The hour 6 and the weekdays 1-5 stay
  // as they were.
  await expect(expression).toHaveValue('45 6 * * 1-5')
  // This has four parts instead of five. The message appears and the fields keep the last valid
  // values, so the minute is still 45.
  await expression.fill('0 7 * *')
  await expect(trigger.getByRole('alert')).toContainText('must be 5 fields')
  await expect(trigger.getByLabel('Minute', { exact: true })).toHaveValue('45')
  await trigger.getByRole('button', { name: 'Weekly (Mon)' }).click()
  await expect(trigger.getByLabel('Hour', { exact: true })).toHaveValue('8')

  const count = trigger.getByLabel('Run every')
  // The field may be empty while someone types. If it jumped back to 1 at once, typing 3 would
  // give a number with two digits.
  await count.fill('')
  await count.pressSequentially('3')
  await expect(trigger).toContainText('fires every 3rd time')
  // Zero is below the minimum, and it is corrected to 1 when the field loses the focus.
  await count.fill('0')
  await count.blur()
  await expect(count).toHaveValue('1')
  // The field isn't left explicitly here, so the click on the button has to take over the 60 as
  // well.
  await count.fill('60')
  await trigger.getByRole('button', { name: 'Update Trigger' }).click()
  await expect(page.getByRole('dialog', { name: 'Edit Routine' })).toContainText(
    '0 8 * * 1 (every 60th time)',
  )
})

test('the address of a webhook can be copied, and replaced by a new one', async ({ page, hub }) => {
  // Pages over plain HTTP have no access to the clipboard.
  await page.addInitScript(() =>
    Object.defineProperty(navigator, 'clipboard', { value: undefined }),
  )
  await signIn(page, hub)
  await page.goto('/settings/routines')
  await card(page, 'Parcel in the box').getByRole('button', { name: 'Edit' }).click()
  await page.getByRole('tab', { name: 'Triggers' }).click()
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  const trigger = page.getByRole('dialog', { name: 'Edit Trigger' })
  const address = trigger.getByLabel('Webhook URL')
  await expect(address).toHaveValue(/\/webhooks\/parcel-box-lid$/)

  const replace = trigger.getByRole('button', { name: 'Generate new URL' })
  // If the hub refuses, nothing has changed there, and the message has to say that the old address
  // still works.
  hub.faults.fail('POST /routines/triggers/lid/regenerate-hook', 500, { error: 'Not now' })
  await replace.click()
  await expect(page.getByText('The old URL is still valid: Not now')).toBeVisible()
  // If the response is lost, the old address may be invalid already, so the page has to show the
  // new one.
  hub.faults.lose('POST /routines/triggers/lid/regenerate-hook')
  await replace.click()
  await expect(address).not.toHaveValue(/parcel-box-lid/)
  // Keeps the address from the field, to compare it below with what was really copied and saved.
  const copied = await address.inputValue()
  await trigger.getByRole('button', { name: 'Copy URL' }).click()
  // Cancelling the trigger dialog must not bring back the old address, because the hub has already
  // replaced it.
  await trigger.getByRole('button', { name: 'Cancel' }).click()

  await page.getByRole('tab', { name: 'Basic Info' }).click()
  const description = page.getByLabel('Description')
  await description.fill('')
  // Pasting into an ordinary field shows what was copied, without needing the clipboard interface
  // that was removed above.
  await description.press('ControlOrMeta+v')
  // Resolving against the hub's address gives the full URL, whether the field shows a complete
  // address or just a path.
  await expect(description).toHaveValue(new URL(copied, hub.url).href)
  await page.getByRole('button', { name: 'Update Routine' }).click()
  await expect(page.getByRole('dialog', { name: 'Edit Routine' })).toBeHidden()
  // The last part of the address is the hook's ID. Sending the old ID with the routine would undo
  // the replacement.
  expect(hub.journal.of('PUT /routines/parcel')[0]!.body).toMatchObject({
    triggers: [{ hookId: copied.split('/').at(-1) }],
  })
})

test('a routine is switched, run and deleted, even if responses are lost', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/settings/routines')
  const routine = card(page, 'Recycling goes out')
  const power = routine.getByRole('switch')
  hub.faults.fail('PUT /routines/recycling', 500, { error: 'Not now' })
  await power.click()
  await expect(page.getByText('Not now')).toBeVisible()
  // After a refusal the switch has to show the routine as on, which it still is in the hub.
  await expect(power).toBeChecked()
  // The hub switches the routine, but its response is lost.
  hub.faults.lose('PUT /routines/recycling')
  await power.click()
  await expect(power).not.toBeChecked()
  // Index 1 is the request after the refused one. Its body must hold nothing but `enabled`, so
  // that switching can't overwrite other parts of the routine.
  expect(hub.journal.of('PUT /routines/recycling')[1]!.body).toEqual({ enabled: false })
  // While the routine is running, it can be switched on again.
  const finishRun = hub.faults.hold('POST /routines/recycling/execute')
  const run = routine.getByRole('button', { name: 'Run Now' })
  await run.click()
  await expect(run).toHaveAttribute('aria-busy', 'true')
  await power.click()
  await expect(power).toBeChecked()
  // The run ends after the routine was switched on again. Its response must not reset the switch
  // to the state from before.
  finishRun()
  await expect(page.getByText('Routine execution started')).toBeVisible()
  await expect(power).toBeChecked()

  const question = page.getByRole('alertdialog')
  await routine.getByRole('button', { name: 'Delete' }).click()
  await question.getByRole('button', { name: 'Cancel' }).click()
  await expect(question).toBeHidden()
  hub.faults.lose('DELETE /routines/recycling')
  await routine.getByRole('button', { name: 'Delete' }).click()
  await question.getByRole('button', { name: 'Delete' }).click()
  await expect(routine).toBeHidden()
  // One request in all: cancelling the question sent none, and the lost response didn't lead to
  // another.
  expect(hub.journal.of('DELETE /routines/recycling')).toHaveLength(1)
})
