/*
 * Checks that open pages catch up with the hub without a reload by the user. Two tables produce
 * one test per page: the first covers pages that failed to load, the second lists that have become
 * outdated. A test makes the hub give errors or empty lists, removes the fault, triggers a refresh
 * and waits for text that the hub's real answer contains. Three triggers are used: a reconnected
 * socket, a tab that becomes visible again, and a timer that a fake clock moves ahead.
 */
import { issueToken } from '../hub/sessions'
import { returnToTab, expect, signIn, test } from './hub'

/**
 * `call` names the request to disturb, in the form that the hub's faults and journal use. `shown`
 * must be text that comes from its answer, or a test would pass without the data.
 */
const pages = [
  { path: '/settings/users', call: 'GET /users', shown: 'Anna Novak' },
  { path: '/settings/logs', call: 'GET /audit-log', shown: 'Anna Novak' },
  { path: '/settings/gallery', call: 'GET /images', shown: 'Kitchen' },
  { path: '/integrations', call: 'GET /integrations', shown: 'Matter' },
  {
    path: '/integrations/matter/matter',
    call: 'GET /integrations/matter/matter-nodes',
    shown: 'Floor Lamp',
  },
]

for (const { path, call, shown } of pages) {
  test(`${path} loads by itself once the hub is available again`, async ({ page, hub }) => {
    await signIn(page, hub)
    // With 99 failures in store, the page's own retries fail too until `clear` is called.
    hub.faults.fail(call, 503, { error: 'Just starting' }, 99)
    await page.goto(path)
    const main = page.getByRole('main')
    await expect(main.getByText('Just starting')).toBeVisible()
    hub.faults.clear()
    hub.dropSockets()
    await expect(main.getByText(shown).first()).toBeVisible()
    await expect(main.getByText('Just starting')).toBeHidden()
  })
}

const lists = [
  { path: '/calendar', call: 'GET /calendar', shown: 'Long run' },
  { path: '/shopping', call: 'GET /shopping', shown: 'Groceries' },
  { path: '/notes', call: 'GET /notes', shown: 'Closing the summer house' },
  { path: '/gallery', call: 'GET /gallery', shown: 'Public' },
  { path: '/alarms', call: 'GET /alarms', shown: 'Good morning, Anna' },
  { path: '/timers', call: 'GET /timers', shown: 'Tea' },
  { path: '/reminders', call: 'GET /reminders', shown: 'Fold the bread dough' },
  { path: '/security', call: 'GET /security/zones', shown: 'House' },
  { path: '/settings/security', call: 'GET /security/zones', shown: 'House' },
  { path: '/irrigation', call: 'GET /irrigation/zones', shown: 'Lawn' },
  { path: '/settings/irrigation', call: 'GET /irrigation/zones', shown: 'Lawn' },
  { path: '/dashboards', call: 'GET /dashboards', shown: 'Worktop' },
]

for (const { path, call, shown } of lists) {
  test(`${path} refreshes when the tab is visible again, after a reconnect and on a timer`, async ({
    page,
    hub,
  }) => {
    // The clock has to be installed before the page loads, so that the app's timers run on it.
    await page.clock.install()
    // The tests block service workers, and checking a blocked one for updates would break the fake
    // clock after a minute.
    await page.addInitScript(() => Reflect.deleteProperty(Navigator.prototype, 'serviceWorker'))
    await signIn(page, hub)
    hub.faults.fail(call, 200, [], 99)
    await page.goto(path)
    const entry = page.getByRole('main').getByText(shown).first()
    // The entry is also hidden before anything has loaded. Wait until the hub was asked, so that
    // its absence comes from the empty answer.
    await expect.poll(() => hub.journal.of(call).length).toBeGreaterThan(0)
    await expect(page.getByRole('main')).toBeVisible()
    await expect(entry).toBeHidden()
    hub.faults.clear()
    await returnToTab(page)
    await expect(entry).toBeVisible()

    // Now the other way round: the hub returns an empty list, so the entry disappears only if the
    // reconnect loads the list again.
    hub.faults.fail(call, 200, [], 99)
    hub.dropSockets()
    await expect(entry).toBeHidden()

    hub.faults.clear()
    // Jumping ten minutes ahead closes the socket, and a reconnect would refresh the list. Refuse
    // sockets, so that only the timer can do so.
    hub.faults.refuseSockets = true
    await page.clock.fastForward('10:00')
    await expect(entry).toBeVisible()
  })
}

test('an open page refreshes the names of the home, panels and audio zones', async ({
  page,
  hub,
}) => {
  const { home } = hub
  await page.clock.install()
  await page.addInitScript(() => Reflect.deleteProperty(Navigator.prototype, 'serviceWorker'))
  await signIn(page, hub)
  await page.goto('/media')
  const headers = { Authorization: `Bearer ${issueToken('access', 'anna')}` }
  const rename = async (word: string) => {
    home.name = `${word} House`
    home.panels[0]!.name = `${word} Panel`
    const data = { name: `${word} Zone` }
    await page.request.put('/api/audio-zones/downstairs', { headers, data })
  }
  // Panels and audio zones are on different tabs, so the check has to switch between them.
  const areShown = async (word: string) => {
    await expect(page.getByRole('link', { name: `${word} House` })).toBeVisible()
    await page.getByRole('tab', { name: 'Players' }).click()
    await expect(page.getByRole('main').getByText(`${word} Panel`).first()).toBeVisible()
    await page.getByRole('tab', { name: 'Zones' }).click()
    await expect(page.getByRole('main').getByText(`${word} Zone`).first()).toBeVisible()
  }
  // Wait for the page to load with the old names. Otherwise its first load could already bring the
  // new ones, and no refresh would be needed.
  await expect(page.getByRole('tab', { name: 'Zones' })).toBeVisible()
  await rename('Blue')
  await returnToTab(page)
  await areShown('Blue')
  await rename('Green')
  // Jumping ten minutes ahead closes the socket, and a reconnect would refresh the lists. Refuse
  // sockets, so that only the timer can do so.
  hub.faults.refuseSockets = true
  await page.clock.fastForward('10:00')
  await areShown('Green')
})
