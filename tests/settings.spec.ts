/*
 * Checks that the system settings handle failed loading and saving, and that their menu adapts to
 * the width of the window. Failures are set in the hub before the request, and each is used up by
 * one request, so repeating the action succeeds.
 */
import { expect, signIn, test } from './hub'

test('settings that failed to load can’t be saved', async ({ page, hub }) => {
  // After a status of 500, they would be loaded again when the socket connects.
  hub.faults.fail('GET /system/monitor/thresholds', 409, { error: 'The disk is asleep' })
  await signIn(page, hub)
  await page.goto('/settings/system')
  const section = page.locator('form', { hasText: 'System Monitoring' })
  const save = section.getByRole('button', { name: 'Save' })
  await expect(section.getByRole('alert')).toContainText('The disk is asleep')
  await expect(save).toBeDisabled()

  await section.getByRole('button', { name: 'Try again' }).click()
  await expect(save).toBeEnabled()
  hub.faults.fail('POST /system/monitor/thresholds', 403, { error: 'You are not allowed to' })
  // Changes a value so that the refused save has something to lose: the 85% must still be there
  // for the second attempt.
  await section.getByRole('slider').first().press('ArrowRight')
  await save.click()
  await expect(section.getByRole('status')).toContainText('Error: You are not allowed to')
  await expect(section).toContainText('85%')
  await save.click()
  await expect(section.getByRole('status')).toContainText('Monitoring settings saved successfully')
})

test('on a phone the list of settings opens in a drawer', async ({ page, hub }) => {
  await page.setViewportSize({ width: 390, height: 844 })
  await signIn(page, hub)
  await page.goto('/settings/system')
  await page.getByRole('button', { name: 'Toggle settings menu' }).click()
  const drawer = page.getByRole('dialog', { name: 'Settings' })
  await expect(drawer).toHaveCSS('top', '56px')
  await drawer.getByRole('link', { name: 'System' }).click()
  await expect(drawer).toBeHidden()
  // The same list is a dialog on a narrow window and a navigation landmark on a wide one.
  await page.setViewportSize({ width: 1280, height: 800 })
  await expect(page.getByRole('navigation', { name: 'Settings' })).toBeVisible()
})
