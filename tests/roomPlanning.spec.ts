/*
 * Tests the dialogs for adding rooms and for adding and editing areas on the settings page. Each
 * test signs in, works through a dialog like a user, and then compares the hub's data or the
 * recorded requests with what was entered. Errors and delays are arranged with `hub.faults` just
 * before the click they should affect.
 */
import type { Page } from '@playwright/test'
import { expect, signIn, test } from './hub'

/**
 * Names match as substrings by default, so `exact` keeps "Add" from also matching longer names
 * that contain it.
 */
async function add(page: Page, what: string) {
  await page.getByRole('button', { name: 'Add', exact: true }).click()
  await page.getByRole('menuitem', { name: `Add ${what}` }).click()
}

async function choose(page: Page, field: string, option: string) {
  await page.getByRole('combobox', { name: field }).click()
  await page.getByRole('option', { name: option, exact: true }).click()
}

test('several rooms are created at once, and after an error only the missing one is created again', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/settings/devices')
  await add(page, 'Room')
  const dialog = page.getByRole('dialog', { name: 'Add Rooms' })
  // The label contains the number of selected rooms, so finding the button also checks that
  // number.
  const create = (label: string) => dialog.getByRole('button', { name: label, exact: true })
  await expect(create('Create 0 Rooms')).toBeDisabled()
  await expect(dialog.getByRole('checkbox', { name: 'Kitchen' })).toBeDisabled()

  await choose(page, 'Building Type', 'House')
  await dialog.getByRole('button', { name: 'Select Default Rooms for House' }).click()
  await choose(page, 'Language', 'Slovenščina')
  // The home has a kitchen only under its English name, so the Slovenian one can be chosen.
  await expect(dialog.getByRole('checkbox', { name: 'Kuhinja' })).toBeEnabled()
  // This takes a default room out of the selection again: "Vrt" isn't among the rooms created
  // below. Three selected rooms remain.
  await dialog.getByRole('checkbox', { name: 'Vrt' }).click()
  await expect(dialog.getByRole('button', { name: /^Remove / })).toHaveCount(3)

  const name = dialog.getByRole('textbox', { name: 'Room Name' })
  // Both rejected names differ from the existing ones in their capitals, so the comparison must
  // ignore case.
  await name.fill('kitchen')
  await name.press('Enter')
  await expect(dialog).toContainText('Room "kitchen" already exists in the database.')
  await name.fill('veža')
  await name.press('Enter')
  await expect(dialog).toContainText('Room "veža" is already in your selection.')
  // The field is emptied once a name is accepted. Waiting for that keeps the next name from being
  // typed too early. The selection grows from 3 to 5, and removing "Cave" leaves 4.
  for (const own of ['Sauna', 'Cave']) {
    await name.fill(own)
    await name.press('Enter')
    await expect(name).toHaveValue('')
  }
  await dialog.getByRole('button', { name: 'Remove Cave' }).click()
  await choose(page, 'Assign to Area', 'Attic')

  // Clearing the journal lets the requests be counted exactly below.
  hub.journal.clear()
  // A name that was typed but not added blocks saving, so that it isn't lost unnoticed.
  await name.fill('Attic Bath')
  await create('Create 4 Rooms').click()
  await expect(dialog).toContainText('Room "Attic Bath" is not in your selection yet.')
  // The home already has the room whose name is typed now, so saving isn't blocked.
  await name.fill('kitchen')
  hub.faults.fail('POST /rooms', 503, { error: 'The hub is busy' })
  await create('Create 4 Rooms').click()
  await expect(dialog).toContainText('The hub is busy')
  await create('Create 1 Room').click()
  await expect(dialog).toBeHidden()
  const sent = hub.journal.of('POST /rooms').map(({ body }) => body as Record<string, unknown>)
  // Four requests come from the first real attempt and one from the repeated room, 4 + 1 = 5. The
  // blocked click before them therefore sent nothing, and the three saved rooms weren't sent
  // again.
  expect(sent).toHaveLength(5)
  // The filter finds all rooms of the attic: the four new ones and two that were there before.
  const made = hub.home.rooms.filter(({ areaId }) => areaId === 'attic')
  expect(made.map(({ roomName }) => roomName).sort()).toEqual(
    ['Glavna spalnica', 'Guest Room', 'Sauna', 'Spalnica 2', 'Studio', 'Veža'].sort(),
  )
  expect(sent.find(({ roomName }) => roomName === 'Sauna')).toEqual({
    roomName: 'Sauna',
    icon: 'home',
    areaId: 'attic',
  })
})

test('a late response doesn’t change the next dialog', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/settings/devices')
  const dialog = page.getByRole('dialog', { name: 'Add Area' })
  const name = dialog.getByLabel('Area Name')
  await add(page, 'Area')
  await name.fill('Basement')
  // `hold` keeps back the answer until the returned function is called, so the dialog can be
  // cancelled while its request is still open.
  const answer = hub.faults.hold('POST /areas')
  await dialog.getByRole('button', { name: 'Create Area' }).click()
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  await expect(dialog).toBeHidden()
  await add(page, 'Area')
  await name.fill('Orchard')
  // The answer for "Basement" arrives while "Orchard" is typed in the next dialog, and must
  // neither close nor empty it.
  answer()
  await expect.poll(() => hub.home.areas.map(({ areaName }) => areaName)).toContain('Basement')
  // "Basement" has been stored by now, so this error meets the request for "Orchard". The error
  // has no text of its own, so the dialog shows its general message.
  hub.faults.fail('POST /areas', 409, {})
  await dialog.getByRole('button', { name: 'Create Area' }).click()
  await expect(dialog.getByText('Failed to create area', { exact: true })).toBeVisible()
  await dialog.getByRole('button', { name: 'Create Area' }).click()
  await expect(dialog).toBeHidden()
  expect(hub.home.areas.at(-1)).toMatchObject({ areaName: 'Orchard', parentAreaId: null })
})

test('an area can be moved below another one, unless it contains areas itself', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/settings/devices')
  const dialog = page.getByRole('dialog', { name: 'Edit Area' })
  const parent = dialog.getByRole('combobox', { name: 'Parent Area' })
  await page.getByRole('button', { name: 'Edit Area Garden' }).click()
  await expect(parent).toBeDisabled()
  await expect(dialog).toContainText('Cannot move area with children to another parent.')
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  await expect(dialog).toBeHidden()

  await page.getByRole('button', { name: 'Edit Area Pool' }).click()
  await parent.click()
  // The list is compared in full and in order, so it also shows that "Pool" isn't offered as its
  // own parent.
  await expect(page.getByRole('option')).toHaveText([
    'None (Root Level)',
    'Ground Floor',
    'Upper Floor',
    'Attic',
    'Garden',
  ])
  await page.getByRole('option', { name: 'None (Root Level)' }).click()
  await dialog.getByRole('button', { name: 'Save Changes' }).click()
  await expect(dialog).toBeHidden()
  // The root level is sent as an explicit null, together with the unchanged name and icon.
  expect(hub.journal.of('PUT /areas/pool-area').map(({ body }) => body)).toEqual([
    { areaName: 'Pool', icon: 'pool', parentAreaId: null },
  ])
})
