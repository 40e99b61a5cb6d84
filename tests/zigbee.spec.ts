/*
 * Operates the pages of the Zigbee integration: pairing, nodes and their clusters, groups and
 * settings. Each test starts with a `page` that is signed in already, prepares data or faults on
 * the hub where it needs them, and only then calls `open`. The results are checked on the page,
 * and for commands also in `hub.journal`, where the number of requests matters as much as their
 * content.
 */
import type { Page } from '@playwright/test'
import { expect, signIn, test as base } from './hub'

/**
 * Replaces the `page` fixture by one that signs in before it hands the page to the test, so no
 * test here does that itself.
 */
const test = base.extend({
  page: async ({ page, hub }, use) => {
    await signIn(page, hub)
    await use(page)
  },
})

/**
 * The prefix of the hub's routes, as the journal and the faults expect it.
 */
const I = '/integrations/zigbee'
const open = (page: Page) => page.goto('/integrations/zigbee/zigbee')
/**
 * A string matches any part of a name, so "Add" would also find "+ Add Device". Where that
 * matters, the tests call `getByRole` with `exact` instead.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name })

test('the network is open for pairing for four minutes, and a new device appears', async ({
  page,
  hub,
}) => {
  // The tests block service workers, and registering one would break the fake clock.
  await page.addInitScript(() => {
    navigator.serviceWorker.register = () => Promise.reject(new Error('None'))
  })
  // The fake clock has to be there before the page is opened, so that the countdown uses it from
  // its start.
  await page.clock.install()
  await open(page)
  const nodes = page.getByRole('list').filter({ hasText: 'endpoint' }).getByRole('listitem')
  await expect(nodes.first()).toBeVisible()
  const known = await nodes.count()
  await button(page, '+ Add Device').click()
  // Accepts 250 to 259 seconds, because some of the 254 may have passed before the text is read.
  await expect(page.getByText(/Pairing mode active \(25\ds remaining\)/)).toBeVisible()
  expect(hub.journal.of(`POST ${I}/zigbee/permit-join`)[0]!.body).toEqual({ duration: 254 })

  await expect
    .poll(async () => {
      // Every round moves the clock on by ten seconds, so the page's timers fire without real
      // waiting until the new device is listed.
      await page.clock.fastForward(10_000)
      return nodes.count()
    })
    .toBeGreaterThan(known)
  // One second more than the requested 254, so the pairing time is over however much of it the
  // rounds above have used.
  await page.clock.fastForward(255_000)
  await expect(button(page, '+ Add Device')).toBeVisible()
})

test('a node shows its endpoints, clusters and values, and can join a group', async ({
  page,
  hub,
}) => {
  await open(page)
  await button(page, /LIGHT-10/).click()
  await expect(button(page, 'All nodes')).toBeFocused()
  await button(page, /Endpoint 1 \(Profile: 0x0104\)/).click()
  await button(page, /Basic \(0x0000\)/).click()
  await expect(page.getByRole('cell', { name: '"Lindgrove"' })).toBeVisible()
  await button(page, /OTA Upgrade \(0x0019\)/).click()
  await expect(page.getByText('No attributes discovered')).toBeVisible()

  await page.getByRole('button', { name: 'Add', exact: true }).click()
  await page.getByRole('combobox', { name: 'Group' }).click()
  await page.getByRole('option', { name: 'Night Lights (2)' }).click()
  await page.getByRole('button', { name: 'Add', exact: true }).click()
  await expect(page.getByRole('listitem').filter({ hasText: 'Night Lights' })).toContainText(
    '2 members',
  )
  // Splits the first request from the rest, so the two checks together prove that the node was
  // added exactly once.
  const [added, ...more] = hub.journal.of(`POST ${I}/zigbee/groups/2/members`)
  expect(added!.body).toEqual({ ieee: '0x00158d00045f1a20', endpointNumber: 1 })
  expect(more).toEqual([])
})

test('an open network can be closed after a change of tabs, also while a node is interviewed', async ({
  page,
  hub,
}) => {
  await open(page)
  await button(page, /LIGHT-10/).click()
  // The interview stays unanswered, which keeps its button busy for the rest of the test. Creating
  // a group is blocked meanwhile, but opening and closing the network has to work.
  hub.faults.hold(`POST ${I}/zigbee-nodes/0x00158d00045f1a20/interview`)
  await button(page, 'Re-interview').click()
  // Only the command that is running is shown as busy.
  await expect(button(page, 'Re-interview')).toHaveAttribute('aria-busy', 'true')
  await expect(page.getByRole('button', { name: 'Create', exact: true })).toBeDisabled()
  await button(page, '+ Add Device').click()
  await expect(page.getByText('Pairing mode active')).toBeVisible()

  await page.getByRole('tab', { name: 'Devices' }).click()
  await expect(page.getByText('Pairing mode active')).toBeHidden()
  await page.getByRole('tab', { name: 'Nodes' }).click()
  // The notice was gone on the other tab and must return with the time that is left, anything from
  // 200 to 299 seconds, and with its button for stopping.
  await expect(page.getByText(/Pairing mode active \(2\d\ds remaining\)/)).toBeVisible()
  await button(page, /Stop Pairing/).click()
  await expect(button(page, '+ Add Device')).toBeVisible()
  expect(hub.journal.of(`POST ${I}/zigbee/stop-permit-join`)).toHaveLength(1)
})

test('a node with incomplete data doesn’t hide the others', async ({ page, hub }) => {
  // The only complete endpoint still lacks a profile, which the page shows as `0x0000`, and has an
  // empty entry among its clusters.
  const whole = { id: 'e1', endpointNumber: 1, profileId: null, clusters: [null, { id: 'c1' }] }
  const nodes = [
    { ieeeAddress: '0x01', modelId: 'New', endpoints: null },
    { ieeeAddress: '0x02', modelId: 'Half', endpoints: [null, whole] },
  ]
  const groups = [{ id: 'g', groupId: 3, groupName: 'Attic', members: null }]
  // With the status 200 `fail` doesn't cause an error but puts this body in place of the hub's
  // answer.
  hub.faults.fail(`GET ${I}/zigbee-nodes`, 200, { nodes })
  hub.faults.fail(`GET ${I}/zigbee/groups`, 200, { groups })
  await open(page)
  await expect(button(page, /New/)).toContainText('0 endpoints')
  await expect(page.getByRole('listitem').filter({ hasText: 'Attic' })).toContainText('0 members')
  await button(page, /Half/).click()
  await button(page, /Endpoint 1 \(Profile: 0x0000\)/).click()
  // The pattern wants the bracket directly before the number, so it doesn't match the endpoint's
  // own button, which ends in "(Profile: 0x0000)".
  await button(page, /\(0x0000\)$/)
    .last()
    .click()
  await expect(page.getByText('No attributes discovered')).toBeVisible()
})

test('the name of a new group stays in the field until the group exists', async ({ page, hub }) => {
  await open(page)
  const name = page.getByPlaceholder('Group name')
  await name.fill('Night Lights')
  await name.press('Enter')
  await expect(page.getByRole('alert')).toHaveText('There is a group "Night Lights" already')
  await expect(name).toHaveValue('Night Lights')
  await name.fill('  Stairs ')
  // The answer to the first attempt is lost, so the name stays in the field. The second attempt
  // must succeed and empty it, and not be refused like "Night Lights" because the name is taken.
  hub.faults.lose(`POST ${I}/zigbee/groups`)
  await name.press('Enter')
  await expect(page.getByRole('alert')).toContainText('504')
  await name.press('Enter')
  await expect(name).toHaveValue('')
  // The checks below fail if two items match, so they also show that the two attempts left a
  // single group.
  const group = page.getByRole('listitem').filter({ hasText: 'Stairs' })
  await expect(group).toContainText('0 members')
  await group.getByRole('button', { name: 'Delete Stairs' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await expect(group).toBeHidden()
})

test('the adapter is detected, and secrets that are left empty keep their value', async ({
  page,
  hub,
}) => {
  const integration = hub.home.integrations.find(({ id }) => id === 'zigbee')!
  // `legacy` has no field in this test's steps. It is there to show that saving keeps settings
  // that nobody touched.
  integration.config = { networkKey: 'a'.repeat(32), legacy: 1 }
  await open(page)
  await page.getByRole('tab', { name: 'Settings' }).click()
  await button(page, 'Auto-detect').click()
  await expect(page.getByLabel('Serial port path')).toHaveValue('/dev/ttyUSB0')
  await button(page, 'Network Settings').click()
  await page.getByLabel(/^Network Key/).fill('')
  // 40 is above the limit of 26, so this attempt must end with the message. The first PUT in the
  // journal has channel 20, which shows that the refused attempt sent nothing.
  await page.getByLabel(/^Channel/).fill('40')
  await button(page, 'Save Settings').click()
  await expect(page.getByText('This must be a whole number from 11 to 26')).toBeVisible()
  await page.getByLabel(/^Channel/).fill('20')
  await button(page, 'Save Settings').click()
  await expect(page.getByText('Settings saved')).toBeVisible()
  // The whole body is compared: the key is the stored one although its field was emptied, the port
  // comes from the detection, and `adapter` and `panId` are sent although the test neither stored
  // nor typed them.
  expect(hub.journal.of(`PUT ${I}`)[0]!.body).toEqual({
    config: {
      networkKey: 'a'.repeat(32),
      legacy: 1,
      serialPort: '/dev/ttyUSB0',
      adapter: 'auto',
      panId: 6754,
      channel: 20,
    },
  })
})
