/*
 * Tests the Home Assistant page from importing entities to its settings, comparing what the page
 * shows with the requests the hub recorded. The extended `page` fixture signs in and opens the
 * integration before each test body runs, so a test that changes the hub's data beforehand has to
 * reload. Faults make single requests fail, and events sent through `hub.hub` imitate changes that
 * start at the hub.
 */
import type { Page } from '@playwright/test'
import { expect, waitForSocket, signIn, test as base } from './hub'

const test = base.extend({
  page: async ({ page, hub }, use) => {
    await signIn(page, hub)
    await page.goto('/integrations/homeassistant/homeassistant')
    await use(page)
  },
})

const I = '/integrations/homeassistant'
/**
 * A plain string matches any part of a label. Labels that go on after a known start, such as a
 * group with its count, are given as an anchored pattern.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name })

test('selected entities become devices in the rooms chosen for their areas', async ({
  page,
  hub,
}) => {
  // Some hubs send no events that would add the new devices to the home's list.
  hub.faults.omit('device:created', 'id')
  await button(page, /^light \(/).click()
  const all = page.getByRole('checkbox', { name: /^Select all/ })
  await page.getByRole('checkbox', { name: /Workbench Light/ }).check()
  await expect(all).toBeChecked({ indeterminate: true })
  // Searching, opening another group and visiting another tab must not lose the selection, which
  // the "2" on the import button confirms.
  await page.getByPlaceholder('Search entities').fill('nothing like it')
  await page.getByPlaceholder('Search entities').fill('')
  await button(page, /^sun \(/).click()
  await all.check()
  await page.getByRole('tab', { name: 'Logs' }).click()
  await expect(all).toBeHidden()
  await page.getByRole('tab', { name: 'Entities' }).click()
  await button(page, 'Import 2 devices').click()

  const dialog = page.getByRole('dialog', { name: 'Import 2 Entities' })
  await dialog.getByRole('combobox', { name: 'HA area: Workshop' }).click()
  await page.getByRole('option', { name: 'Garage' }).click()
  hub.faults.fail(`POST ${I}/ha/create-devices`, 502, { error: 'Home Assistant went away' })
  await dialog.getByRole('button', { name: 'Import' }).click()
  await expect(dialog.getByRole('alert')).toHaveText('Home Assistant went away')
  // The dialog must have kept the chosen room after the failure, since it isn't chosen again.
  await dialog.getByRole('button', { name: 'Import' }).click()
  await expect(page.getByRole('dialog').getByRole('status')).toContainText('Created: 1')
  await expect(page.getByRole('dialog').getByRole('status')).toContainText('Errors: 1')
  // Index 1 is the second attempt; the refused one is at 0.
  expect(hub.journal.of(`POST ${I}/ha/create-devices`)[1]!.body).toEqual({
    entityIds: ['light.workbench', 'sun.sun'],
    roomMapping: { workshop: 'garage' },
  })
  // The one device created is the light, so the one error belongs to sun.sun.
  expect(hub.home.devices.at(-1)).toMatchObject({
    deviceName: 'Workbench Light',
    roomId: 'garage',
  })
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).last().click()
  await expect(page.getByText('Select all (0 selected)')).toBeVisible()
  // Follows the link instead of loading the page anew, because a fresh load would fetch the new
  // device anyway and hide a list that wasn't updated.
  await page.getByRole('link', { name: 'Devices', exact: true }).click()
  await page.getByPlaceholder('Search devices...').fill('workbench light')
  await expect(button(page, /^Workbench Light/)).toBeVisible()
})

test('the container and the instance show their new state after a change', async ({
  page,
  hub,
}) => {
  const integration = hub.home.integrations.find(({ id }) => id === 'homeassistant')!
  await page.getByRole('tab', { name: 'Settings' }).click()
  const instance = page.getByText('Home Assistant Instance')
  await expect(instance).toBeVisible()
  await page.getByText('Local (Docker)').click()
  await expect(page.getByText('Click Refresh to check container status.')).toBeVisible()
  await button(page, 'Save Settings').click()
  // Appears without pressing "Refresh". Which of the three states it is doesn't matter here.
  await expect(page.getByText(/^(Running|Stopped|Not Found)$/)).toBeVisible()
  // An event sent before the page's socket is connected would not reach it.
  await waitForSocket(hub)
  hub.hub.emit('integration:updated', { ...integration, connected: false })
  await expect(instance).toBeHidden()
})

test('typed settings survive the switch and another tab, and saving keeps unknown fields', async ({
  page,
  hub,
}) => {
  const integration = hub.home.integrations.find(({ id }) => id === 'homeassistant')!
  // A field that the test never touches in the form. It must come back in the saved config below.
  integration.config = { ...integration.config, areas: ['attic'] }
  const { accessToken } = integration.config as { accessToken: string }
  await page.reload()
  await page.getByRole('tab', { name: 'Settings' }).click()
  const url = page.getByLabel('Home Assistant URL')
  await url.fill('http://attic.home.arpa:8123')
  await page.getByRole('switch', { name: 'Enabled' }).click()
  // The switch is labelled with its state, so after the click it has to be looked up under the
  // other name.
  await expect(page.getByRole('switch', { name: 'Disabled' })).not.toBeChecked()
  await expect(button(page, 'Reconnect')).toBeDisabled()
  await page.getByRole('tab', { name: 'Logs' }).click()
  await expect(url).toBeHidden()
  await page.getByRole('tab', { name: 'Settings' }).click()
  await expect(url).toHaveValue('http://attic.home.arpa:8123')

  await page.getByText('Local (Docker)').click()
  await page.getByLabel('Port').fill('8200')
  // For Docker the address follows from the port, 8200 here, and replaces the one typed before in
  // what is tested and saved.
  await expect(page.getByText('http://homeassistant:8200')).toBeVisible()
  await button(page, 'Test Connection').click()
  await expect(page.getByText('✓ Connected to Workshop')).toBeVisible()
  expect(hub.journal.of(`POST ${I}/ha/test-connection`)[0]!.body).toMatchObject({
    url: 'http://homeassistant:8200',
  })
  await button(page, 'Start').click()
  await expect(page.getByText('Running')).toBeVisible()
  // Returning to the tab must load the container's status again.
  hub.faults.fail(`GET ${I}/ha/docker/status`, 502, { error: 'Docker is away' })
  await page.getByRole('tab', { name: 'Logs' }).click()
  await page.getByRole('tab', { name: 'Settings' }).click()
  await expect(page.getByText('— Docker is away')).toBeVisible()
  await button(page, 'Save Settings').click()
  await expect(page.getByText('Settings saved')).toBeVisible()
  // Compares the whole body, so a lost `areas` or a changed token fails. Taking the last PUT
  // leaves out any that came earlier.
  expect(hub.journal.of(`PUT ${I}`).at(-1)!.body).toEqual({
    config: {
      areas: ['attic'],
      installType: 'docker',
      url: 'http://homeassistant:8200',
      accessToken,
      verifySsl: true,
      dockerPort: 8200,
    },
  })
})
