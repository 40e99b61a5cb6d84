/*
 * Drives the device settings in a browser and then reads the hub's own state, which runs in the
 * test process, to see what was stored. The helpers near the top find the fields and fill in the
 * form for a new value; the form has to be begun before its links can be picked, and finished
 * before the stored value can be read. Most tests share the hub from the fixture, while the first
 * starts one of its own with thousands of addresses.
 */
import type { Locator, Page } from '@playwright/test'
import { startHub, type RunningHub } from '../hub/server'
import { fingerOn } from './finger'
import { expect, test } from './hub'
import { openDeviceSettings } from './openDeviceSettings'

/**
 * Searches the values of all devices by their full id, such as `landing-light.on_off`. An unknown
 * id gives undefined despite the `!`, so the test then fails at the first property it reads.
 */
const valueOf = (hub: RunningHub, id: string) =>
  hub.home.devices.flatMap(({ values }) => values).find((value) => value.id === id)!

/**
 * Each link field has the same role, so the named group around it tells them apart. A group with
 * two comboboxes would make Playwright refuse to act on the result.
 */
const fieldOf = (dialog: Locator, group: string) =>
  dialog.getByRole('group', { name: group }).getByRole('combobox')

/** Fills in the form for a new value, and opens its link fields. */
async function beginValue(dialog: Locator, name: string) {
  await dialog.getByRole('button', { name: 'Add Value' }).click()
  // The key is the name in lower case: `Compressor` gets the key `compressor`.
  await dialog.getByLabel('Value Key').fill(name.toLowerCase())
  await dialog.getByLabel('Display Name').fill(name)
  await dialog.getByRole('button', { name: 'Link to source endpoint' }).click()
}

/** Adds the value and returns what the hub has stored. The value is removed from the home again. */
async function finishValue(dialog: Locator, hub: RunningHub, id: string) {
  // Without `exact`, the name would also match "Add Value", because Playwright looks for a part of
  // the name.
  await dialog.getByRole('button', { name: 'Add', exact: true }).click()
  // The button is back once the form has closed. This wait has to come first, since the hub's
  // state is read below just once, without retrying.
  await expect(dialog.getByRole('button', { name: 'Add Value' })).toBeVisible()
  // Relies on the hub appending new values: `pop` takes whichever value is last.
  return hub.home.devices.find((device) => device.id === id)!.values.pop()!
}

/**
 * Options are looked up in the whole page and not in the dialog, so it doesn't matter where the
 * list is rendered. The option has to match exactly one row.
 */
async function pick(page: Page, field: Locator, option: string | RegExp) {
  await field.click()
  await page.getByRole('option', { name: option }).click()
}

test('with the keyboard a wall switch is found among thousands of addresses', async ({
  browser,
}) => {
  // This hub belongs to the test alone, so the test also has to stop it at the end.
  const hub = await startHub({ simulateActivity: false, extraAddresses: 5000 })
  const page = await browser.newPage({ baseURL: hub.url })
  const dialog = await openDeviceSettings(page, hub, 'landing-light')
  const field = fieldOf(dialog, 'On Off Control')
  // The name after the dash appears only when the addresses are loaded. Reading the field earlier
  // could give the bare address, and the comparisons with `before` would fail.
  await expect(field).toHaveValue(/ - Landing Light On\/Off$/)
  const before = await field.inputValue()
  await field.focus()
  const rows = page.getByRole('option')
  await expect(rows.filter({ hasText: before })).toHaveAttribute('aria-selected', 'true')
  // `aria-setsize` gives the length of the whole list, while the next line counts the rows that
  // really are in the document. Together they show that only a small part is rendered.
  expect(Number(await rows.first().getAttribute('aria-setsize'))).toBeGreaterThan(800)
  expect(await rows.count()).toBeLessThan(40)
  // Thirty steps lead away from the rows visible at first, so the list has to scroll and render
  // others. The focus stays in the input; `aria-activedescendant` names the active row.
  for (let step = 0; step < 30; step++) await field.press('ArrowDown')
  const active = await field.getAttribute('aria-activedescendant')
  await expect(page.locator(`[id="${active}"]`)).toBeInViewport({ ratio: 0.95 })

  // Escape drops the row reached with the arrows, so the field shows the stored address again.
  await field.press('Escape')
  await expect(rows).toHaveCount(0)
  await expect(field).toHaveValue(before)
  // Both words have to match, in any part of the name, which leaves two rows. One step down and
  // Enter then take "Landing Wall Switch Right".
  await field.fill('landing wall')
  await expect(rows).toHaveCount(2)
  await field.press('ArrowDown')
  await field.press('Enter')
  await expect(field).toHaveValue(/ - Landing Wall Switch Right$/)
  // Opening, filtering and picking all use the list that was loaded once.
  expect(hub.journal.of('GET /integrations/knx/datapoints')).toHaveLength(1)

  await dialog.getByRole('button', { name: 'Save Changes' }).click()
  await expect(dialog).toBeHidden()
  const { groupAddress } = hub.home.buses.datapoints
    .get('knx')!
    .knx!.find(({ addressName }) => addressName === 'Landing Wall Switch Right')!
  const stored = valueOf(hub, 'landing-light.on_off')
  // The control link must have exactly these two properties. The status link is compared more
  // loosely, as only its type matters here.
  expect(stored.controlKnx).toEqual({ groupAddress, dptType: 1 })
  expect(stored.statusKnx).toMatchObject({ dptType: 1 })
  await page.close()
  await hub.stop()
})

test('a finger scrolls the addresses and picks one, and clearing the field removes the link', async ({
  browser,
  hub,
}) => {
  const viewport = { width: 390, height: 844 }
  // `tap` needs a context with touch, so the test opens its own page and closes it at the end.
  const page = await browser.newPage({ baseURL: hub.url, hasTouch: true, viewport })
  const dialog = await openDeviceSettings(page, hub, 'landing-light')
  const field = fieldOf(dialog, 'On Off Control')
  await expect(field).toHaveValue(/ - Landing Light On\/Off$/)
  const before = await field.inputValue()
  await field.tap()
  const list = page.getByRole('listbox')
  const { x, y, height } = (await list.boundingBox())!
  const { swipe } = await fingerOn(page)
  const top = () => list.evaluate((element) => element.scrollTop)
  // The list may open already scrolled to the selected address, so the swipe is measured from here
  // and not from zero.
  const start = await top()
  // Starts 20 pixels above the lower edge and moves up by 200. With a list from 300 to 560 the
  // finger goes from 540 to 340, which scrolls the rows further down the list.
  await swipe({ x: x + 60, y: y + height - 20 }, 0, -200)
  await expect.poll(top).toBeGreaterThan(start)
  // A swipe that ends on a row must not pick it.
  await expect(field).toHaveValue(before)

  await field.fill('hall wall')
  await page.getByRole('option', { name: 'Hall Wall Switch Left' }).tap()
  await expect(field).toHaveValue(/Hall Wall Switch Left/)
  await expect(list).toBeHidden()
  // Leaving the emptied field has to keep it empty instead of bringing the earlier address back.
  await field.fill('')
  await field.blur()
  await expect(list).toBeHidden()
  await expect(field).toHaveValue('')
  await page.close()
})

test('addresses that failed to load are requested again', async ({ page, hub }) => {
  hub.faults.fail('GET /integrations/knx/datapoints', 500, { error: 'The bus is busy' }, 2)
  const dialog = await openDeviceSettings(page, hub, 'landing-light')
  const field = fieldOf(dialog, 'On Off Control')
  // Without the loaded addresses the field can show only the stored one, such as `1/2/3`, with no
  // name behind it.
  await expect(field).toHaveValue(/^\d+\/\d+\/\d+$/)
  await field.click()
  await expect(page.getByText('The bus is busy')).toBeVisible()
  // Closing and reopening the list is enough to get the addresses; the page isn't reloaded.
  await field.press('Escape')
  await field.click()
  await expect(page.getByRole('option').first()).toBeVisible()
})

test('the property browser of a Matter value offers only the matching cluster', async ({
  page,
  hub,
}) => {
  const dialog = await openDeviceSettings(page, hub, 'reading-lamp')
  const group = dialog.getByRole('group', { name: 'Brightness Status' })
  await group.getByRole('button', { name: 'Browse' }).click()
  const browser = page.getByRole('dialog', { name: 'Select Matter Property' })
  await expect(browser.getByText('Filtered to cluster 8')).toBeVisible()
  // The text stops before the total, so the test doesn't depend on how many properties the home
  // has.
  await expect(browser.getByText('Showing 1 of ')).toBeVisible()
  await browser.getByPlaceholder(/^Search by node/).fill('nothing')
  await expect(browser.getByText('No properties match your search.')).toBeVisible()
  await browser.getByPlaceholder(/^Search by node/).fill('level')
  await browser.getByRole('button', { name: /Level Control/ }).click()
  await expect(browser).toBeHidden()
  await expect(group.getByLabel('Matter Property')).toHaveValue('reading-lamp/brightness')
})

test('an added value reads a scaled entity, and is controlled through a service of another', async ({
  page,
  hub,
}) => {
  const dialog = await openDeviceSettings(page, hub, 'desk-lamp')
  await beginValue(dialog, 'Compressor')
  const fields = dialog.getByRole('combobox', { name: 'Entity' })
  // Waits for both fields. If only one were there, `first()` and `last()` would be the same
  // element.
  await expect(fields).toHaveCount(2)
  const [status, control] = [fields.first(), fields.last()]
  await status.click()
  await page.getByRole('button', { name: 'sensor', exact: true }).click()
  await page.getByRole('option', { name: 'Compressor Power' }).click()
  await pick(page, dialog.getByLabel('Source field'), 'state_class')
  await dialog.getByLabel('Scale factor').fill('0.001')
  // Enter takes the match for the typed beginning, without an arrow key before it.
  await control.fill('switch.comp')
  await control.press('Enter')
  await expect(dialog.getByText('switch.turn_on')).toBeVisible()
  const value = await finishValue(dialog, hub, 'desk-lamp')
  // The scale typed as text has to be stored as a number.
  expect(value.statusReference).toMatchObject({
    propertyId: 'entity-sensor.compressor_power',
    transformerConfig: { haField: 'state_class', scaleFactor: 0.001 },
  })
  expect(value.controlReference).toMatchObject({
    transformerConfig: { haDomain: 'switch', haServiceOn: 'turn_on', haServiceOff: 'turn_off' },
  })
})

test.describe('an added value can be linked to a datapoint of a radio device', () => {
  // Makes one test per kind of radio. The expected id may be a string or a pattern, and `toMatch`
  // accepts both; a string has to occur somewhere in the id.
  for (const { id, endpoint, datapoint, options, propertyId } of [
    {
      id: 'front-door',
      endpoint: 'Z-Wave endpoint',
      datapoint: 'Property',
      options: [/Hall Motion$/, 'Battery (%)'],
      propertyId: 'zwave-hall-motion-128-battery',
    },
    {
      id: 'night-light',
      endpoint: 'Zigbee endpoint',
      datapoint: 'Cluster attribute',
      options: [/^Endpoint 1$/, 'on_off'],
      propertyId: /^zigbee-.*-1-6-on_off$/,
    },
  ] as const) {
    test(endpoint, async ({ page, hub }) => {
      const dialog = await openDeviceSettings(page, hub, id)
      await beginValue(dialog, 'Neighbour')
      // The status and control links may both have such a field; the first is the status, which is
      // read from the hub below.
      const field = dialog.getByRole('combobox', { name: endpoint }).first()
      await field.click()
      await page.getByRole('option', { name: options[0] }).first().click()
      await pick(page, dialog.getByRole('combobox', { name: datapoint }), options[1])
      const { statusReference } = await finishValue(dialog, hub, id)
      expect((statusReference as { propertyId: string }).propertyId).toMatch(propertyId)
    })
  }
})
