/*
 * Takes a browser page through backup and restore, updates and deletion in the settings, and
 * checks the outcome both on the page and in the state of the hub behind it. A test sets
 * `hub.faults` before the click whose request should fail, and reads `hub.home` or `hub.journal`
 * after the page has reported the result. To play out a restart, sockets are refused for a while,
 * which holds the page in its waiting state until they are accepted again.
 */
import type { Page } from '@playwright/test'
import { readFile } from 'node:fs/promises'
import { expect, signIn, test } from './hub'

// These tests delete and restore whole homes and restart the hub, which takes longer.
test.describe.configure({ timeout: 120_000 })

/**
 * The dialog is found by its text and not just by its role. The last check therefore passes even
 * if the next dialog opens at once, as long as that one doesn't contain the same question.
 */
async function answer(page: Page, question: string | RegExp, button: string) {
  const dialog = page.getByRole('alertdialog').filter({ hasText: question })
  await dialog.getByRole('button', { name: button }).click()
  await expect(dialog).toBeHidden()
}

test('a backup restores the home, and the page reconnects after the restart', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/settings/backup')
  // Listening starts before the click, because an event that fires earlier would be missed.
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Create Backup' }).click()
  await answer(page, 'Backup created successfully', 'OK')
  const file = await download
  const name = file.suggestedFilename()
  expect(name).toMatch(/\.yavo_backup$/)
  await expect(page.getByRole('listitem').filter({ hasText: name })).toContainText(/\d\.\d\d MB/)
  const path = await file.path()
  const password = hub.home.users[0]!.password
  expect(await readFile(path, 'utf8')).not.toContain(password)

  // Taken while the home is still complete. `deleteDevices` runs twice and expects this number in
  // its dialog both times, so the second run also proves that the first restore brought back every
  // device.
  const count = hub.home.devices.length
  const deleteDevices = async () => {
    await page.getByRole('link', { name: 'Danger Zone' }).click()
    await page.getByRole('button', { name: 'Delete All' }).nth(1).click()
    const dialog = page.getByRole('dialog', { name: 'Delete All Devices?' })
    await expect(dialog).toContainText(`permanently delete all ${count} device(s)`)
    await dialog.getByRole('button', { name: 'Delete All' }).click()
    await answer(page, 'All devices deleted', 'OK')
    expect(hub.home.devices).toEqual([])
    await page.getByRole('link', { name: 'Backup' }).click()
  }
  await deleteDevices()
  const restore = page.getByRole('button', { name: 'Select Backup File to Restore' })
  const choose = async () => {
    const chooser = page.waitForEvent('filechooser')
    await restore.click()
    await (await chooser).setFiles(path)
  }
  // A failed validation doesn't end the process. The page still asks whether to continue, with the
  // error in the question. The fault is used up by one request, so choosing the same file again
  // gets the real warnings.
  hub.faults.fail('POST /system/backup/validate', 400, { error: 'The file is damaged' })
  await choose()
  await answer(page, /Continue\?.*The file is damaged/s, 'Cancel')
  await choose()
  await answer(page, /Continue\?.*Warnings:.*Recordings.*Version: v4/s, 'Cancel')
  expect(hub.journal.of('POST /system/restore')).toEqual([])
  await choose()
  // Sockets are refused before the restore starts, so the page can't reconnect and `Restoring...`
  // stays long enough to be seen. Once they are accepted again, the button gets back the name that
  // `restore` looks for.
  hub.faults.refuseSockets = true
  await answer(page, 'Continue?', 'Confirm')
  await answer(page, 'Restore initiated', 'OK')
  await expect(page.getByRole('button', { name: 'Restoring...' })).toBeVisible()
  hub.faults.refuseSockets = false
  await expect(restore).toBeEnabled()

  await page.getByRole('link', { name: 'Devices', exact: true }).click()
  const lamp = page.getByRole('button', { name: 'Floor Lamp' }).first()
  await expect(lamp).toBeVisible()
  expect(hub.home.devices).toHaveLength(count)
  expect(hub.home.users[0]!.password).toBe(password)

  // The hub restores the backup even if its response is lost.
  await page.getByRole('link', { name: 'Settings' }).click()
  await deleteDevices()
  await choose()
  hub.faults.lose('POST /system/restore')
  await answer(page, 'Continue?', 'Confirm')
  await answer(page, 'Error', 'OK')
  await page.getByRole('link', { name: 'Devices', exact: true }).click()
  await expect(lamp).toBeVisible()
})

test('a guest gets an error message for everything that isn’t allowed', async ({ page, hub }) => {
  const refusal = 'Error: You are not allowed to do this'
  await signIn(page, hub, hub.home.users.find(({ role }) => role === 'guest')!.email)
  await page.goto('/settings/backup')
  await expect(page.getByRole('alert').getByRole('button', { name: 'Try again' })).toBeVisible()
  await page.getByRole('button', { name: 'Create Backup' }).click()
  await answer(page, refusal, 'OK')
  await page.getByRole('link', { name: 'Updates' }).click()
  await expect(page.getByRole('alert').filter({ hasText: refusal })).toBeVisible()
  await page.getByRole('button', { name: 'Check for Updates' }).click()
  await answer(page, refusal, 'OK')

  await page.getByRole('link', { name: 'Danger Zone' }).click()
  // In a window this low, a message that names the devices could push its button out of view. The
  // last check of this test makes sure that OK can still be reached.
  await page.setViewportSize({ width: 390, height: 600 })
  await page.getByRole('button', { name: 'Delete All' }).nth(1).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Delete All' }).click()
  const told = page.getByRole('alertdialog')
  await expect(told).toContainText(`${hub.home.devices.length} device(s) could not be deleted`)
  await expect(told).toContainText(/You are not allowed to do this: .*Floor Lamp/)
  await expect(told.getByRole('button', { name: 'OK' })).toBeInViewport()
})

test('images are updated one by one, and a new version is shown after the restart', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/settings/updates')
  const card = (text: string) => page.getByRole('listitem').filter({ hasText: text })
  await expect(card('Voice')).toContainText('Not pulled')
  await expect(card('Voice').getByRole('button', { name: 'Restart' })).toBeHidden()

  // The fault hits one pull only. One error and four successes show that a failure doesn't stop
  // the other images from being pulled.
  hub.faults.fail('POST /system/images/pull', 502, { error: 'The registry does not answer' })
  await page.getByRole('button', { name: 'Pull All Images' }).click()
  await expect(page.getByText('Error: The registry does not answer')).toHaveCount(1)
  await expect(page.getByText(/✓ (Updated to latest|Already up to date)/)).toHaveCount(4)

  await card('PostgreSQL').getByRole('button', { name: 'Restart' }).click()
  await answer(page, /interrupt the PostgreSQL service/, 'Restart')

  // The page must be connected before new sockets are refused, or it would have no connection to
  // lose in the restart.
  await expect.poll(() => hub.hub.io.sockets.sockets.size).toBe(1)
  hub.faults.refuseSockets = true
  await page.getByRole('button', { name: 'Install Update' }).click()
  await answer(page, 'Install update? System will restart.', 'Install')
  await answer(page, 'Update started. System will restart.', 'OK')
  await expect(page.getByRole('button', { name: 'Installing...' })).toBeVisible()
  hub.faults.refuseSockets = false
  await expect(page.getByText('Current Version: 4.3.0')).toBeVisible()
  await expect(page.getByRole('button', { name: 'Installing...' })).toBeHidden()

  // A hub that restarts itself can't respond, so a broken connection isn't an error.
  await page.route('**/api/system/images/restart', (route) => route.abort('connectionreset'))
  const cut = page.waitForEvent('requestfailed')
  await card('Yavo Hub').getByRole('button', { name: 'Restart' }).click()
  await answer(page, /You will be disconnected briefly/, 'Restart')
  await cut
  await expect(card('Yavo Hub').getByRole('button', { name: 'Restart', exact: true })).toBeEnabled()

  // An error response means that the hub has not restarted.
  await page.unroute('**/api/system/images/restart')
  // This needs the route above to be gone, since an aborted request would never reach the hub.
  hub.faults.fail('POST /system/images/restart', 503, { error: 'Docker does not answer' })
  await card('Yavo Hub').getByRole('button', { name: 'Restart' }).click()
  await answer(page, /You will be disconnected briefly/, 'Restart')
  await answer(page, /Error restarting Yavo Hub: Docker does not answer/, 'OK')
})

test('the factory reset requires the exact word and a wait of half a minute', async ({
  page,
  hub,
}) => {
  // The fake clock has to be in place before the page sets its timers. Otherwise `runFor` couldn't
  // skip the wait.
  await page.clock.install()
  await signIn(page, hub)
  await page.goto('/settings/danger')
  await page.getByRole('button', { name: 'Factory Reset' }).click()
  const reset = page.locator('form').getByRole('button', { name: 'Factory Reset' })
  // Wrong case, a trailing space and no text at all must each leave the button disabled. The word
  // is therefore compared as typed, without trimming or converting it.
  for (const word of ['delete', 'DELETE ', '']) {
    await page.getByLabel(/Type "DELETE"/).fill(word)
    await expect(reset).toBeDisabled()
  }
  await page.getByLabel(/Type "DELETE"/).fill('DELETE')
  await reset.click()
  await answer(page, 'FINAL WARNING', 'Confirm')
  await expect(page.getByText(/Please wait \d+ seconds\.\.\./)).toBeVisible()
  await expect(reset).toBeDisabled()
  expect(hub.home.rooms).not.toEqual([])
  // Fires the timers of the next 30 seconds without really waiting. The check above shows that the
  // rooms still exist during the countdown, so nothing is erased before it ends.
  await page.clock.runFor(30_000)
  await answer(page, 'Factory reset initiated.', 'OK')
  expect(hub.home.rooms).toEqual([])
  expect(hub.home.users).toHaveLength(1)
})
