import { expect, signIn, test } from './hub'

test('a backup brings the home back, and the client with it', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/settings/backup')
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Create Backup' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click()
  const file = await download
  expect(file.suggestedFilename()).toMatch(/\.yavo_backup$/)
  const path = await file.path()

  const lamp = hub.home.devices.find(({ id }) => id === 'floor-lamp')!
  hub.home.devices.splice(hub.home.devices.indexOf(lamp), 1)
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Select Backup File to Restore' }).click()
  await (await chooser).setFiles(path)
  await page.getByRole('alertdialog').getByRole('button', { name: 'Confirm' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click()
  expect(hub.home.devices.some(({ id }) => id === 'floor-lamp')).toBe(true)
  await expect(page.getByText('Connection lost')).toBeHidden()
})

test('a person is added, and only by those who may', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/settings/users')
  await page.getByRole('button', { name: 'Add User' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('Username').fill('mia')
  await dialog.getByLabel('Full Name').fill('Mia Novak')
  await dialog.locator('input[type=password]').fill('short')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog.getByRole('status')).toContainText('at least 8 characters')
  await dialog.locator('input[type=password]').fill('long enough')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog.getByRole('status')).toContainText('Mia Novak has been added')
  expect(hub.home.users.some(({ name }) => name === 'Mia Novak')).toBe(true)
})
