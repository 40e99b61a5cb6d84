/*
 * Empties the lists of the home before the user signs in, then visits the pages of rooms, devices
 * and cameras and checks that each offers a way to begin. The steps build on each other: the room
 * created first must appear in the settings afterwards.
 */
import { expect, signIn, test } from './hub'

test.use({ viewport: { width: 390, height: 844 } })

test('in a home without rooms and devices each page offers the first step', async ({
  page,
  hub,
}) => {
  const { areas, rooms, devices, integrations, cameras, scenes } = hub.home
  // Setting `length` to 0 empties the arrays in place, so the hub sees them empty too. Assigning
  // new arrays to these local names would leave the home as it was.
  for (const list of [areas, rooms, devices, integrations, cameras, scenes]) list.length = 0
  await signIn(page, hub)
  const main = page.getByRole('main')
  const dialog = page.getByRole('dialog')

  await page.goto('/rooms/overview')
  await main.getByRole('button', { name: 'Add Room' }).click()
  await dialog.getByRole('checkbox', { name: 'Kitchen' }).click()
  await dialog.getByRole('button', { name: 'Create 1 Room' }).click()
  await expect(dialog).toBeHidden()
  await expect(main.getByRole('link', { name: 'Kitchen' })).toBeVisible()

  // The new room is also listed where rooms are arranged, although it has no devices yet.
  await page.goto('/settings/devices')
  await expect(main).toContainText('No devices')
  await expect(main.getByRole('button', { name: 'Edit Room Kitchen' })).toBeVisible()

  await page.goto('/devices')
  await main.getByRole('button', { name: 'Add Device' }).click()
  await dialog.getByRole('link', { name: 'Go to Integrations' }).click()
  await expect(main).toContainText('Get started by adding a new integration.')
  await main.getByRole('button', { name: 'Add Integration' }).click()
  await expect(dialog).toContainText('KNX')

  await page.goto('/cameras')
  await main.getByRole('link', { name: 'Camera Settings' }).click()
  await expect(main.getByRole('button', { name: 'Enable Cameras' })).toBeVisible()
})
