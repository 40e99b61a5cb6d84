/*
 * Runs the dialog that adds a device, both from the settings page and from a room's page, against
 * the `hub` fixture. Each test signs in, fills in the form by its visible labels, and then checks
 * what the page shows as well as what the hub holds: `hub.journal` has the requests, `hub.home`
 * the resulting devices and cameras. `hub.faults` holds up or loses a response, so it has to be
 * set before the click that sends the request.
 */
import type { Page } from '@playwright/test'
import { expect, signIn, test } from './hub'

/**
 * Works only where 'Add' opens a menu; on a room's page the dialog has its own button. The
 * returned locator is looked up anew at each use, so it can still be used to check that the dialog
 * has closed.
 */
async function openWizard(page: Page, integration: string) {
  await page.getByRole('button', { name: 'Add', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Add Device' }).click()
  const dialog = page.getByRole('dialog')
  await expect(dialog).toContainText('Step 1 of 2')
  await expect(dialog.getByRole('button', { name: 'Next' })).toBeDisabled()
  await dialog.getByText(integration, { exact: true }).click()
  await dialog.getByRole('button', { name: 'Next' }).click()
  await expect(dialog).toContainText('Step 2 of 2')
  return dialog
}

test('a camera is tested and added, and an error from the hub leaves the form as it was', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/settings/devices')
  const dialog = await openWizard(page, 'Cameras')
  const save = dialog.getByRole('button', { name: 'Save Camera' })
  await expect(save).toBeDisabled()
  await dialog.getByLabel('Camera Name').fill('Back Door')
  await dialog.getByLabel('Hostname/IP').fill('camera.example')
  await expect(dialog.getByText('Preview: http://camera.example:80')).toBeVisible()
  await dialog.getByRole('button', { name: 'Test Connection' }).click()
  await expect(dialog.getByText('No camera answers at camera.example')).toBeVisible()

  // The name isn't filled in again: 'Back Door' in the request body below proves that the failed
  // connection test left it in the form.
  await dialog.getByLabel('Hostname/IP').fill('192.168.1.80')
  await dialog.getByLabel('Password', { exact: true }).fill('lens')
  // Detection is clicked twice, with recording in between. The body below expects false for
  // detection but true for recording, so the last click must not reset recording too.
  await dialog.getByRole('switch', { name: 'Motion Detection' }).click()
  await dialog.getByRole('switch', { name: 'Motion Recording' }).click()
  await dialog.getByRole('switch', { name: 'Motion Detection' }).click()
  // Without the hold, the dialog could close before the next check sees the locked form.
  const answer = hub.faults.hold('POST /integrations/cameras/cameras')
  await save.click()
  await expect(dialog.getByLabel('Camera Name')).not.toBeEditable()
  answer()
  await expect(dialog).toBeHidden()
  // `toEqual` fails on an additional field, so a new form field has to be listed here as well. The
  // test never enters the port or the user name: 80 and 'admin' are what the form sends by itself.
  expect(hub.journal.of('POST /integrations/cameras/cameras').at(-1)!.body).toEqual({
    name: 'Back Door',
    hostname: '192.168.1.80',
    port: 80,
    use_https: false,
    username: 'admin',
    password: 'lens',
    motion_event_merge_window_seconds: 60,
    motionDetectionEnabled: false,
    motionRecordingEnabled: true,
    secret: false,
  })
  const roomless = page.getByRole('list', { name: 'Devices: No Room' })
  await roomless.scrollIntoViewIfNeeded()
  await expect(roomless.getByRole('listitem').filter({ hasText: 'Back Door' })).toBeVisible()
})

test('a wired device that is added on a room’s page is put into that room', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/rooms/hall')
  await page.getByRole('button', { name: 'Add Device' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByText('House Wiring').click()
  await dialog.getByRole('button', { name: 'Next' }).click()
  await dialog.getByRole('button', { name: 'Create Device' }).click()
  // The role 'dialog' doesn't match an 'alertdialog', so `dialog` still means the form behind the
  // message.
  await expect(page.getByRole('alertdialog')).toContainText('Device name is required')
  await page.getByRole('button', { name: 'OK' }).click()

  // The test never picks a room. The form takes it from the page, and the `roomId` at the end
  // depends on that.
  await expect(dialog.getByLabel('Room', { exact: true })).toContainText('Hall')
  await dialog.getByLabel('Device Type').click()
  await page.getByRole('option', { name: 'Switched Socket' }).click()
  await dialog.getByLabel('Device Name').fill('Hall Socket')
  const control = dialog
    .getByRole('group', { name: /Control/ })
    .first()
    .getByRole('combobox')
  await control.fill('1/0/1')
  await page.getByRole('option').first().click()
  // The hub adds the device, but its response is lost. The second click must not add another one.
  hub.faults.lose('POST /devices')
  await dialog.getByRole('button', { name: 'Create Device' }).click()
  await expect(page.getByRole('alertdialog')).toContainText('Failed to save device')
  await page.getByRole('button', { name: 'OK' }).click()
  await dialog.getByRole('button', { name: 'Create Device' }).click()
  await expect(dialog).toBeHidden()
  // `filter` rather than `find`, because comparing with an array also checks its length: a second
  // 'Hall Socket' from the repeated click would fail here.
  const added = hub.home.devices.filter(({ deviceName }) => deviceName === 'Hall Socket')
  expect(added).toMatchObject([{ roomId: 'hall', integrationId: 'knx', deviceType: 'switch' }])
})

test('the wizard adds a Matter device and closes by itself', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/settings/devices')
  const dialog = await openWizard(page, 'Matter')
  await dialog.getByRole('button', { name: "Yes, it's already in another controller" }).click()
  await dialog.getByLabel('Setup / Pairing Code').fill('47315896')
  await dialog.getByRole('button', { name: 'Add Device' }).click()
  await expect(dialog).toBeHidden()
  const [commissioning] = hub.journal.of('POST /integrations/matter/matter/commission')
  expect(commissioning).toMatchObject({ status: 200, body: { pairingCode: '47315896' } })
})

test('a camera or Matter device added on a room’s page is put into that room, or an error is shown', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/rooms/hall')
  const dialog = page.getByRole('dialog')
  async function choose(integration: string) {
    await page.getByRole('button', { name: 'Add Device' }).click()
    await dialog.getByText(integration, { exact: true }).click()
    await dialog.getByRole('button', { name: 'Next' }).click()
  }
  // With `isLost`, the first save reaches the hub but its response doesn't come back. The switch
  // is then changed before the second save, so that the two attempts differ.
  async function addCamera(name: string, isLost = false) {
    await choose('Cameras')
    await dialog.getByLabel('Camera Name').fill(name)
    await dialog.getByLabel('Hostname/IP').fill('192.168.1.80')
    await dialog.getByLabel('Password', { exact: true }).fill('lens')
    const save = dialog.getByRole('button', { name: 'Save Camera' })
    if (isLost) {
      hub.faults.lose('POST /integrations/cameras/cameras')
      await save.click()
      await expect(dialog.getByText('Failed to save camera.')).toBeVisible()
      await dialog.getByRole('switch', { name: /Secret Camera/ }).click()
    }
    await save.click()
    await expect(dialog).toBeHidden()
  }
  // Reads the hub's current state at each call and gives undefined while there is no such device,
  // so it can be polled.
  const roomOf = (name: string) =>
    hub.home.devices.find(({ deviceName }) => deviceName === name)?.roomId

  await addCamera('Hall Camera', true)
  await expect(page.getByRole('main').getByText('Hall Camera').first()).toBeVisible()
  expect(roomOf('Hall Camera')).toBe('hall')
  const added = hub.home.cameras.filter(({ cameraName }) => cameraName === 'Hall Camera')
  // One entry with `secret: true` means that the second save changed the existing camera, instead
  // of adding another or keeping the first values.
  expect(added).toMatchObject([{ secret: true }])

  await choose('Matter')
  await dialog.getByRole('button', { name: "Yes, it's already in another controller" }).click()
  await dialog.getByLabel('Setup / Pairing Code').fill('47315896')
  const answer = hub.faults.hold('POST /integrations/matter/matter/commission')
  await dialog.getByRole('button', { name: 'Add Device' }).click()
  // The device is put into the room even if the dialog is closed before the hub has responded.
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  answer()
  // The closed dialog leaves nothing on the page to wait for, so the hub is asked repeatedly.
  await expect.poll(() => roomOf('Terrace Door Contact')).toBe('hall')

  // Set only now, so that the earlier additions reach the hub. `*` doesn't match a slash: a
  // request for one device gets the 404, while the camera's own request still goes through.
  // `addCamera` therefore still sees the dialog close, and the error has to appear outside it.
  await page.route('**/api/devices/*', (route) =>
    route.fulfill({ status: 404, json: { error: 'Room not found' } }),
  )
  await addCamera('Stair Camera')
  await expect(page.getByText('not to this room: Room not found')).toBeVisible()
})
