/*
 * Tests the KNX integration page: its monitors, logs, settings, project import and access tokens,
 * and finally the datapoint pages of other integrations. The tests act from two sides: they use
 * the page as a person would, and they change the home, emit events or delay and refuse answers in
 * the hub behind it. Several hold an answer, change something in the page and then release it, to
 * see that the late answer overwrites nothing. Emitted events need a connected socket, so those
 * tests wait for it first.
 */
import type { Page } from '@playwright/test'
import { readFile } from 'node:fs/promises'
import type { BusTelegram } from '../src/integrations/knx/monitor/telegrams'
import { expect, waitForSocket, signIn, test } from './hub'

/**
 * Loads the page afresh before it picks the tab, so state kept in the page is lost. Tests that
 * need such state, like a save still under way, click the tab directly.
 */
async function openTab(page: Page, name: string) {
  await page.goto('/integrations/knx/knx')
  await page.getByRole('tab', { name }).click()
}

test('the group monitor shows a lamp that is switched in another browser, also after a reconnect', async ({
  page,
  browser,
  hub,
}) => {
  await signIn(page, hub, 'tomaz@home.example')
  await openTab(page, 'Group Monitor')
  await page.getByRole('button', { name: 'Start Monitor' }).click()
  const values = page.getByRole('region', { name: 'Group address values' })
  await expect(values).toContainText('No telegrams received yet')

  const other = await browser.newPage({ baseURL: hub.url })
  await signIn(other, hub)
  await other.goto('/devices')
  // The lamp starts from a known state, so that the click below surely switches it off.
  hub.home.setValue('hall-light', 'on_off', true)
  await other.getByPlaceholder('Search devices...').fill('hall light')
  const lamp = other.getByRole('button', { name: 'Hall Light' })
  await expect(lamp).toContainText('On')
  await lamp.click()
  // A name can occur in several rows. New telegrams are added at the bottom, so the last match is
  // the latest.
  const told = (name: string, value: string) =>
    expect(values.getByRole('row').filter({ hasText: name }).last()).toContainText(value)
  await told('Hall Light On/Off Status', 'OFF')
  hub.home.setValue('living-ceiling', 'brightness', 0)
  await told('Living Room Ceiling Light Brightness Status', '0.00')

  await openTab(other, 'Group Monitor')
  await other.getByRole('button', { name: 'Start Monitor' }).click()
  await expect(other.getByRole('alert')).toContainText('Tomaž Kranjc is watching')

  // Counted before the sockets are dropped, because the page may start the monitor again right
  // after. One more start shows that it does so without a click.
  const starts = hub.journal.of('POST /integrations/knx/monitor/group/start').length
  hub.dropSockets()
  await expect
    .poll(() => hub.journal.of('POST /integrations/knx/monitor/group/start').length)
    .toBe(starts + 1)
  // A value that is set before the socket is back may reach nobody, so setting and checking are
  // repeated together. The short timeout keeps each round brief.
  await expect(async () => {
    hub.home.setValue('hall-light', 'on_off', true)
    await expect(
      values.getByRole('row').filter({ hasText: 'Hall Light On/Off Status' }).last(),
    ).toContainText('ON', { timeout: 500 })
  }).toPass()
  // This value was not sent again, so its row must have outlived the reconnect.
  await told('Living Room Ceiling Light Brightness Status', '0.00')

  // Leaving the tab must stop the monitor in the hub, which frees it for the other browser.
  const ends = hub.journal.of('POST /integrations/knx/monitor/group/stop').length
  await page.getByRole('tab', { name: 'Logs' }).click()
  await expect
    .poll(() => hub.journal.of('POST /integrations/knx/monitor/group/stop').length)
    .toBe(ends + 1)
  // The other browser was disconnected as well, and may need a moment longer to reconnect.
  const stop = other.getByRole('button', { name: 'Stop Monitor' })
  // A round starts the monitor only if the stop button is absent, since the start button may be
  // gone after an earlier round. A failed click or a late answer just leads to the next round.
  await expect(async () => {
    if ((await stop.count()) === 0) {
      await other.getByRole('button', { name: 'Start Monitor' }).click({ timeout: 1000 })
    }
    await expect(stop).toBeVisible({ timeout: 3000 })
  }).toPass()
  await other.close()
})

test('the newest telegram stays visible while auto-scroll is on', async ({ page, hub }) => {
  await signIn(page, hub)
  await openTab(page, 'Group Monitor')
  await page.getByRole('button', { name: 'Start Monitor' }).click()
  await expect(page.getByText('No telegrams received yet')).toBeAttached()
  await waitForSocket(hub)
  const hear = (addressName: string) =>
    hub.hub.emit('monitor:group:value', { destination: '1/2/3', protocolData: { addressName } })
  // Fifty rows make the table long enough that the newest one needs scrolling to be seen.
  for (let number = 1; number <= 50; number++) hear(`Lamp ${number}`)
  const newest = page.getByRole('row', { name: 'Hall' }).last()
  for (const [width, height] of [
    [390, 844],
    [800, 1280],
    [1280, 800],
  ] as const) {
    await page.setViewportSize({ width, height })
    // Sent after the resize, so each size has to scroll to a new row. The locator finds the last
    // match again on each use.
    hear('Hall')
    await expect(newest).toBeInViewport({ ratio: 0.9 })
    // The table sticks to the lower edge and may cover the form. Its fields must still be reachable
    // with the keyboard.
    await page.getByLabel('Group Address', { exact: true }).focus()
    await page.keyboard.press('Tab')
    // A trial click runs the checks of a real one without clicking. It fails if the table still
    // covers the field after Tab has moved the focus there.
    await page.getByRole('textbox', { name: 'Value' }).click({ trial: true })
  }
  await page.getByRole('checkbox', { name: 'Auto-scroll' }).click()
  await page.getByRole('button', { name: 'Stop Monitor' }).scrollIntoViewIfNeeded()
  await expect(newest).not.toBeInViewport()
})

test('a long log renders only lines near the screen, and new ones don’t move those being read', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await openTab(page, 'Logs')
  const log = page.getByRole('region', { name: 'Integration Logs' })
  // One heading row and three entries that the hub had from the start. They count towards the
  // total further down.
  await expect(log.getByRole('row')).toHaveCount(4)
  await waitForSocket(hub)
  const write = (number: number) => {
    const timestamp = new Date().toISOString()
    const entry = { timestamp, severity: 'info', eventType: 'telegram', message: `Line ${number}.` }
    hub.hub.emit('logs:knx', entry)
  }
  for (let number = 1; number <= 300; number++) write(number)
  await expect(log.getByRole('row').nth(1)).toContainText('Line 300.')
  // The log holds 303 entries by now, so most of them must be absent from the page.
  expect(await log.getByRole('row').count()).toBeLessThan(60)
  // The jump to the end is repeated until the line is in view, as the height of the log can change
  // while other rows are rendered.
  await expect(async () => {
    await log.evaluate((frame) => {
      frame.scrollIntoView({ block: 'end' })
      frame.scrollTo(0, frame.scrollHeight)
    })
    await expect(log.getByText('Line 1.', { exact: true })).toBeInViewport({ timeout: 100 })
  }).toPass({ intervals: [50] })
  // New lines must not scroll the log while older ones are being read.
  write(301)
  // The total of 304 is the three first entries plus 301 lines. Waiting for it proves that the new
  // line has arrived; otherwise the next check could pass before anything had a chance to move.
  await expect(page.getByText('304', { exact: true }).first()).toBeVisible()
  await expect(log.getByText('Line 1.', { exact: true })).toBeInViewport()
  await log.evaluate((frame) => frame.scrollTo(0, 0))
  await expect(log.getByRole('row').nth(1)).toContainText('Line 301.')
  expect(await log.getByRole('row').count()).toBeLessThan(60)
})

test('the bus monitor keeps a thousand telegrams, and exports those that match the filter', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await openTab(page, 'Bus Monitor')
  await page.getByRole('button', { name: 'Start Monitoring' }).click()
  await expect(page.getByText('Waiting for telegrams...')).toBeVisible()
  await waitForSocket(hub)

  // The number ends up in both the time and the destination. `more` is spread last, so it replaces
  // the defaults.
  const send = (number: number, more: Partial<BusTelegram> = {}) =>
    hub.hub.emit('monitor:bus:telegram', {
      timestamp: `2026-01-31T12:00:00.${number}Z`,
      source: '1.1.7',
      destination: `1/2/${number}`,
      apciName: 'Write',
      payloadHex: '0c1a',
      ...more,
    })
  // These are 1001 telegrams, one more than the monitor keeps. The count stays at 1000, and the
  // newest is at the top, right below the heading row.
  for (let number = 0; number <= 1000; number++) send(number)
  const rows = page.getByRole('region', { name: 'Bus telegrams' }).getByRole('row')
  await expect(page.getByRole('button', { name: 'Clear (1000)' })).toBeVisible()
  // `data-stays` prevents an automatic update from reloading the page and dropping the telegrams.
  await expect(page.locator('[data-stays]')).toContainText('Clear (1000)')
  await expect(rows.nth(1)).toContainText('1/2/1000')
  expect(await rows.count()).toBeLessThan(60)

  await page.getByRole('button', { name: 'Pause' }).click()
  // What arrives during the pause is dropped, not shown later: after resuming, the odd telegram
  // sits directly above 1/2/1000, with no 1/2/1 in between.
  send(1)
  await page.getByRole('button', { name: 'Resume' }).click()
  send(2, { source: '=1+1', apciName: 'Odd "one"', payloadHex: '' })
  await expect(rows.nth(1)).toContainText('Odd')
  await expect(rows.nth(2)).toContainText('1/2/1000')

  await page.getByLabel('Source Address').fill('=')
  // The heading row and the one telegram whose source contains an equals sign.
  await expect(rows).toHaveCount(2)
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Export CSV' }).click()
  const file = await download
  expect(file.suggestedFilename()).toMatch(/^bus-monitor-.*Z\.csv$/)
  // Every field is quoted, and a quote inside one is doubled. The apostrophe before =1+1 makes a
  // spreadsheet take it as text instead of a formula. An empty payload stays empty, while the DPT
  // that the telegram doesn't have becomes a dash.
  expect(await readFile(await file.path(), 'utf8')).toBe(
    '"Time","Source","Destination","APCI","Payload","DPT"\n' +
      `"2026-01-31T12:00:00.2Z","'=1+1","1/2/2","Odd ""one""","","-"`,
  )
})

test('connection settings are saved automatically, and fields that the form doesn’t know are kept', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/integrations/knx/knx')
  // Looked up on each call, so that the polls below see the current entry of the hub.
  const saved = () => hub.home.integrations.find(({ id }) => id === 'knx')!
  const before = saved().config
  await expect(page.getByText('Messages Sent')).toBeVisible()
  const statistics = () => hub.journal.of('GET /integrations/knx/stats').length
  const first = statistics()
  await page.getByLabel('KNX IP Address').fill('192.168.1.99')
  await waitForSocket(hub)
  // The event brings the hub's own copy of the settings. The page must take over the new
  // connection state, and still save the address that was typed just before.
  hub.hub.emit('integration:updated', { ...saved(), connected: false })
  await expect(page.getByText('Enable or disable this integration (Disconnected)')).toBeVisible()
  await page.getByLabel('Integration Name').fill('Wires')
  await expect
    .poll(() => saved().config)
    .toEqual({
      ...before,
      address: '192.168.1.99',
      interface: '',
      localEchoInTunneling: true,
    })
  await expect.poll(statistics).toBeGreaterThan(first)
  await expect(page.getByLabel('Integration Name')).toHaveValue('Wires')
  // Set before the blur, because leaving the field is what sends the name. After the refusal the
  // typed name must stay, so that it can be sent again.
  hub.faults.fail('PUT /integrations/knx', 500, { error: 'Disk full' })
  await page.getByLabel('Integration Name').blur()
  await expect(page.getByText('Failed to save name: Disk full')).toBeVisible()
  await expect(page.getByLabel('Integration Name')).toHaveValue('Wires')

  await page.getByRole('button', { name: 'Discover KNX IP Interfaces' }).click()
  // Picking an interface fills in its address and port and saves them without a further step. The
  // second pick below must replace the first one.
  await page.getByRole('button', { name: 'Garage' }).click()
  await expect(page.getByLabel('KNX IP Address')).toBeFocused()
  await expect.poll(() => saved().config).toMatchObject({ address: '192.168.1.21', port: 3671 })
  await expect(page.getByText('Connection settings saved')).toBeVisible()
  await page.getByRole('button', { name: 'Distribution Board' }).click()
  await expect.poll(() => saved().config).toMatchObject({ address: '192.168.1.20', port: 3671 })
})

test('a slow save keeps another user’s changes, text typed meanwhile and the chosen file', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/integrations/knx/knx')
  const knx = hub.home.integrations.find(({ id }) => id === 'knx')!
  const address = page.getByLabel('KNX IP Address')
  await expect(address).not.toHaveValue('')
  // Changed in the hub after the page has loaded, as another user would do it. The page still has
  // the old value, and saving the address must not write that back.
  knx.config = { ...knx.config, physicalAddress: '1.1.9' }
  await address.fill('192.168.1.99')
  await page.locator('input[type=file]').setInputFiles({
    name: 'house.knxproj',
    mimeType: 'application/zip',
    buffer: Buffer.from('PK'),
  })
  const put = 'PUT /integrations/knx'
  const answerNow = hub.faults.hold(put)
  await address.blur()
  await expect(page.getByRole('button', { name: 'Saving...' })).toBeVisible()
  // Typed while the save is under way. The answer may bring in the other user's physical address
  // but must leave this half-typed name and the chosen file alone.
  await page.getByLabel('Integration Name').fill('House Wi')
  answerNow()
  await expect(page.getByText('Connection settings saved')).toBeVisible()
  await expect(page.getByLabel('Physical Address')).toHaveValue('1.1.9')
  await expect(page.getByLabel('Integration Name')).toHaveValue('House Wi')
  await expect(page.getByRole('button', { name: 'Import Project' })).toBeVisible()
  expect(knx.config).toMatchObject({ address: '192.168.1.99', physicalAddress: '1.1.9' })

  // The settings tab is left and opened again during this save. The field must then show the
  // address being saved, not the previous 192.168.1.99.
  const answerLate = hub.faults.hold(put)
  await address.fill('192.168.1.7')
  await address.blur()
  await expect(page.getByRole('button', { name: 'Saving...' })).toBeVisible()
  await page.getByRole('tab', { name: 'Group Monitor' }).click()
  await page.getByRole('button', { name: 'Start Monitor' }).click()
  await expect(page.getByText('No telegrams received yet')).toBeVisible()
  await page.getByRole('tab', { name: 'Settings' }).click()
  await expect(address).toHaveValue('192.168.1.7')
  // Passing through a field without a change must not bring back old values while the save is
  // still running.
  await page.getByLabel('Port').focus()
  await page.getByLabel('Port').blur()
  answerLate()
  await expect(address).toHaveValue('192.168.1.7')
  await expect(page.getByText('Connection settings saved')).toBeVisible()
  expect(knx.config).toMatchObject({ address: '192.168.1.7', port: 3671 })

  // Saving one field must not send another one that is still being typed.
  const connectNow = hub.faults.hold('POST /integrations/knx/connection/reconnect')
  await address.fill('192.168.1.8')
  await page.getByLabel('Port').fill('3672')
  await expect.poll(() => knx.config?.address).toBe('192.168.1.8')
  const physical = page.getByLabel('Physical Address')
  await physical.fill('1.1.')
  connectNow()
  // The port is saved, but the unfinished 1.1. stays in its field only, and the hub keeps 1.1.9.
  // It is sent once the field is complete and left.
  await expect.poll(() => knx.config).toMatchObject({ port: 3672, physicalAddress: '1.1.9' })
  await expect(physical).toHaveValue('1.1.')
  await physical.fill('1.1.4')
  await physical.blur()
  await expect.poll(() => knx.config?.physicalAddress).toBe('1.1.4')
})

test('a monitor keeps running when a save that began earlier ends', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/integrations/knx/knx')
  const name = page.getByLabel('Integration Name')
  await expect(name).not.toHaveValue('')
  // The renaming is still unanswered when the monitor starts. Its late answer changes the heading,
  // which must not restart the monitor or clear it.
  const answerNow = hub.faults.hold('PUT /integrations/knx')
  await name.fill('Wires')
  await page.getByRole('tab', { name: 'Group Monitor' }).click()
  await page.getByRole('button', { name: 'Start Monitor' }).click()
  await expect(page.getByText('No telegrams received yet')).toBeVisible()
  answerNow()
  await expect(page.getByRole('heading', { name: 'Wires' })).toBeVisible()
  // Switching on first makes the OFF a real change, whatever state the lamp was in.
  hub.home.setValue('hall-light', 'on_off', true)
  hub.home.setValue('hall-light', 'on_off', false)
  await expect(page.getByRole('region', { name: 'Group address values' })).toContainText('OFF')
  // A single start shows that the monitor ran through, rather than being stopped and started
  // again.
  expect(hub.journal.of('POST /integrations/knx/monitor/group/start')).toHaveLength(1)
})

test('a project import adds devices, and deleting them all requires typing DELETE', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/integrations/knx/knx')
  // Both files have the same name, so only their content decides: the hub refuses the first text
  // and accepts PK as a project.
  const choose = (text: string) =>
    page.locator('input[type=file]').setInputFiles({
      name: 'house.knxproj',
      mimeType: 'application/zip',
      buffer: Buffer.from(text),
    })
  await choose('no archive')
  await page.getByRole('button', { name: 'Import Project' }).click()
  await expect(page.getByText('house.knxproj is not an ETS project')).toBeVisible()
  await choose('PK')
  await page.getByRole('button', { name: 'Import Project' }).click()
  await expect(page.getByText('Import Successful!')).toBeVisible()
  await expect(page.getByRole('listitem').filter({ hasText: 'Attic Light' })).toContainText('new')

  await page.getByRole('button', { name: 'Delete All Devices' }).click()
  const dialog = page.getByRole('dialog')
  const word = dialog.getByLabel('To confirm')
  const confirm = dialog.getByRole('button', { name: 'Delete All Devices' })
  // The word must match in upper case too.
  await word.fill('delete')
  await expect(confirm).toBeDisabled()
  await word.fill('DELETE')
  hub.faults.fail('DELETE /integrations/knx/devices', 500, { error: 'Busy' })
  await confirm.click()
  await expect(dialog).toContainText('Busy')
  await expect(word).toHaveValue('DELETE')
  // The word survives the refusal, so Enter in the field is enough for the second try.
  await word.press('Enter')
  await expect(dialog).toBeHidden()
  expect(hub.home.devices.some(({ integrationId }) => integrationId === 'knx')).toBe(false)
})

test('deleted devices disappear without an event, and an import that fails late still shows its error', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await openTab(page, 'Devices')
  const sensor = page.getByRole('button', { name: 'Living Room Air' })
  await expect(sensor).toBeVisible()
  await page.getByRole('tab', { name: 'Settings' }).click()
  // Replaces the content of the same array, so whoever holds it sees the change. The filter runs
  // before `splice` empties the array, as arguments are evaluated first.
  const keep = (isKept: (device: { id: string; integrationId?: string | null }) => boolean) =>
    hub.home.devices.splice(0, Infinity, ...hub.home.devices.filter(isKept))
  // The sensor goes while another tab is open. The page has shown it before and must notice on
  // returning that it is gone.
  keep(({ id }) => id !== 'living-air')
  await page.locator('input[type=file]').setInputFiles({
    name: 'house.knxproj',
    mimeType: 'application/zip',
    buffer: Buffer.from('no archive'),
  })
  // The import is held while its tab is left and the devices are deleted. Its error must then
  // appear although the settings are no longer on screen.
  const answerNow = hub.faults.hold('POST /integrations/knx/ets-import')
  await page.getByRole('button', { name: 'Import Project' }).click()
  await expect(page.getByRole('button', { name: 'Importing...' })).toBeVisible()
  await page.getByRole('tab', { name: 'Devices' }).click()
  await expect(sensor).toBeHidden()

  // The request is answered in the browser and doesn't reach the hub, which therefore can't
  // announce the deletion. The list has to be refreshed because of the answer alone.
  await page.route('**/api/integrations/knx/devices', async (route) => {
    keep(({ integrationId }) => integrationId !== 'knx')
    await route.fulfill({ json: { success: true } })
  })
  await page.getByRole('button', { name: 'Delete All Devices' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('To confirm').fill('DELETE')
  await dialog.getByRole('button', { name: 'Delete All Devices' }).click()
  await expect(page.getByText('No devices found for this integration.')).toBeVisible()

  answerNow()
  await expect(page.getByText('house.knxproj is not an ETS project')).toBeVisible()
})

test('a token can be copied in browsers that block the clipboard', async ({ page, hub }) => {
  await signIn(page, hub)
  await openTab(page, 'Remote Access')
  await page.evaluate(() => {
    // Without this object the page has to copy by selecting text and firing a copy event, which
    // the listener below records in the title.
    Object.defineProperty(navigator, 'clipboard', { value: undefined })
    document.addEventListener('copy', () => {
      // Text selected inside an input may not be part of the document's selection, so the value of
      // the focused field is the fallback.
      document.title = String(getSelection()) || (document.activeElement as HTMLInputElement).value
    })
  })
  await page.getByRole('button', { name: 'Generate Token' }).click()
  await page.getByRole('button', { name: 'Copy' }).click()
  await expect(page.getByText('Token copied to clipboard!')).toBeVisible()
  // The token is random to the test, so only its length is checked. It rules out that a short
  // label was copied.
  expect((await page.title()).length).toBeGreaterThan(40)
  await page.getByRole('button', { name: 'Revoke' }).click()
  await expect(page.getByText('stays valid until')).toBeVisible()
  await expect(page.getByText('Active Tokens')).toBeHidden()
  await expect(page.getByText('Recent Tokens')).toBeVisible()
})

test('each type of integration shows its own datapoints', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/integrations/modbus/datapoints')
  const table = page.getByRole('region', { name: 'Modbus Datapoints' })
  await expect(table.getByRole('row', { name: '1:110 Burner' })).toContainText('ON')
  await page.goto('/integrations/matter/datapoints')
  await page
    .getByRole('button', { name: /^Node \d/ })
    .first()
    .click()
  await page.getByRole('button', { name: 'Endpoint 1' }).click()
  await expect(page.getByRole('row', { name: 'On/Off' })).toContainText('RW')
  await page.goto('/integrations/modbus/knx')
  // The list is compared in full and in order, so a KNX monitor tab would fail here even though
  // the address ends in knx.
  await expect(page.getByRole('tab')).toHaveText(['Settings', 'Data Points', 'Logs'])
})
