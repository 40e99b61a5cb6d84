/*
 * Drives the pages of a Matter bridge in a browser against the simulated `hub`, whose data and
 * failures each test can reach directly. Changes to `hub.home` and failures set through
 * `hub.faults` prepare a situation, the page is then used like a person would, and the outcome is
 * read from the page or from `hub.home.integrations`. Sign-in comes before opening a page, and
 * what a test removes from the home beforehand has to be gone by then.
 */
import { expect, signIn, test } from './hub'

const bridge = '/integrations/matter-bridge/matter-bridge'

test('a home without a bridge can create one, sync its devices and change its settings', async ({
  page,
  hub,
}) => {
  const { integrations } = hub.home
  // The array is changed in place, because the hub appends to the same one. If no entry had this
  // id, `findIndex` would return -1 and `splice` would remove the last integration instead.
  integrations.splice(
    integrations.findIndex(({ id }) => id === 'matter-bridge'),
    1,
  )
  await signIn(page, hub)
  await page.goto('/settings/matter-bridge')
  await page.getByRole('button', { name: 'Enable Matter Bridge' }).click()
  await expect(page.getByText('No devices bridged yet')).toBeVisible()
  // The new bridge is the last entry, and it exists only once the page has shown its empty list.
  const { id, config } = integrations.at(-1)!

  // The failure is used up by one request, so the first click shows the error and the second one
  // succeeds.
  hub.faults.fail(`POST /integrations/${id}/matter-bridge/sync`, 500, { error: 'It is starting' })
  const sync = page.getByRole('button', { name: 'Sync Devices' })
  await sync.click()
  await expect(page.getByText('Errors: It is starting')).toBeVisible()
  await sync.click()
  await expect(page.getByText(/Sync complete — \d+ created/)).toBeVisible()
  await expect(page.getByRole('row').filter({ hasText: 'Floor Lamp' })).toBeVisible()

  await page.getByRole('tab', { name: 'Settings' }).click()
  const { passcode } = config as { passcode: number }
  await expect(page.getByLabel('Passcode')).toHaveValue(String(passcode))
  await page.getByLabel('Bridge Label').fill('Our House')
  // 80 lies below the lowest accepted port. The form has to keep the label during the refusal, as
  // only the port is filled in again.
  await page.getByLabel('UDP Port').fill('80')
  await page.getByRole('button', { name: 'Save Settings' }).click()
  await expect(page.getByText('port must be a number from 1024 to 65535')).toBeVisible()
  await page.getByLabel('UDP Port').fill('5600')
  await page.getByRole('button', { name: 'Save Settings' }).click()
  await expect(page.getByText('Settings saved')).toBeVisible()
  // `toEqual` compares the whole object: the port has become a number, the passcode is the one
  // from creation, and no further keys were added.
  expect(integrations.at(-1)!.config).toEqual({
    bridgeName: 'Our House',
    port: 5600,
    passcode,
    discriminator: 3841,
  })
})

test('bridged devices are searched, disabled, edited and removed', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto(bridge)
  const row = page.getByRole('row').filter({ hasText: 'Floor Lamp' })
  const search = page.getByPlaceholder('Search by device name or Matter type…')
  await search.fill('temperature light')
  await expect(page.getByRole('row').filter({ hasText: 'Terrace Awning' })).toBeHidden()
  await search.fill('floor')
  await row.getByRole('button', { name: 'Disable Floor Lamp' }).click()
  await expect(row).toContainText('Disabled')

  await row.getByRole('button', { name: 'Edit Floor Lamp' }).click()
  const dialog = page.getByRole('dialog', { name: 'Edit Bridge Device' })
  await dialog.getByRole('combobox', { name: 'Matter Device Type' }).click()
  await page.getByRole('option', { name: 'On/Off Light' }).click()
  // Another device type needs another kind of value, so the form has to pick a matching one by
  // itself.
  await expect(dialog.getByRole('combobox', { name: 'Hub Value' })).toHaveText(/on_off/)
  await dialog.getByRole('button', { name: 'Save Changes' }).click()
  await expect(row).toContainText('On Off Light')
  await expect(row).toContainText('1 mapping')

  await row.getByRole('button', { name: 'Remove Floor Lamp' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Remove' }).click()
  await expect(row).toBeHidden()
  await expect(page.getByText('Bridged Devices: 4')).toBeVisible()
})

test('a bridged device is saved as its form shows it, even if an earlier response was lost', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto(bridge)
  const dialog = page.getByRole('dialog', { name: 'Edit Bridge Device' })
  const enabled = dialog.getByRole('switch', { name: 'Enabled' })
  const open = () => page.getByRole('button', { name: 'Edit Floor Lamp' }).click()
  const save = () => dialog.getByRole('button', { name: 'Save Changes' }).click()
  // The pattern ends after one id, so requests for the list of devices aren't caught.
  const saving = /\/matter-bridge\/devices\/[^/]+$/
  const switchOffUnheard = async () => {
    await open()
    await expect(enabled).toBeChecked()
    await page.route(saving, async (route) => {
      if (route.request().method() === 'GET') return route.fallback()
      // The hub receives and stores the change, but the page sees a broken connection.
      await route.fetch()
      return route.abort()
    })
    await enabled.click()
    await save()
    await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click()
    // Without this the next save would be lost too.
    await page.unroute(saving)
  }
  await switchOffUnheard()
  // The hub now has the device disabled while the form was opened with it enabled. Switching it
  // back on restores the form's first state, yet it must be sent.
  await enabled.click()
  await save()
  await expect(dialog).toBeHidden()

  // This also proves the save before, since it begins by expecting an enabled device.
  await switchOffUnheard()
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  await expect(page.getByRole('row').filter({ hasText: 'Floor Lamp' })).toContainText('Disabled')
  await open()
  await expect(enabled).not.toBeChecked()
})

test('another controller can be paired with the bridge, and all can be removed at once', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto(bridge)
  await page.getByRole('tab', { name: 'Commissioning' }).click()
  await expect(page.getByRole('img', { name: 'Matter QR code' })).toBeVisible()
  await expect(page.getByText('Yes (2 fabrics)')).toBeVisible()

  // Pages over plain HTTP have no access to the clipboard.
  await page.evaluate(() => Object.defineProperty(navigator, 'clipboard', { value: undefined }))
  await page.getByRole('button', { name: 'Copy', exact: true }).click()
  await expect(page.getByText('Pairing code copied')).toBeVisible()

  await page.getByRole('button', { name: 'Open Window' }).click()
  await expect(page.getByText('Commissioning window opened')).toBeVisible()
  await page.getByRole('button', { name: 'Reset Fabrics' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Yes, Reset' }).click()
  await expect(page.getByText('Factory reset successful')).toBeVisible()
  await expect(page.getByText('Not yet')).toBeVisible()
})

test('the bridge is deleted only after “delete” was typed', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto(bridge)
  await page.getByRole('tab', { name: 'Settings' }).click()
  await page.getByRole('button', { name: 'Delete Bridge' }).click()
  const question = page.getByRole('alertdialog', { name: 'Delete Bridge?' })
  const word = question.getByLabel('Type delete to confirm')
  const confirm = question.getByRole('button', { name: 'Delete' })
  // The word is compared exactly: a capital letter or a trailing space keeps the button disabled.
  for (const typed of ['Delete', 'delete ']) {
    await word.fill(typed)
    await expect(confirm).toBeDisabled()
  }
  await word.fill('delete')
  await confirm.click()
  // The check of the hub's data below isn't retried, so the page's move to the list is awaited
  // first.
  await expect(page).toHaveURL(/\/settings\/integrations$/)
  expect(hub.home.integrations.map(({ id }) => id)).not.toContain('matter-bridge')
})
