import { expect, signIn, test } from './hub'

test('the overview shows the first four rooms, and loads only their pictures', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/dashboard')
  const main = page.getByRole('main')
  await expect(main.getByRole('heading', { name: hub.home.name })).toBeVisible()
  const tiles = main.getByText(/^\d+ devices$/)
  await expect(tiles).toHaveCount(4)
  await expect(main.locator('dl', { hasText: 'Active Rooms' })).toContainText(
    String(hub.home.rooms.length),
  )
  expect(hub.journal.entries.filter(({ path }) => path.endsWith('/images'))).toHaveLength(4)
  await main.getByRole('link', { name: 'Create Scene' }).click()
  await expect(page.getByRole('button', { name: 'Add Scene' })).toBeVisible()
})

test('a home that failed to load isn’t shown as empty, and can be loaded again', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  hub.faults.fail('GET /system/settings', 500, { error: 'Just starting' }, 9)
  await page.goto('/dashboard')
  const main = page.getByRole('main')
  await expect(main.getByText('Just starting')).toBeVisible()
  await expect(main.getByText('No rooms found')).toBeHidden()
  await expect(main.locator('dl', { hasText: 'Total Devices' })).toContainText('–')
  hub.faults.clear()
  await main.getByRole('button', { name: 'Retry' }).click()
  await expect(main.getByText('Living Room')).toBeVisible()
})
