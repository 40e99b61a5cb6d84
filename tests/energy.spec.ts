/*
 * Drives the energy page and its settings through the browser and plays the hub's side through the
 * `hub` fixture. That fixture pushes live events, makes a chosen request fail and keeps a journal
 * of the requests it got. Each test signs in before it opens its page. The tests rely on a fault
 * hitting one request only: the same action is repeated after an error and must then succeed, with
 * nothing reset in between.
 */
import { expect, waitForSocket, signIn, test } from './hub'

/**
 * The signs choose the labels: the negative grid power is shown as Export, the positive battery
 * power as Charging. The values balance, since 5240 − 1830 − 2300 leaves 1110 W for the home.
 */
const flow = {
  solarPowerW: 5240,
  gridPowerW: -1830,
  batteryPowerW: 2300,
  homePowerW: 1110,
  sources: [],
}

test('the energy page follows the live power flow, and draws a chart of the year', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/energy')
  const node = (name: string) => page.locator(`[data-node=${name}]`)
  await expect(node('home')).toContainText('W')
  // An event emitted before the page's socket is connected would be lost, and the checks below
  // would then wait for values that never come.
  await waitForSocket(hub)
  hub.hub.emit('energy:update', flow)
  await expect(node('solar')).toHaveText(/Solar\s*5.2 kW/)
  await expect(node('grid')).toHaveText(/Export\s*1.8 kW/)
  await expect(node('battery')).toHaveText(/Charging\s*2.3 kW/)
  // An array makes Playwright compare the whole list, so there must be exactly three flow labels,
  // in this order. They carry no sign: −1830 W reads 1.8 kW.
  await expect(page.locator('[data-flow]')).toHaveText(['5.2 kW', '1.8 kW', '2.3 kW'])
  await expect(page.getByText('No sources configured.')).toBeVisible()

  await page.getByRole('tab', { name: 'Year' }).click()
  await expect(page.getByRole('img', { name: 'Energy and its cost' })).toBeVisible()
  // Set only now that the chart of the year is drawn, so the fault hits the request for the week.
  hub.faults.fail('GET /energy/summary', 500, { error: 'The archive is busy' })
  await page.getByRole('tab', { name: 'Week' }).click()
  await expect(page.getByRole('alert')).toContainText('The archive is busy')
  await expect(page.getByText('No data for this period')).toBeVisible()
  await page.getByRole('alert').getByRole('button').click()
  await expect(page.getByRole('img', { name: 'Energy and its cost' })).toBeVisible()
  await expect(page.getByRole('alert')).toHaveCount(0)
})

// The faults are set before the page opens, so they hit its first load. A locator must match a
// single element here, so the three failures have to share one alert, and one press of its button
// has to fetch everything that is missing.
test('if some requests fail, the rest of the energy page is still shown', async ({ page, hub }) => {
  for (const call of ['config', 'prices', 'schedules']) {
    hub.faults.fail(`GET /energy/${call}`, 500, { error: 'Out of order' })
  }
  await signIn(page, hub)
  await page.goto('/energy')
  await expect(page.getByRole('alert')).toContainText('Out of order')
  await expect(page.getByText('kWh generated')).toBeVisible()
  await expect(page.getByText('Family Car')).toBeVisible()
  await expect(page.getByText('No price data configured')).toBeVisible()

  await page.getByRole('alert').getByRole('button').click()
  await expect(page.getByText('Start the washing machine')).toBeVisible()
  await expect(page.getByText('Tumble Dryer')).toBeVisible()
  await expect(page.getByRole('alert')).toHaveCount(0)
})

test('a schedule is added and removed', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/energy')
  // Without `exact`, every button whose name merely contains this word would match too.
  await page.getByRole('button', { name: 'Add', exact: true }).click()
  const dialog = page.getByRole('dialog', { name: 'Add Schedule' })
  await dialog.getByLabel('Device').click()
  await page.getByRole('option', { name: /Television/ }).click()
  await dialog.getByLabel('From').fill('18:00')
  hub.faults.fail('POST /energy/schedules', 500, { error: 'Not now' })
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog.getByRole('status')).toContainText('Not now')
  // Nothing is filled in again, so this also proves that the dialog kept its fields after the
  // error.
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog).toBeHidden()

  const row = page.getByRole('listitem').filter({ hasText: 'Television' })
  // No end time was entered, so the second dash stands in its place.
  await expect(row).toContainText('18:00 – –')
  await row.getByRole('button', { name: 'Delete Television' }).click()
  await expect(row).toHaveCount(0)
})

test('sources and tariffs are saved, and typed text survives an error and a change of tabs', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/settings/energy')
  const tab = (name: string) => page.getByRole('tab', { name }).click()
  // Never saved: the last check of this test expects the text to be there still, after visits to
  // two other tabs.
  await page.getByLabel('Currency').fill('CHF')
  await tab('Sources')
  // Names match by substring here, and the index counts from zero, so this is the second button
  // with “Add” in its name.
  await page.getByRole('button', { name: 'Add' }).nth(1).click()
  const dialog = page.getByRole('dialog', { name: 'Add Energy Source' })
  await expect(dialog.getByRole('button', { name: 'Save' })).toBeDisabled()
  await dialog.getByLabel('Name').fill('Cistern')
  await dialog.getByLabel('Type').click()
  await page.getByRole('option', { name: 'Water Tank' }).click()
  await dialog.getByLabel('Capacity').fill('500')
  hub.faults.fail('POST /energy/sources', 409, { error: 'There is one already' })
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog.getByRole('status')).toContainText('There is one already')
  await dialog.getByRole('button', { name: 'Save' }).click()
  const row = page.getByRole('listitem').filter({ hasText: 'Cistern' })
  await expect(row).toContainText('Water Tank · 500 L')
  await row.getByRole('button', { name: 'Delete Cistern' }).click()
  await expect(row).toHaveCount(0)

  await tab('Tariffs')
  await page.getByRole('button', { name: 'Add Bracket' }).click()
  await page.getByLabel('Price / kWh').last().fill('')
  await page.getByRole('button', { name: 'Save Tariffs' }).click()
  await expect(page.getByText('Tariffs saved')).toBeVisible()
  await page.getByRole('button', { name: 'Delete bracket' }).last().click()
  await page.getByRole('button', { name: 'Save Tariffs' }).click()
  // The message from the first save may still be on show, so it can't tell when the second one is
  // done. The journal can.
  await expect.poll(() => hub.journal.of('PUT /energy/tariffs/day-and-night').length).toBe(2)
  const [first, second] = hub.journal.of('PUT /energy/tariffs/day-and-night')
  // The lengths of arrays must match even in `toMatchObject`, so each `{}` demands a bracket but
  // accepts any content: three at first, two after the deletion.
  expect(first!.body).toMatchObject({ brackets: [{}, {}, { pricePerKwh: '' }] })
  expect(second!.body).toMatchObject({ brackets: [{ pricePerKwh: 0.219 }, {}] })

  await tab('General')
  await expect(page.getByLabel('Currency')).toHaveValue('CHF')
})

test('only users who may change the price service see its key', async ({ page, hub }) => {
  await signIn(page, hub, hub.home.users.find(({ role }) => role === 'resident')!.email)
  await page.goto('/settings/energy')
  await expect(page.getByLabel('API Key')).toHaveValue('')
  await page.getByRole('button', { name: 'Save' }).click()
  await expect(page.getByText('You are not allowed to do this')).toBeVisible()
})
