/*
 * Goes through the Matter pages as a user would: adding a device, browsing and deleting nodes,
 * resetting the fabric and changing settings. Faults are set on the hub before the click that
 * triggers the call, either to refuse it or to hold its response until the test lets it go.
 * Results are then checked on the page, and in places in the hub's home or its journal of
 * requests.
 */
import { expect, signIn, test } from './hub'

const home = '/integrations/matter/matter'

test('a device of another controller is added with its pairing code', async ({ page, hub }) => {
  // Some hubs send no events that would add the new device to the home's list.
  hub.faults.omit('device:created', 'id')
  await signIn(page, hub)
  await page.goto(home)
  await page.getByRole('button', { name: 'Add Device' }).click()
  const dialog = page.getByRole('dialog', { name: 'Add Matter Device' })
  await dialog.getByRole('button', { name: `Yes, it's already in another controller` }).click()
  const code = dialog.getByLabel('Setup / Pairing Code')
  const add = dialog.getByRole('button', { name: 'Add Device' })
  // Blanks alone don't count as a code.
  await code.fill('   ')
  await expect(add).toBeDisabled()

  const commission = 'POST /integrations/matter/matter/commission'
  hub.faults.fail(commission, 504, { message: 'No device answers to this code' })
  // Holding the response keeps the dialog in its waiting state for as long as the checks below
  // need. `answerNow` then releases the refusal set above.
  const answerNow = hub.faults.hold(commission)
  await code.fill(' 3497-011-2332 ')
  await code.press('Enter')
  // Escape has to be pressed while the request is running, so the test waits for this text first.
  await expect(dialog.getByText('Connecting to device…')).toBeVisible()
  await page.keyboard.press('Escape')
  // Finding the button at all shows that Escape didn't close the dialog; being disabled, it can't
  // close it either.
  await expect(dialog.getByRole('button', { name: 'Cancel' })).toBeDisabled()
  answerNow()
  await expect(dialog.getByText('❌ No device answers to this code')).toBeVisible()
  // The code stays exactly as typed, with its outer blanks, so the user can try again without
  // entering it anew.
  await expect(code).toHaveValue(' 3497-011-2332 ')

  await add.click()
  await expect(dialog).toBeHidden()
  await expect(page.getByText('Terrace Door Contact')).toBeVisible()
  expect(hub.home.devices.map(({ id }) => id)).toContain('terrace-door-contact')
  // Follows a link instead of loading the page again, so the device list has to know the new
  // device without the omitted event.
  await page.getByRole('link', { name: 'Devices', exact: true }).click()
  await page.getByPlaceholder('Search devices...').fill('door contact')
  await expect(page.getByRole('button', { name: /^Terrace Door Contact/ })).toBeVisible()
})

test('a node leads to its endpoints, clusters and values, and back to all nodes', async ({
  page,
  hub,
}) => {
  // Set before the page is loaded, so the row has a known value to show.
  hub.home.setValue('floor-lamp', 'on_off', false)
  await signIn(page, hub)
  await page.goto(home)
  await page.getByRole('button', { name: /^Floor Lamp/ }).click()
  await page.getByRole('button', { name: /^Endpoint 1/ }).click()
  await page.getByRole('button', { name: /^On\/Off/ }).click()
  const row = page.getByRole('row').filter({ hasText: 'on_off' })
  await expect(row).toContainText('OFF')
  await expect(row).toContainText('Read/Write')

  // The chosen node, endpoint and cluster have to survive a reload, and one step back leads from
  // the cluster to its endpoint.
  await page.reload()
  await expect(row).toContainText('OFF')
  await page.goBack()
  await expect(page.getByRole('heading', { name: 'Endpoint 1' })).toBeVisible()
  await page.getByRole('button', { name: 'All Nodes' }).click()
  await expect(page.getByRole('button', { name: /^Floor Lamp/ })).toBeVisible()
})

test('an unknown node can be interviewed, and a deleted one offers the way back to the list', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto(home)
  await page.getByRole('button', { name: /^Attic Climate/ }).click()
  await page.getByRole('button', { name: 'Interview Node' }).click()
  // Matches whichever alert dialog is open, so it serves for the question and then for the result.
  const told = page.getByRole('alertdialog')
  await told.getByRole('button', { name: 'Re-interview' }).click()
  await expect(told).toContainText('Created 1 new device(s).')
  await told.getByRole('button', { name: 'OK' }).click()
  // The endpoint found by the interview appears without a reload.
  await expect(page.getByRole('button', { name: /^Endpoint 1/ })).toBeVisible()

  const call = 'DELETE /integrations/matter/matter-nodes/'
  // The id is looked up by label, since it is part of the path of the call that is to fail.
  const { node_id } = hub.home.buses.matterNodes
    .get('matter')!
    .find(({ nodeLabel }) => nodeLabel === 'Attic Climate')!
  hub.faults.fail(call + node_id, 500, { error: 'It is updating itself' })
  await page.getByRole('button', { name: 'Delete' }).click()
  const question = page.getByRole('alertdialog', { name: 'Confirm Node Deletion' })
  await question.getByRole('button', { name: 'Delete Node' }).click()
  const refusal = page.getByRole('alertdialog', { name: '❌ Error deleting node' })
  await expect(refusal).toContainText('It is updating itself')
  // Only the refusal is closed. The question is still open behind it, so the second attempt starts
  // directly from there.
  await refusal.getByRole('button', { name: 'OK' }).click()
  await question.getByRole('button', { name: 'Delete Node' }).click()
  await told.getByRole('button', { name: 'OK' }).click()
  // The page still points to the node that no longer exists and has to say so.
  await expect(page.getByText('The requested node could not be found.')).toBeVisible()
  await page.getByRole('button', { name: 'Back to All Nodes' }).click()
  // The number in the heading counts the nodes left after the deletion.
  await expect(page.getByText('Matter Nodes (8)')).toBeVisible()
})

test('a fabric is reset only once, and the button stays busy after a change of tabs', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto(home)
  // Restricted to the main area because the button that confirms has the same name.
  const reset = page.getByRole('main').getByRole('button', { name: 'Reset Fabric' })
  const call = 'POST /integrations/matter/matter/reset-fabric'
  const answerNow = hub.faults.hold(call)
  await reset.click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Reset Fabric' }).click()
  await expect(reset).toHaveAttribute('aria-busy', 'true')
  // Changing tabs must not lose the busy state: the request is still held at the hub.
  await page.getByRole('tab', { name: 'Logs' }).click()
  await page.getByRole('tab', { name: 'Nodes' }).click()
  await expect(reset).toHaveAttribute('aria-busy', 'true')
  // `force` skips Playwright's wait for a usable button. The click is meant to come while the
  // reset is running and to have no effect.
  await reset.click({ force: true })
  answerNow()
  const told = page.getByRole('alertdialog', { name: '✅ Fabric reset successful!' })
  await told.getByRole('button', { name: 'OK' }).click()
  await expect(reset).not.toHaveAttribute('aria-busy')
  // One entry in the journal proves that the forced click sent nothing.
  expect(hub.journal.of(call)).toHaveLength(1)
})

test('the dataset of a Thread network is saved and not shown again', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto(home)
  await page.getByRole('tab', { name: 'Settings' }).click()
  await page.getByRole('button', { name: 'Set: Thread Dataset Set' }).click()
  const dialog = page.getByRole('dialog', { name: 'Set Thread Dataset' })
  const dataset = dialog.getByLabel('Operational Dataset')
  await dataset.fill('no dataset')
  await dialog.getByRole('button', { name: 'Save' }).click()
  const refusal = page.getByRole('alertdialog')
  await expect(refusal).toContainText('A dataset is written in hexadecimal')
  await refusal.getByRole('button', { name: 'OK' }).click()
  // After the refusal the dialog still holds the text, so it can be corrected.
  await expect(dataset).toHaveValue('no dataset')
  await dataset.fill('0e0800000001')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog).toBeHidden()
  // Closing a dialog goes one step back in the history, which can cancel the reload. A user would
  // simply reload again.
  await expect(() => page.reload({ timeout: 20_000 })).toPass()
  await page.getByRole('tab', { name: 'Settings' }).click()
  // The label changes from "Set" to "Update" once a dataset is stored; this is the only sign of
  // it, as the dataset itself isn't shown.
  await expect(page.getByRole('button', { name: 'Update: Thread Dataset Set' })).toBeVisible()
})

test('name and switch are saved automatically, and an error resets the switch', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto(home)
  await page.getByRole('tab', { name: 'Settings' }).click()
  const name = page.getByLabel('Integration Name')
  // Leaving the field saves it, so an empty name goes to the hub, whose refusal appears on the
  // page.
  await name.fill('')
  await name.blur()
  await expect(page.getByText('Failed to save name: integrationName is required')).toBeVisible()
  await name.fill('Small Things')
  await name.blur()
  await expect(page.getByRole('heading', { name: 'Small Things' })).toBeVisible()

  const enabled = page.getByRole('switch', { name: 'Enabled' })
  // Set before the click, so the first attempt to switch off is refused and the switch has to
  // return to on.
  hub.faults.fail('PUT /integrations/matter', 500, { error: 'Not now' })
  await enabled.click()
  await expect(page.getByText('Failed to toggle integration: Not now')).toBeVisible()
  await expect(enabled).toBeChecked()
  await enabled.click()
  await expect(page.getByText('Enable or disable this integration (Disabled)')).toBeVisible()
  // Off worked the second time, so this click switches on again.
  await enabled.click()
  await expect(page.getByText('Enable or disable this integration (Connected)')).toBeVisible()
  // Of the three clicks only the last switches on, so there is one request to reconnect.
  expect(hub.journal.of('POST /integrations/matter/connection/reconnect')).toHaveLength(1)
})
