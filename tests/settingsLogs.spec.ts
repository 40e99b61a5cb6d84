/*
 * Checks which logs the settings page requests and shows for an administrator and for a guest. The
 * journal tells whether a request was made at all, which the screen alone can't.
 */
import { expect, signIn, test } from './hub'

test('an administrator sees the activity of all users, and the hub’s logs', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  // The page sends its first request before it knows that the user is an administrator.
  hub.faults.delay('GET /users/me', 4000)
  hub.faults.delay('GET /audit-log/me', 5000)
  await page.goto('/settings/logs')
  const rows = page.getByRole('tabpanel').getByRole('listitem')
  await expect(rows.filter({ hasText: 'Signed in on a phone' })).toContainText('User Login')
  await expect.poll(() => hub.journal.of('GET /audit-log/me')).toHaveLength(1)

  await page.getByRole('tab', { name: 'System Logs' }).click()
  await expect(page.getByText('140 entries')).toBeVisible()
  await page.getByRole('button', { name: 'Error' }).click()
  await expect(rows.first()).toContainText('error')
  await expect(rows.filter({ hasNotText: 'error' })).toHaveCount(0)
  await expect(page.getByText(`${await rows.count()} entries`)).toBeVisible()
})

test('a guest sees only their own activity', async ({ page, hub }) => {
  await signIn(page, hub, 'jonas@home.example')
  // A status of 200 turns the fault into a normal but empty answer. It applies once, so Refresh
  // gets the real entries.
  hub.faults.fail('GET /audit-log/me', 200, [])
  await page.goto('/settings/logs')
  await expect(page.getByText('No actions recorded')).toBeVisible()
  await page.getByRole('button', { name: 'Refresh' }).click()
  await expect(page.getByRole('listitem').filter({ hasText: 'User Login' }).first()).toBeVisible()
  await expect(page.getByRole('tabpanel')).not.toContainText('Jonas')
  await expect(page.getByRole('tab')).toHaveCount(1)
  expect(hub.journal.of('GET /audit-log')).toHaveLength(0)
  expect(hub.journal.of('GET /system/logs')).toHaveLength(0)
})
