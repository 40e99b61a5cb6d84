/*
 * Creates, edits, switches and deletes device automations in a dialog opened on its own page, and
 * compares the result with the automations held by the hub. `open` signs in, loads the module and
 * asks it to show one device; `stored` then reads the hub's side by name. Many steps let a request
 * fail or lose its response, so that a repeated attempt has to agree with what the hub already
 * has. Two tests change an automation that is part of the hub's data and put it back at the end.
 */
import type { Page } from '@playwright/test'
import type { RunningHub } from '../hub/server'
import type { ShowAutomations } from './automationsPage'
import { expect, signIn, test } from './hub'
import { openModule } from './openModule'

/**
 * Declares just the type. The function exists in the browser, where the callback of `evaluate`
 * runs.
 */
declare const showAutomations: ShowAutomations

async function open(page: Page, hub: RunningHub, deviceId: string, deviceType: string) {
  await signIn(page, hub)
  await openModule(page, 'automationsPage.ts')
  await page.waitForFunction('window.showAutomations')
  // The callback can't see variables of the test, so the id and type are passed as an argument.
  // `void` drops the result, so that the test doesn't wait for it. What `open` returns is a
  // locator, which is fine although no dialog is open yet.
  await page.evaluate(([id, type]) => void showAutomations(id, type), [
    deviceId,
    deviceType,
  ] as const)
  return page.getByRole('dialog')
}

/**
 * Returns the hub's own object, not a copy, so it changes with later saves. It is undefined if no
 * automation has the name, and the first match if several do.
 */
const stored = (hub: RunningHub, name: string) =>
  hub.home.automations.find((automation) => automation.name === name)

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true })

  test('an automation that turns off the light when nobody is in the room is created and deleted', async ({
    page,
    hub,
  }) => {
    const dialog = await open(page, hub, 'garage-light', 'light')
    await page.getByRole('button', { name: 'Create Device Automation' }).tap()
    await dialog.getByRole('button', { name: /when nobody is in the room/ }).tap()
    await dialog.getByRole('button', { name: 'Next' }).tap()
    await dialog.getByLabel('Automation Name').fill('Empty garage')
    await dialog.getByRole('button', { name: /^Output Control/ }).tap()
    await page.getByRole('button', { name: /^On\/Off/ }).tap()
    await dialog.getByRole('button', { name: /^Trigger Input/ }).tap()
    await page.getByPlaceholder('Search devices...').fill('hall motion')
    await page.getByRole('button', { name: /^Hall Motion/ }).tap()
    await page.getByRole('button', { name: /^Occupancy/ }).tap()

    // The first of three attempts: the hub refuses this one, so nothing has been created when the
    // next tap comes.
    hub.faults.fail('POST /device-automations', 503, { error: 'The hub is starting' })
    await dialog.getByRole('button', { name: 'Create Automation' }).tap()
    await expect(dialog).toContainText('The hub is starting')
    // The hub creates the automation, but its response is lost. The next tap must not create
    // another one.
    hub.faults.lose('POST /device-automations')
    await dialog.getByRole('button', { name: 'Create Automation' }).tap()
    await expect(dialog).toContainText('API error: 504')
    await dialog.getByRole('button', { name: 'Create Automation' }).tap()
    await expect(dialog).toBeHidden()
    // A locator that matches two headings throws here, so this also shows that the three attempts
    // left one automation in the list.
    await expect(page.getByRole('heading', { name: 'Empty garage' })).toBeVisible()
    // The two bindings must be complete and in this order, since arrays are compared by length
    // too. Other fields of the automation may differ.
    expect(stored(hub, 'Empty garage')).toMatchObject({
      deviceId: 'garage-light',
      config: { seconds: 120, goes_on: true },
      bindings: [{ valueId: 'garage-light.on_off' }, { valueId: 'hall-motion.occupancy' }],
    })

    // Switching off and deleting work even if the hub's responses are lost.
    const { id } = stored(hub, 'Empty garage')!
    hub.faults.lose(`PUT /device-automations/${id}`)
    hub.faults.lose(`DELETE /device-automations/${id}`)
    await page.getByRole('switch').tap()
    // The response was lost but the hub has made the change, so the switch must end in the hub's
    // state and not jump back.
    await expect(page.getByRole('switch')).not.toBeChecked()
    await page.getByRole('button', { name: 'Delete' }).tap()
    await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).tap()
    await expect(page.getByText('No device automations yet')).toBeVisible()
    expect(stored(hub, 'Empty garage')).toBeUndefined()
  })
})

test('an automation that failed to load can’t be saved, so it keeps its bindings', async ({
  page,
  hub,
}) => {
  const name = 'Slats follow the sun'
  // `stored` returns the live object, so without a clone the comparison after saving would compare
  // it with itself.
  const before = structuredClone(stored(hub, name)!)
  const path = `GET /device-automations/${before.id}`
  hub.faults.fail(path, 500, { error: 'The hub is busy' }, Infinity)
  const dialog = await open(page, hub, before.deviceId, 'shade_tilt')
  await page.getByRole('button', { name: 'Edit' }).click()
  await expect(dialog).toContainText('The hub is busy')
  const save = dialog.getByRole('button', { name: 'Save Changes' })
  // Saving now would send a form without the bindings that failed to load, and so could erase them
  // in the hub.
  await expect(save).toBeDisabled()

  hub.faults.clear()
  await dialog.getByRole('button', { name: 'Try again' }).click()
  // The click waits until the button is enabled, which happens once the automation has loaded.
  // Saving it unchanged must then leave it equal to the clone.
  await save.click()
  await expect(dialog).toBeHidden()
  expect(stored(hub, name)).toEqual(before)

  await page.getByRole('button', { name: 'Edit' }).click()
  await dialog.getByRole('tab', { name: 'Bindings' }).click()
  await dialog.getByRole('button', { name: 'Remove binding' }).first().click()
  await save.click()
  await expect(dialog).toBeHidden()
  expect(stored(hub, name)!.bindings.map(({ bindingRole }) => bindingRole)).toEqual([
    'output',
    'brightness',
  ])
  // Puts the removed binding back into the hub's own object.
  Object.assign(stored(hub, name)!, before)
})

test('a binding that was saved despite a lost response is gone after the user removes it', async ({
  page,
  hub,
}) => {
  const name = 'Slats follow the sun'
  const automation = stored(hub, name)!
  const { bindings } = automation
  // Assigns a shorter copy and leaves the original array untouched, so that it can be put back at
  // the end.
  automation.bindings = bindings.slice(0, 1)
  const dialog = await open(page, hub, automation.deviceId, 'shade_tilt')
  await page.getByRole('button', { name: 'Edit' }).click()
  await dialog.getByRole('tab', { name: 'Bindings' }).click()
  await dialog.getByRole('button', { name: /^Brightness Sensor/ }).click()
  await page.getByPlaceholder('Search devices...').fill('weather')
  await page.getByRole('button', { name: /^Weather Station/ }).click()
  await page.getByRole('button', { name: /^Lux/ }).click()
  const save = dialog.getByRole('button', { name: 'Save Changes' })
  hub.faults.lose(`PUT /device-automations/${automation.id}`)
  await save.click()
  await expect(dialog).toContainText('API error: 504')
  // The hub now has the new binding although the dialog reports an error. Form and hub therefore
  // disagree about what has been saved.
  expect(stored(hub, name)!.bindings).toHaveLength(2)
  // Without `first` there must be exactly one such button. It belongs to the added binding, since
  // the original one is left afterwards.
  await dialog.getByRole('button', { name: 'Remove binding' }).click()
  await save.click()
  await expect(dialog).toBeHidden()
  // If the page compared the form with the bindings it had loaded at first, it would see no change
  // here and the hub would keep the second binding.
  expect(stored(hub, name)!.bindings).toEqual(bindings.slice(0, 1))
  automation.bindings = bindings
})

test('the switch of an automation shows the state that the hub has accepted', async ({
  page,
  hub,
}) => {
  await open(page, hub, 'bathroom-fan', 'fan')
  const toggle = page.getByRole('switch')
  await expect(toggle).toBeChecked()
  const { id } = hub.home.automations.find(({ deviceId }) => deviceId === 'bathroom-fan')!
  hub.faults.fail(`PUT /device-automations/${id}`, 409, { error: 'Not while the fan runs' })
  await toggle.click()
  await expect(page.getByText('Not while the fan runs')).toBeVisible()
  // The refused request changed nothing in the hub, so the switch must be on again. The next two
  // clicks show that it still works in both directions.
  await expect(toggle).toBeChecked()
  await toggle.click()
  await expect(toggle).not.toBeChecked()
  await toggle.click()
  await expect(toggle).toBeChecked()

  // The hub switches it off, but its response is lost. The list stays visible while it is loaded
  // again.
  hub.faults.lose(`PUT /device-automations/${id}`)
  // Holds back the response to the list until `release` is called. That keeps the loading state on
  // the screen long enough to check that the switch stays beside it.
  const release = hub.faults.hold('GET /device-automations')
  await toggle.click()
  await expect(page.getByText('API error: 504')).toBeVisible()
  await expect(page.getByText('Loading...')).toBeVisible()
  await expect(toggle).toBeVisible()
  release()
  // The new list from the hub decides the state: the error was shown, but the automation is in
  // fact off.
  await expect(toggle).not.toBeChecked()
  await expect(page.getByText('Loading...')).toBeHidden()

  hub.faults.lose(`DELETE /device-automations/${id}`)
  await page.getByRole('button', { name: 'Delete' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await expect(page.getByText('No device automations yet')).toBeVisible()
})

test('a time switch that is created again after a lost response exists once, with the later time', async ({
  page,
  hub,
}) => {
  const dialog = await open(page, hub, 'lawn-sprinklers', 'switch')
  await page.getByRole('button', { name: 'Create Device Automation' }).click()
  await dialog.getByRole('button', { name: /^Time Switch/ }).click()
  await dialog.getByRole('button', { name: 'Next' }).click()
  await dialog.getByLabel('Automation Name').fill('Dry summer')
  await dialog.getByRole('button', { name: /^Output Control/ }).click()
  await page.getByRole('button', { name: /^On\/Off/ }).click()
  hub.faults.lose('POST /device-automations')
  const create = dialog.getByRole('button', { name: 'Create Automation' })
  await create.click()
  await expect(dialog).toContainText('API error: 504')
  // Changes the time between the two attempts. A second request that was merely ignored as a
  // repeat would leave the earlier time in the hub.
  await dialog.getByLabel('On at').fill('05:15')
  await create.click()
  await expect(dialog).toBeHidden()
  await expect(page.getByRole('heading', { name: 'Dry summer' })).toHaveCount(1)
  expect(stored(hub, 'Dry summer')).toMatchObject({
    config: { on: '05:15' },
    bindings: [{ valueId: 'lawn-sprinklers.on_off' }],
  })
})
