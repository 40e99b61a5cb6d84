/*
 * Drives the Z-Wave page in a browser against a hub that the tests can inspect and steer. Every
 * test starts signed in on that page, clicks through a flow, and then compares what the page shows
 * with the requests in `hub.journal`. `hub.faults` replaces or holds the hub's answers, which
 * makes refusals, silent devices and slow commands reproducible. A fault given no count is used up
 * by one request, so the next identical request gets the hub's usual answer.
 */
import type { Page } from '@playwright/test'
import { expect, signIn, test as base } from './hub'

/**
 * Signing in comes first because the fixture then goes straight to the Z-Wave page. The test body
 * runs inside `use`, with the same `hub` that the fixture signed in to.
 */
const test = base.extend({
  page: async ({ page, hub }, use) => {
    await signIn(page, hub)
    await page.goto('/integrations/zwave/zwave')
    await use(page)
  },
})

const I = '/integrations/zwave'
/**
 * A string name matches any part of the button's name and ignores case.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name })
const include = (page: Page) => button(page, '+ Include Device').click()
const grantDialog = (page: Page) => page.getByRole('dialog', { name: 'Grant Security Keys' })
const keyDialog = (page: Page) => page.getByRole('dialog', { name: 'Verify Device DSK' })

test('a lock is paired with its security keys and becomes a device', async ({ page, hub }) => {
  await include(page)
  await expect(page.getByText('Inclusion mode active')).toBeVisible()
  await grantDialog(page).getByRole('checkbox', { name: 'S0 (Legacy)' }).click()
  await grantDialog(page).getByRole('button', { name: 'Grant', exact: true }).click()
  const grants = () => hub.journal.of(`POST ${I}/zwave/s2-grant`).map(({ body }) => body)
  // Polls because the click doesn't wait for the request. Comparing the whole list also catches a
  // second grant.
  await expect.poll(grants).toEqual([{ securityClasses: [7, 6, 5], clientSideAuth: false }])

  const pin = keyDialog(page).getByLabel('PIN')
  // The five blanks are the digits that the user has to type: four keep Verify disabled, and with
  // five, Enter submits.
  await expect(keyDialog(page)).toContainText('_____-31849-')
  await pin.fill('1234')
  await expect(keyDialog(page).getByRole('button', { name: 'Verify' })).toBeDisabled()
  await pin.fill('12345')
  await pin.press('Enter')
  // The locator is looked up anew at each use, so it can precede the node. The dash keeps "Node
  // 10" from matching "Node 100".
  const node = page.getByRole('listitem').filter({ hasText: 'Node 10 —' })
  await expect(node).toContainText('Ready')
  await expect(page.getByText('Inclusion mode active')).toBeHidden()

  await node.getByRole('button', { name: /Node 10/ }).click()
  await expect(node).toContainText('S2 Access Control')
  await node.getByRole('button', { name: 'Create Devices' }).click()
  await expect(page.getByText('The devices of node 10 are in')).toBeVisible()
  await expect(node).not.toContainText('Creating devices')
  await page.getByRole('tab', { name: 'Devices' }).click()
  await expect(page.getByRole('row', { name: /Workbench Plug|Shed/ })).toContainText('10')
})

test('cancelling or leaving a pairing also ends it on the controller', async ({ page, hub }) => {
  await include(page)
  await grantDialog(page).getByRole('button', { name: 'Grant', exact: true }).click()
  await keyDialog(page).getByRole('button', { name: 'Cancel' }).click()
  await expect(page.getByRole('alert')).toHaveText('Pairing was cancelled')
  // Cancelling still answers the hub, with `false` instead of digits. The alert awaited above
  // shows that the answer has gone out, so no polling is needed.
  expect(hub.journal.of(`POST ${I}/zwave/s2-verify-dsk`)[0]!.body).toEqual({ pin: false })

  // If the hub still waited for the first device, it would refuse to include another one.
  await include(page)
  await expect(grantDialog(page)).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(grantDialog(page)).toBeHidden()
  // Index 1 is this second pairing, as the first grant came from the cancelled one. Escape grants
  // an empty list of keys.
  expect(hub.journal.of(`POST ${I}/zwave/s2-grant`)[1]!.body).toMatchObject({ securityClasses: [] })
  await expect(page.getByRole('listitem').filter({ hasText: 'Node 10 —' })).toBeVisible()

  // No device responds here, because its dialogs would cover the tabs.
  hub.faults.fail(`POST ${I}/zwave/include`, 200, {})
  // Starts listening before the click, since a response that arrives earlier would be missed.
  const started = page.waitForResponse(`**${I}/zwave/include`)
  await include(page)
  await (await started).finished()
  await page.getByRole('tab', { name: 'Network' }).click()
  // Leaving the tab sends the stop. The total of one also shows that the two earlier pairings sent
  // none.
  await expect.poll(() => hub.journal.of(`POST ${I}/zwave/stop-inclusion`).length).toBe(1)
  await page.getByRole('tab', { name: 'Nodes' }).click()
  await include(page)
  await expect(grantDialog(page)).toBeVisible()
  // Two pairings with dialogs, the one without a device and the last one make four. A refusal
  // would show here as another status.
  expect(hub.journal.of(`POST ${I}/zwave/include`).map(({ status }) => status)).toEqual([
    200, 200, 200, 200,
  ])
})

test('a controller that still waits for an earlier pairing can be freed', async ({ page }) => {
  await include(page)
  await expect(grantDialog(page)).toBeVisible()
  // A reload makes the page forget the pairing while the hub still waits for it, so the next
  // attempt is refused.
  await page.reload()
  await include(page)
  await expect(page.getByRole('alert')).toContainText('busy with another device')
  await button(page, 'Free the controller').click()
  await expect(page.getByRole('alert')).toBeHidden()
  await include(page)
  await expect(grantDialog(page)).toBeVisible()
})

test('the list of nodes is refreshed after a pairing is stopped, and when the hub returns', async ({
  page,
  hub,
}) => {
  // Clears the previous list before setting the next, which then answers every request for nodes
  // until the next `clear()`.
  const nowThereIs = (id: number) => {
    hub.faults.clear()
    hub.faults.fail(`GET ${I}/zwave-nodes`, 200, { nodes: [{ id }] }, Infinity)
  }
  // No device responds here either.
  hub.faults.fail(`POST ${I}/zwave/include`, 200, {})
  await include(page)
  // The request must reach the hub before `nowThereIs` clears all faults, or it would lose its
  // prepared answer and a device would respond.
  await expect.poll(() => hub.journal.of(`POST ${I}/zwave/include`)).toHaveLength(1)
  nowThereIs(42)
  await button(page, 'Stop Inclusion').click()
  await expect(page.getByText('Node 42')).toBeVisible()
  nowThereIs(43)
  // The hub's list already holds node 43, but the page shows it only if it asks again after
  // reconnecting.
  hub.dropSockets()
  await expect(page.getByText('Node 43')).toBeVisible()
})

test('a refused pairing says why, and a node that doesn’t respond is reported', async ({
  page,
  hub,
}) => {
  hub.faults.fail(`POST ${I}/zwave/include`, 409, { error: 'The controller is busy' })
  await include(page)
  await expect(page.getByRole('alert')).toHaveText('The controller is busy')
  await expect(button(page, '+ Include Device')).toBeVisible()

  const node = page.getByRole('listitem').filter({ hasText: 'Repeater' })
  await node.getByRole('button', { name: /Repeater/ }).click()
  await node.getByRole('button', { name: 'Heal Node' }).click()
  await expect(node.getByRole('status')).toHaveText('Node 9 does not answer')
  await node.getByRole('button', { name: 'Remove' }).click()
  // Looks inside the confirmation, because the node has a Remove button of its own.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Remove' }).click()
  await expect(node).toBeHidden()

  await page.getByRole('tab', { name: 'Network' }).click()
  await button(page, 'Heal Network').click()
  await expect(page.getByRole('log')).toContainText('[done] 7 of 7 nodes healed')
  await expect(button(page, 'Heal Network')).toBeVisible()
})

test('pairing and removal end with their own buttons, and a node runs one command at a time', async ({
  page,
  hub,
}) => {
  // No device responds here either.
  hub.faults.fail(`POST ${I}/zwave/include`, 200, {})
  hub.faults.fail(`POST ${I}/zwave/exclude`, 200, {})
  await include(page)
  await button(page, 'Remove Device').click()
  // `hold` returns the function that releases the answer. With the end of pairing still pending,
  // removal must be able to finish on its own.
  const answer = hub.faults.hold(`POST ${I}/zwave/stop-inclusion`)
  await button(page, 'Stop Inclusion').click()
  await button(page, 'Stop Removal').click()
  await expect(button(page, 'Remove Device')).toBeVisible()
  expect(hub.journal.of(`POST ${I}/zwave/stop-exclusion`)).toHaveLength(1)
  answer()
  await expect(button(page, '+ Include Device')).toBeVisible()

  const node = page.getByRole('listitem').filter({ hasText: 'Repeater' })
  await node.getByRole('button', { name: /Repeater/ }).click()
  // Keeps the interview running, so the disabled buttons can be checked without a race.
  const told = hub.faults.hold(`POST ${I}/zwave/nodes/9/interview`)
  await node.getByRole('button', { name: 'Re-interview' }).click()
  for (const name of ['Create Devices', 'Heal Node', 'Remove']) {
    await expect(node.getByRole('button', { name })).toBeDisabled()
  }
  told()
  await expect(node.getByRole('button', { name: 'Remove' })).toBeEnabled()
})

test('keys are generated at random, masked, and saved without changing other settings', async ({
  page,
  hub,
}) => {
  const integration = hub.home.integrations.find(({ id }) => id === 'zwave')!
  // Changes the hub's own settings, so the page has to be reloaded to read them. They must come
  // back unchanged in the saved body below.
  integration.config = { rfRegion: 'USA', serialPort: '/dev/gone', logLevel: 'debug' }
  await page.reload()
  await page.getByRole('tab', { name: 'Settings' }).click()
  const key = page.getByLabel('S0 Legacy Key', { exact: true })
  await key.fill('not a key')
  await button(page, 'Save Settings').click()
  await expect(page.getByRole('alert')).toContainText('32 hexadecimal digits')
  expect(hub.journal.of(`PUT ${I}`)).toHaveLength(0)

  const another = button(page, 'Generate random key').first()
  await another.click()
  // Waits for the generated key first, because `inputValue` reads the field at once without
  // retrying.
  await expect(key).toHaveValue(/^[\da-f]{32}$/)
  const first = await key.inputValue()
  await another.click()
  await expect(key).not.toHaveValue(first)
  const second = await key.inputValue()
  await expect(key).toHaveAttribute('type', 'password')

  hub.faults.fail(`PUT ${I}`, 503, { error: 'The controller restarts' })
  await button(page, 'Save Settings').click()
  await expect(page.getByRole('alert')).toHaveText('The controller restarts')
  // A failed save must keep the typed key, so that the second click can send it again.
  await expect(key).toHaveValue(second)
  await button(page, 'Save Settings').click()
  await expect(page.getByText('Settings saved')).toBeVisible()
  // Index 0 is the refused save. The exact comparison fails if a setting is lost or added.
  expect(hub.journal.of(`PUT ${I}`)[1]!.body).toEqual({
    config: {
      rfRegion: 'USA',
      serialPort: '/dev/gone',
      logLevel: 'debug',
      s0LegacyKey: second,
      s2UnauthenticatedKey: '',
      s2AuthenticatedKey: '',
      s2AccessControlKey: '',
    },
  })
})
