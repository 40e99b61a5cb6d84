/*
 * Drives the device settings dialog in a real browser and checks both what the user sees and what
 * the hub holds afterwards. The tests open the dialog for one device, act on it through accessible
 * roles and labels, and then compare the page with `hub.home` and with the requests in
 * `hub.journal`. Failures are staged through `hub.faults`, which has to be set before the click
 * that sends the request. Several tests change the home in place and put it back at the end, so
 * these last lines belong to the test as much as its checks.
 */
import type { Locator } from '@playwright/test'
import type { RunningHub } from '../hub/server'
import { expect, test } from './hub'
import { openDeviceSettings } from './openDeviceSettings'

/**
 * Returns the hub's own object, not a copy, so a change to the result changes the home itself. The
 * `!` hides a missing device from the type checker only: with an unknown ID the test fails later,
 * where a property is read.
 */
const deviceIn = (hub: RunningHub, id: string) => hub.home.devices.find((item) => item.id === id)!

/**
 * Links the status of a value to a group address, but doesn't save it. Tab makes the field accept
 * the typed address, and the text then grows from "1/0/1" to "1/0/1 - " and a name, which shows
 * that the address was recognized. The field is returned so that callers can check when it gets
 * locked or disappears.
 */
async function linkStatus(dialog: Locator) {
  await dialog.getByRole('button', { name: 'Link to source' }).click()
  const source = dialog.getByRole('group', { name: 'Status source' }).getByRole('combobox')
  await source.fill('1/0/1')
  await source.press('Tab')
  await expect(source).toHaveValue(/^1\/0\/1 - /)
  return source
}

test('a lamp is renamed and moved to another room, and an error keeps what was typed', async ({
  page,
  hub,
}) => {
  const dialog = await openDeviceSettings(page, hub, 'worktop')
  const name = dialog.getByLabel('Device Name')
  // A name of blanks only must count as empty, so a single space is typed instead of clearing the
  // field.
  await name.fill(' ')
  await dialog.getByRole('button', { name: 'Save Changes' }).click()
  await expect(page.getByRole('alertdialog')).toContainText('Device name is required')
  await page.getByRole('button', { name: 'OK' }).click()
  // The name is checked in the page: the hub must not have received any request for it.
  expect(hub.journal.of('PATCH /devices/worktop')).toEqual([])

  await name.fill('Counter Lights')
  await dialog.getByLabel('Room').click()
  await page.getByRole('option', { name: 'Dining Room' }).click()
  // The fault is used up by one request. The same click succeeds below without any further setup,
  // and so proves that the form still holds both changes.
  hub.faults.fail('PATCH /devices/worktop', 403, { error: 'You are not allowed to do this' })
  await dialog.getByRole('button', { name: 'Save Changes' }).click()
  await expect(page.getByRole('alertdialog')).toContainText('You are not allowed to do this')
  await page.getByRole('button', { name: 'OK' }).click()
  await expect(name).toHaveValue('Counter Lights')

  await dialog.getByRole('button', { name: 'Save Changes' }).click()
  await expect(dialog).toBeHidden()
  // The search text is the new room and the button has the new name, so this one search confirms
  // both changes.
  await page.getByPlaceholder('Search devices...').fill('dining room')
  await expect(page.getByRole('button', { name: 'Counter Lights' })).toBeVisible()
  // Restores the name and the room, because the changes were made in the home that `deviceIn`
  // reads, and other tests look for this lamp under its ID and room.
  Object.assign(deviceIn(hub, 'worktop'), { deviceName: 'Worktop Lights', roomId: 'kitchen' })
})

test('incomplete data from the hub doesn’t break the settings form', async ({ page, hub }) => {
  const device = deviceIn(hub, 'worktop')
  // JSON has no `undefined`, so a value that is sent this way arrives without its `deviceId`.
  const values = device.values.map((value) => ({ ...value, deviceId: undefined }))
  // A fault can also replace a successful answer: with status 200 the page takes the damaged body
  // for real data.
  hub.faults.fail('GET /devices/worktop', 200, { ...device, values }, 9)
  const { deviceClass } = hub.home.deviceClasses.find(
    (item) => item.deviceClass.classId === device.deviceType,
  )!
  // Here `values` is a text where a list belongs, and `settings` is empty. The dialog has to treat
  // this as a class without values, hence "0 value(s)" below.
  const broken = { ...deviceClass, settings: {}, values: 'none' }
  hub.faults.fail(`GET /device-classes/${device.deviceType}`, 200, broken, 9)
  const dialog = await openDeviceSettings(page, hub, 'worktop')
  await expect(dialog).toContainText('0 value(s)')
  // The values are changed in the hub while the dialog stays open, so the article must follow live
  // updates even though its value came without a device ID. Both states are tried, because one of
  // them could be on display already.
  for (const isOn of [false, true]) {
    hub.home.setValue('worktop', 'on_off', isOn)
    await expect(dialog.getByRole('article')).toContainText(isOn ? '✓ On' : 'Off')
  }
})

test('changing a setting of a blind keeps both addresses of its position', async ({
  page,
  hub,
}) => {
  const settings = await openDeviceSettings(page, hub, 'living-blinds')
  // Reads the control and the status address, in this order. `inputValue` doesn't wait for a text
  // to appear, so each field is first awaited until it shows an address with its name. Otherwise
  // two empty fields could be compared with each other and the test would pass for nothing.
  const addresses = async (dialog: Locator) => {
    const cells = ['Position Control', 'Position Status'].map((name) =>
      dialog.getByRole('group', { name }).getByRole('combobox'),
    )
    for (const cell of cells) await expect(cell).toHaveValue(/^\d+\/\d+\/\d+ - /)
    return Promise.all(cells.map((cell) => cell.inputValue()))
  }
  const before = await addresses(settings)
  // The wait starts before the field is filled, because a quick response could otherwise arrive
  // unnoticed. Saving before this response would not test what the newly resolved class does to
  // the addresses.
  const resolved = page.waitForResponse(/device-classes\/shade_tilt\?.*55/)
  await settings.getByLabel('Travel Time').fill('55')
  await resolved
  await settings.getByRole('button', { name: 'Save Changes' }).click()
  await expect(settings).toBeHidden()

  // The dialog is opened afresh, so the travel time and the addresses come from what was saved and
  // not from the old form.
  const again = await openDeviceSettings(page, hub, 'living-blinds')
  await expect(again.getByLabel('Travel Time')).toHaveValue('55')
  expect(await addresses(again)).toEqual(before)
})

test('a typed group address is accepted when its field loses the focus, but not after Escape', async ({
  page,
  hub,
}) => {
  const dialog = await openDeviceSettings(page, hub, 'living-blinds')
  const cell = (name: string) => dialog.getByRole('group', { name }).getByRole('combobox')
  const control = cell('Position Control')
  // Matches an address that the form has recognized, such as "1/0/1 - Blind". A bare "1/0/1"
  // doesn't match.
  const chosen = /^\d+\/\d+\/\d+ - /
  await expect(control).toHaveValue(chosen)
  const before = await control.inputValue()
  const other = await cell('Position Status').inputValue()
  // Takes the part before the name: "1/0/1 - Blind" becomes "1/0/1". This is an address that the
  // form is known to accept.
  const address = other.split(' - ')[0]!

  await control.fill(address)
  await control.press('Escape')
  await expect(control).toHaveValue(before)
  // The extra digit makes another address, for example "1/0/10" from "1/0/1". The form isn't
  // expected to know it, so leaving the field must bring back the old choice.
  await control.fill(`${address}0`)
  await control.press('Tab')
  await expect(control).toHaveValue(before)
  await control.fill(address)
  await control.press('Tab')
  // Typing the bare address has to give the same text as the status field, including the name.
  await expect(control).toHaveValue(other)
  await dialog.getByRole('button', { name: 'Save Changes' }).click()
  await expect(dialog).toBeHidden()
  // Looks at the hub's data, since the field could show the new address without having saved it.
  const { controlKnx } = deviceIn(hub, 'living-blinds').values[0]!
  expect(controlKnx).toMatchObject({ groupAddress: address })
})

test('the dialog stays open if the hub refuses to delete the device, and closes once it is deleted', async ({
  page,
  hub,
}) => {
  // Keeps the object itself, because it can't be found by its ID any more once the hub has deleted
  // it.
  const fridge = deviceIn(hub, 'summer-fridge')
  const dialog = await openDeviceSettings(page, hub, fridge.id)
  // Deleting takes two clicks, the second one in a confirmation. That button needs `exact`, since
  // "Delete" alone would also match "Delete Device".
  const remove = async () => {
    await dialog.getByRole('button', { name: 'Delete Device' }).click()
    await page.getByRole('button', { name: 'Delete', exact: true }).click()
  }
  hub.faults.fail('DELETE /devices/summer-fridge', 409, { error: 'A scene needs it' })
  await remove()
  await expect(page.getByRole('alertdialog')).toContainText('A scene needs it')
  await page.getByRole('button', { name: 'OK' }).click()
  await remove()
  await expect(dialog).toBeHidden()
  await page.getByPlaceholder('Search devices...').fill('Summer Kitchen')
  await expect(page.getByText('No devices found')).toBeVisible()
  // Puts the device back for later users of this home. It is now the last in the list, whatever
  // its place was before.
  hub.home.devices.push(fridge)
})

test('the dialog shows that the links are gone if the response to recreating the values got lost', async ({
  page,
  hub,
}) => {
  const device = deviceIn(hub, 'hall-light')
  // Keeps the values from before. They serve as the expected result for the automation keys, and
  // are put back at the end.
  const { values } = device
  const dialog = await openDeviceSettings(page, hub, device.id)
  const address = dialog.getByRole('article').getByRole('combobox').first()
  await expect(address).toHaveValue(/^1\//)
  // The hub does the work here and only its answer is missing. The dialog can't conclude from the
  // error that nothing has changed, and has to show the hub's present state.
  hub.faults.lose('POST /devices/hall-light/reinit-values')
  await dialog.getByRole('button', { name: 'Recreate Form Definition' }).click()
  await page.getByRole('button', { name: 'Recreate', exact: true }).click()
  await expect(address).toHaveValue('')
  // Values with a double underscore in their key have to survive the recreation unchanged, while
  // the link in the form is lost.
  const automationKeys = ({ valueKey }: { valueKey: string }) => valueKey.includes('__')
  expect(device.values.filter(automationKeys)).toEqual(values.filter(automationKeys))
  device.values = values
})

test('status pictures stay visible if the hub refuses to delete them', async ({ page, hub }) => {
  const dialog = await openDeviceSettings(page, hub, 'bedroom-shutter')
  const pictures = dialog.getByRole('listitem').filter({ hasText: 'Position ≤' })
  await expect(pictures).toHaveCount(4)
  await expect(dialog.getByText('Default thumbnail = open (0%).')).toBeVisible()
  hub.faults.fail('DELETE /devices/bedroom-shutter/status-thumbnail/0', 403, { error: 'Not now' })
  await pictures.first().getByRole('button', { name: 'Remove' }).click()
  // The message has to be awaited before the pictures are counted again. Four pictures are also
  // there before the hub has answered, so an earlier count would prove nothing.
  await expect(dialog.getByText('Status thumbnail delete failed: Not now')).toBeVisible()
  await expect(pictures).toHaveCount(4)
})

test('on a phone with its keyboard open, the whole dialog can be reached', async ({
  browser,
  hub,
}) => {
  // Touch support is fixed when a browser context is created, so the test opens a page of its own,
  // and has to close it too.
  const page = await browser.newPage({
    baseURL: hub.url,
    hasTouch: true,
    viewport: { width: 390, height: 844 },
  })
  const dialog = await openDeviceSettings(page, hub, 'worktop')
  await dialog.getByRole('button', { name: 'Add Value' }).tap()
  // Shrinks the window from 844 to 420 pixels, as if a keyboard covered the lower half. The value
  // form is opened before, so that its "Display Name" has to be reached in the small window.
  await page.setViewportSize({ width: 390, height: 420 })
  for (const label of ['Device Name', 'Display Name']) {
    const field = dialog.getByLabel(label)
    await field.tap()
    await expect(field).toBeFocused()
    // A ratio of 1 demands that the whole field is visible, not just an edge of it.
    await expect(field).toBeInViewport({ ratio: 1 })
    await expect(dialog.getByRole('button', { name: 'Save Changes' })).toBeInViewport({ ratio: 1 })
  }
  // Measures how much of the content sticks out of the panel. Content of 500 pixels in a panel of
  // 420 would give 80, and [0, 0] means that nothing is cut off in either direction.
  const hidden = await dialog.evaluate((panel) => [
    panel.scrollWidth - panel.clientWidth,
    panel.scrollHeight - panel.clientHeight,
  ])
  expect(hidden).toEqual([0, 0])
  await page.close()
})

test('linking the status of a value keeps the control link that another user has set meanwhile', async ({
  page,
  hub,
}) => {
  // This is the hub's own list, so the value that is added further down can be read from its end.
  const { values } = deviceIn(hub, 'worktop')
  const dialog = await openDeviceSettings(page, hub, 'worktop')
  await dialog.getByRole('button', { name: 'Add Value' }).click()
  await dialog.getByLabel('Value Key').fill('power')
  await dialog.getByLabel('Display Name').fill('Power')
  const add = dialog.getByRole('button', { name: 'Add', exact: true })
  // The hub adds the value, but its response is lost. The second click must not add it again.
  hub.faults.lose('POST /devices/worktop/values')
  await add.click()
  await expect(dialog.getByText('Failed to add value', { exact: true })).toBeVisible()
  await add.click()
  const source = await linkStatus(dialog)

  const power = values.at(-1)!
  // Plays the other user by calling the hub directly, past the form. The open dialog still has the
  // old state, in which the value has no control link. Only `control` is sent, so the status isn't
  // touched.
  const status = await page.evaluate(async (id) => {
    const control = { propertyType: 'knx', groupAddress: '1/0/0', dpt: 1 }
    const answer = await fetch(`/api/devices/worktop/values/${id}/references`, {
      method: 'PATCH',
      headers: {
        'Content-Type': 'application/json',
        Authorization: `Bearer ${localStorage.getItem('accessToken')}`,
      },
      body: JSON.stringify({ control }),
    })
    return answer.status
  }, power.id)
  expect(status).toBe(200)
  const links = `PATCH /devices/worktop/values/${power.id}/references`
  // The conflict has an empty body, so the page has no text from the hub and must show its own
  // message. The form stays open for a second try.
  hub.faults.fail(links, 409, {})
  await dialog.getByRole('button', { name: 'Save Links' }).click()
  await expect(dialog.getByText('Failed to save references', { exact: true })).toBeVisible()
  // Holds back the answer until the returned function is called, which gives the test time to see
  // that the field is locked during the save.
  const answer = hub.faults.hold(links)
  await dialog.getByRole('button', { name: 'Save Links' }).click()
  await expect(source).not.toBeEditable()
  answer()
  await expect(source).toBeHidden()
  // Both links must exist: a form that sent its own empty control link along would have erased the
  // other user's.
  expect(values.at(-1)).toMatchObject({
    controlKnx: { groupAddress: '1/0/0' },
    statusKnx: { groupAddress: '1/0/1' },
  })
})

test('a value key that the device already has is refused, also on a second try', async ({
  page,
  hub,
}) => {
  const dialog = await openDeviceSettings(page, hub, 'worktop')
  await dialog.getByRole('button', { name: 'Add Value' }).click()
  await dialog.getByLabel('Value Key').fill('on_off')
  await dialog.getByLabel('Display Name').fill('Power')
  const add = dialog.getByRole('button', { name: 'Add', exact: true })
  // The first try fails without adding anything. The second must not mistake the existing "on_off"
  // for a value that the first try has added, as it rightly would after a lost response.
  hub.faults.fail('POST /devices/worktop/values', 503, { error: 'Not now' })
  await add.click()
  await expect(dialog.getByText('Not now')).toBeVisible()
  await add.click()
  await expect(dialog.getByText('has a value "on_off" already')).toBeVisible()
  await expect(dialog.getByLabel('Display Name')).toHaveValue('Power')
})

test('“Save Links” deletes emptied links, and keeps links that the form can’t show', async ({
  page,
  hub,
}) => {
  const { values } = deviceIn(hub, 'front-door')
  // Builds a value from the battery's, whose status link it inherits, since later entries replace
  // only the fields they name. The control link is of a type that the form has no field for. It
  // must be kept, though the user never sees it.
  const level = {
    ...values.find(({ valueKey }) => valueKey === 'battery')!,
    ...{ id: 'level', valueKey: 'level', name: 'Level', source: 'user', modeSettable: true },
    controlReference: { propertyType: 'modbus', propertyId: 'register-4' },
  }
  values.push(level)
  const dialog = await openDeviceSettings(page, hub, 'front-door')
  await dialog.getByRole('button', { name: 'Link to source' }).click()
  const source = dialog.getByRole('group', { name: 'Status source' })
  await expect(source.getByRole('combobox', { name: 'Z-Wave endpoint' })).toHaveText(/Front Door/)
  await source.getByRole('combobox', { name: 'Property' }).click()
  // Choosing the placeholder empties the link, which has to reach the hub as a deletion.
  await page.getByRole('option', { name: 'Select property…' }).click()
  await dialog.getByRole('button', { name: 'Save Links' }).click()
  await expect(source).toBeHidden()
  // Read again from the list, because `level` still describes the value as it was before the save.
  const { statusReference, controlReference } = values.at(-1)!
  expect([statusReference, controlReference]).toEqual([undefined, level.controlReference])

  // If nothing was changed, no request is sent.
  hub.journal.clear()
  await dialog.getByRole('button', { name: 'Link to source' }).click()
  await dialog.getByRole('button', { name: 'Save Links' }).click()
  await expect(source).toBeHidden()
  expect(hub.journal.of('PATCH /devices/front-door/values/level/references')).toEqual([])
  values.pop()
})

test('saving asks before it drops a value that wasn’t added, or links that weren’t saved', async ({
  page,
  hub,
}) => {
  const dialog = await openDeviceSettings(page, hub, 'worktop')
  const save = dialog.getByRole('button', { name: 'Save Changes' })
  const question = page.getByRole('alertdialog')
  // Tries to save, and declines to discard the changes. The empty journal proves that the question
  // comes before the request and not after it. It is called once for each kind of unfinished
  // input.
  const staysOpen = async () => {
    await save.click()
    await expect(question).toContainText('Discard unsaved changes?')
    await question.getByRole('button', { name: 'Cancel' }).click()
    await expect(question).toBeHidden()
    expect(hub.journal.of('PATCH /devices/worktop')).toEqual([])
  }
  await dialog.getByRole('button', { name: 'Add Value' }).click()
  await dialog.getByLabel('Value Key').fill('power')
  await dialog.getByLabel('Display Name').fill('Power')
  await staysOpen()

  await dialog.getByRole('button', { name: 'Add', exact: true }).click()
  const source = await linkStatus(dialog)
  await staysOpen()

  await dialog.getByRole('button', { name: 'Save Links' }).click()
  // Wait for the links to be saved, or the next click could still count them as unsaved and raise
  // the question again.
  await expect(source).toBeHidden()
  await save.click()
  await expect(dialog).toBeHidden()
})
