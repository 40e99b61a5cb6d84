/*
 * Checks how much the dashboard loads, how it reports a failure, and whether its layout stays
 * still. The hub's faults hold back or break single routes, while the journal shows which pictures
 * were requested.
 */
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
  // This number covers all rooms of the home, not just the four that have tiles.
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
  // Nine failures outlast repeated requests, so the error remains until `clear()`.
  hub.faults.fail('GET /system/settings', 500, { error: 'Just starting' }, 9)
  await page.goto('/dashboard')
  const main = page.getByRole('main')
  await expect(main.getByText('Just starting')).toBeVisible()
  await expect(main.getByText('No rooms found')).toBeHidden()
  // A dash means unknown, where 0 would claim that the home has no devices.
  await expect(main.locator('dl', { hasText: 'Total Devices' })).toContainText('–')
  hub.faults.clear()
  await main.getByRole('button', { name: 'Retry' }).click()
  await expect(main.getByText('Living Room')).toBeVisible()
})

test('on a phone the overview doesn’t jump when the weather arrives, and without a report its cards are low', async ({
  page,
  hub,
}) => {
  await page.setViewportSize({ width: 390, height: 844 })
  await signIn(page, hub)
  // An alert would make the card higher, and whether there is one depends on the date.
  await page.route('**/api/weather', async (route) => {
    // The request still goes to the hub, so the held answer and the later 502 take effect.
    // `fulfill` keeps the status and replaces only `alerts`.
    const response = await route.fetch()
    await route.fulfill({ response, json: { ...(await response.json()), alerts: [] } })
  })
  const main = page.getByRole('main')
  const rooms = main.getByRole('heading', { name: 'Rooms', exact: true })
  const topOfRooms = async () => Math.round((await rooms.boundingBox())!.y)
  const answer = hub.faults.hold('GET /weather')
  await page.goto('/dashboard')
  await expect(main.getByText('Living Room')).toBeVisible()
  // Measured while the weather is still held back but the rooms are already there.
  const topBefore = await topOfRooms()
  answer()
  await expect(main.getByText('Tomorrow')).toBeVisible()
  expect(await topOfRooms()).toBe(topBefore)

  hub.faults.fail('GET /weather', 502, { error: 'No report' })
  await page.reload()
  await expect(main.getByText('No report').first()).toBeVisible()
  // If the rooms began at 900 pixels before, they must now begin above 600.
  expect(await topOfRooms()).toBeLessThan(topBefore - 300)
})
