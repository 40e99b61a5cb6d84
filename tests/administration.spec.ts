/*
 * Adds a user through the settings dialog, first with a password that is refused and then with one
 * that is accepted.
 */
import { expect, signIn, test } from './hub'

test('a user can be added once the password is long enough', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/settings/users')
  await page.getByRole('button', { name: 'Add User' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('Username').fill('mia')
  await dialog.getByLabel('Full Name').fill('Mia Novak')
  // Five characters are below the minimum of 8, so the dialog must stay open with an error.
  await dialog.locator('input[type=password]').fill('short')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog.getByRole('status')).toContainText('at least 8 characters')
  await dialog.locator('input[type=password]').fill('long enough')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog.getByRole('status')).toContainText('Mia Novak has been added')
  // The hub's own data shows that the user was stored.
  expect(hub.home.users.some(({ name }) => name === 'Mia Novak')).toBe(true)
})
