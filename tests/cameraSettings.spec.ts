/*
 * Tests the settings of cameras and streaming and the live view of one camera, from adding a
 * camera to deleting its recordings. Each test signs in and works through the page, while the
 * state of the hub is prepared in `hub.home` or replaced by faults that return a chosen answer.
 * The journal then shows what the page really sent, which matters most for passwords and for
 * fields the page doesn't display. Prepared state and faults have to be in place before the page
 * requests the data.
 */
import type { Page } from '@playwright/test'
import { expect, signIn, test } from './hub'

/**
 * Finds a camera's entry by a part of its text. After a camera is renamed, its old name no longer
 * finds it.
 */
const card = (page: Page, name: string) =>
  page.getByRole('main').getByRole('listitem').filter({ hasText: name })
/**
 * Looks only inside the question, because buttons such as 'Delete' also exist on the page behind
 * it.
 */
const answer = (page: Page, name: string) =>
  page.getByRole('alertdialog').getByRole('button', { name }).click()

test('in a home without cameras they can be enabled, and one is found on the network', async ({
  page,
  hub,
}) => {
  // These are the hub's own arrays, so they are emptied in place. Assigning new arrays to these
  // names would leave the hub unchanged.
  const { integrations, cameras } = hub.home
  // The cameras must be among the integrations here. For a missing entry `findIndex` returns -1,
  // and `splice` would then remove the last one.
  integrations.splice(
    integrations.findIndex(({ id }) => id === 'cameras'),
    1,
  )
  cameras.length = 0
  await signIn(page, hub)
  await page.goto('/settings/cameras')
  hub.faults.fail('POST /integrations', 500, { error: 'The hub is busy' })
  const enable = page.getByRole('button', { name: 'Enable Cameras' })
  await enable.click()
  await expect(page.getByText('The hub is busy')).toBeVisible()
  // The hub enables the cameras, but its response is lost. The page then notices that they are
  // enabled.
  hub.faults.lose('POST /integrations')
  await enable.click()
  await expect(page.getByText('No Cameras Added')).toBeVisible()

  await page.getByRole('button', { name: 'Discover Cameras' }).click()
  const found = page.getByRole('dialog', { name: 'Discovered Cameras' })
  // Several cameras may be found, so this one is chosen by its address. The same address must
  // appear on the saved card, although the test never types it.
  const stubborn = found.getByRole('listitem').filter({ hasText: '192.168.1.78:8080' })
  await stubborn.getByRole('button', { name: 'Add' }).click()
  await expect(found).toBeHidden()
  const dialog = page.getByRole('dialog', { name: 'Add Camera' })
  await dialog.getByLabel('Camera Name').fill('Gate')
  // The first attempt is made without a password, so the refusal must leave the dialog open with
  // the name that was typed.
  await dialog.getByRole('button', { name: 'Save Camera' }).click()
  await expect(dialog.getByText('The camera refuses this name and password')).toBeVisible()
  await dialog.getByLabel('Password', { exact: true }).fill('OB2-11402')
  await dialog.getByRole('button', { name: 'Test Connection' }).click()
  await expect(dialog.getByText('Camera is compatible')).toBeVisible()
  await dialog.getByRole('button', { name: 'Save Camera' }).click()
  await expect(card(page, 'Gate')).toContainText('192.168.1.78:8080')
})

test('a camera is edited without entering its password again, and deleted', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/settings/cameras')
  await card(page, 'Front Door').getByRole('button', { name: 'Edit camera' }).click()
  const dialog = page.getByRole('dialog', { name: 'Edit Camera' })
  // The form doesn't show a stored password. An empty field here means that it stays as it is,
  // which is why the camera can be saved below without one.
  await expect(dialog.getByLabel('Password', { exact: true })).toHaveValue('')
  await expect(dialog.getByText('Registered · sip:doorbell@192.168.1.71:5060')).toBeVisible()
  await dialog.getByLabel('Camera Name').fill('Porch')
  // The intercom settings are saved by a request of their own. When just that one fails, the
  // message must say which part was not saved, and the dialog stays open for another attempt.
  hub.faults.fail('PATCH /intercom/cameras/front-door-camera/sip', 500, { error: 'No exchange' })
  const save = dialog.getByRole('button', { name: 'Save Camera' })
  await save.click()
  await expect(dialog.getByText('its intercom settings were not: No exchange')).toBeVisible()
  await save.click()
  await expect(dialog).toBeHidden()
  await expect(card(page, 'Porch')).toBeVisible()

  // A secret camera can't be made public without the PIN.
  const nursery = card(page, 'Nursery')
  // The nursery camera is secret and still locked, so its recordings can't be opened either.
  await expect(nursery.getByRole('button', { name: 'Recordings' })).toBeDisabled()
  await nursery.getByRole('button', { name: 'Edit camera' }).click()
  await expect(dialog.getByRole('switch', { name: /Secret Camera/ })).toBeDisabled()
  await page.keyboard.press('Escape')

  hub.faults.fail('DELETE /cameras/garage-camera', 500, { error: 'It is recording' })
  const remove = card(page, 'Garage').getByRole('button', { name: 'Delete camera' })
  await remove.click()
  await answer(page, 'Delete')
  await expect(page.getByText('Garage could not be deleted: It is recording')).toBeVisible()
  // The first deletion failed, so the card is still there and its button must work again.
  await remove.click()
  await answer(page, 'Delete')
  await expect(card(page, 'Garage')).toBeHidden()
})

test('if the hub returns a camera’s password, the form hides it and sends it back unchanged', async ({
  page,
  hub,
}) => {
  // The password is added to a copy, so the hub's own camera stays as it was.
  const camera = { ...hub.home.cameras[0]!, password: 'kept by the hub' }
  // With status 200 this fault is an ordinary answer that replaces the real one, here without end.
  // The page therefore keeps listing this one camera under its old name, even after it has been
  // saved.
  hub.faults.fail('GET /integrations/cameras/cameras', 200, [camera], Infinity)
  await signIn(page, hub)
  await page.goto('/settings/cameras')
  // No card is needed to find the button, because the replaced list has a single camera.
  await page.getByRole('button', { name: 'Edit camera' }).click()
  const dialog = page.getByRole('dialog', { name: 'Edit Camera' })
  const password = dialog.getByLabel('Password', { exact: true })
  await expect(password).toHaveValue('')
  await dialog.getByRole('button', { name: 'Test Connection' }).click()
  await expect(dialog.getByText('Camera is compatible')).toBeVisible()
  const [tested] = hub.journal.of('POST /integrations/cameras/cameras/test')
  // The field was empty, yet the test of the connection must use the password that the hub
  // returned.
  expect(tested!.body).toMatchObject({ password: 'kept by the hub' })

  const save = dialog.getByRole('button', { name: 'Save Camera' })
  await dialog.getByLabel('Camera Name').fill('Porch')
  await save.click()
  await expect(dialog).toBeHidden()
  await page.getByRole('button', { name: 'Edit camera' }).click()
  await password.fill('a new one')
  await save.click()
  await expect(dialog).toBeHidden()
  const saved = hub.journal.of(`PUT /cameras/${camera.cameraId}`).map(({ body }) => body)
  // The arrays must have the same length and order, while each body may have more fields than
  // listed. The first save left the password alone and the second changed it.
  expect(saved).toMatchObject([
    { name: 'Porch', password: 'kept by the hub' },
    { password: 'a new one' },
  ])
})

test('recordings are played, saved and deleted', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/settings/cameras')
  await card(page, 'Front Door').getByRole('button', { name: 'Recordings' }).click()
  const dialog = page.getByRole('dialog', { name: 'Recordings — Front Door' })
  // This means whichever recording is first at that moment. After a deletion it would be the next
  // one, so the deleted one is recognised by its text instead.
  const first = dialog.getByRole('listitem').first()
  await first.getByRole('button', { name: /^Play/ }).click()
  const time = () =>
    dialog.locator('video').evaluate((video: HTMLVideoElement) => video.currentTime)
  // The time moves on only if the video really plays. A player that just opened would stay at 0.
  await expect.poll(time).toBeGreaterThan(0.1)

  // The wait starts before the click, so a quick download isn't missed.
  const download = page.waitForEvent('download')
  await first.getByRole('button', { name: 'Download snapshot' }).click()
  // A name such as 'snapshot_Front Door_2027-04-03T10-15-30-123Z.jpg' matches: the time has
  // hyphens instead of colons and ends in milliseconds.
  expect((await download).suggestedFilename()).toMatch(/^snapshot_Front Door_[\dT-]+-\d{3}Z\.jpg$/)

  const event = (await first.getByText(/^Event/).textContent())!.trim()
  // Proves that the text can be found before the deletion. Otherwise a count of 0 afterwards would
  // mean nothing.
  await expect(dialog.getByText(event)).not.toHaveCount(0)
  await first.getByRole('button', { name: 'Delete' }).click()
  await answer(page, 'Delete')
  await expect(dialog.getByText(event)).toHaveCount(0)
  await dialog.getByRole('button', { name: 'Delete All' }).click()
  await answer(page, 'Delete All')
  await expect(dialog.getByText('No recordings found for selected period')).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(card(page, 'Front Door')).toContainText('0 GB')
})

test('text typed into the camera settings stays when the switch beside it is used', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  hub.faults.fail('GET /integrations/cameras/camera-settings', 409, { error: 'It is starting' })
  await page.goto('/settings/cameras')
  await page.getByRole('tab', { name: 'Settings' }).click()
  const save = page.getByRole('button', { name: 'Save Camera Settings' })
  // While the stored settings are unknown there is nothing sensible to save, so the button stays
  // disabled until they have been loaded.
  await expect(save).toBeDisabled()
  await page.getByRole('button', { name: 'Try again' }).click()
  const retention = page.getByLabel('Recording Retention (days)')
  await retention.fill('14')
  await page.getByRole('switch', { name: 'Enabled' }).click()
  // The switch saves at once, by itself. The test waits for its request, because the reply must
  // not overwrite the 14 days that were typed but not saved yet.
  await expect.poll(() => hub.journal.of('PUT /integrations/cameras')).toHaveLength(1)
  await save.click()
  await expect(page.getByText('Camera settings saved successfully')).toBeVisible()
  await expect(page.getByText('(Disabled)')).toBeVisible()
  await expect(retention).toHaveValue('14')
})

test('changed camera settings apply at once, also on the other tab', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/settings/cameras')
  const settings = page.getByRole('tab', { name: 'Settings' })
  const cameras = page.getByRole('tab', { name: 'Cameras' })
  await settings.click()
  const enabled = page.getByRole('switch', { name: 'Enabled' })
  // The wait for the response starts before the click, or a fast answer would be missed.
  const taken = page.waitForResponse((response) => response.request().method() === 'PUT')
  await enabled.click()
  await taken
  // The switch can be used again once its change has been saved. Only then does the test change
  // tabs, which shows that the new state is kept.
  await expect(enabled).toBeEnabled()
  await cameras.click()
  await settings.click()
  await expect(enabled).not.toBeChecked()

  // Enter saves while the field still has the focus.
  const userName = page.getByLabel('Default Camera Username')
  await userName.fill('viewer')
  await userName.press('Enter')
  await expect(page.getByText('Camera settings saved successfully')).toBeVisible()
  await cameras.click()
  await page.getByRole('button', { name: 'Add Camera' }).click()
  // The form for a new camera must start with the name saved a moment ago, without a reload of the
  // page.
  await expect(page.getByRole('dialog').getByLabel('Username')).toHaveValue('viewer')
})

test('saving a camera asks before it drops stream settings that weren’t applied', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/settings/cameras')
  await card(page, 'Front Door').getByRole('button', { name: 'Edit camera' }).click()
  const dialog = page.getByRole('dialog', { name: 'Edit Camera' })
  await dialog.getByRole('button', { name: 'Stream Settings' }).click()
  // The new transport is chosen but not applied, so saving the camera at this point would lose it.
  await dialog.getByLabel('RTSP Transport').click()
  await page.getByRole('option', { name: /^TCP/ }).click()
  const save = dialog.getByRole('button', { name: 'Save Camera' })
  await save.click()
  await expect(page.getByRole('alertdialog')).toContainText('have not been applied yet')
  await answer(page, 'Cancel')
  // Cancel must stop the save before anything is sent.
  expect(hub.journal.of('PUT /cameras/front-door-camera')).toEqual([])

  await dialog.getByRole('button', { name: 'Apply Stream Settings' }).click()
  await expect(dialog.getByText('Stream settings applied.')).toBeVisible()
  // After the settings were applied, the dialog closes without another question.
  await save.click()
  await expect(dialog).toBeHidden()
})

test('saving the streaming settings keeps fields that the page doesn’t know', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  // The page has no field for `codec`, so it stands for settings that this page doesn't know.
  const stored = { maxBitrate: 2000, codec: 'h265' }
  hub.faults.fail('GET /settings/streaming', 200, stored, Infinity)
  await page.goto('/settings/streaming')
  const bitrate = page.getByLabel('Max Bitrate (kbps)', { exact: false }).first()
  await expect(bitrate).toHaveValue('2000')
  const save = page.getByRole('button', { name: 'Save Settings' })
  const sent = () => hub.journal.of('PUT /settings/streaming').map(({ body }) => body)
  // 550 is above 500 but not a whole step of 100 from it. The form must refuse it itself, without
  // a request to the hub.
  await bitrate.fill('550')
  await save.click()
  await expect(page.getByText('Use steps of 100, starting from 500')).toBeVisible()
  expect(sent()).toEqual([])
  await page.getByRole('button', { name: 'High (6 Mbps)' }).click()
  await save.click()
  await expect(page.getByText('Settings saved successfully')).toBeVisible()
  // The bitrate comes from the button, `codec` is passed on from the stored settings, and
  // `mergeWindow`, which was not stored, is filled in by the page.
  expect(sent().at(-1)).toMatchObject({ maxBitrate: 6000, codec: 'h265', mergeWindow: 180 })

  await page.getByRole('button', { name: 'Reset to Defaults' }).click()
  await answer(page, 'Reset')
  await expect(bitrate).toHaveValue('4000')
  // Resetting changes just the form. There is still one request, the one from before, until Save
  // is clicked.
  expect(sent()).toHaveLength(1)
  await save.click()
  await expect.poll(sent).toHaveLength(2)
  // After a reset, the field that the page doesn't know must be gone as well, unlike in the first
  // save.
  expect(sent().at(-1)).not.toHaveProperty('codec')
})

test('one camera fills the screen, unless it is secret or unknown', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/cameras/front-door-camera/live')
  await expect(page.getByText('LIVE')).toBeVisible()
  await page.getByRole('main').getByRole('button', { name: 'Front Door' }).click()
  await expect(page.getByRole('dialog', { name: 'Front Door' })).toBeVisible()
  // The nursery camera is secret, so its address leads to a request to unlock instead of the
  // picture.
  await page.goto('/cameras/nursery-camera/live')
  await expect(page.getByText('Unlock the secret cameras')).toBeVisible()
  // No camera has this name. The page must offer a way out, and the link must lead away from the
  // live view.
  await page.goto('/cameras/attic/live')
  await page.getByRole('link', { name: 'Return via Dashboard' }).click()
  await expect(page).not.toHaveURL(/live/)
})
