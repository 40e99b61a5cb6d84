/*
 * Tests calls between users, the doorbell, announcements and the list of contacts, with real pages
 * for some participants and bare socket clients for others. Events enter either through a page or
 * directly through the hub's sockets and internal events, and the results are read from the pages,
 * the hub's journal and the commands a panel receives. Listeners have to be in place before the
 * step that causes an event, since a missed event isn't repeated for them. The counters from
 * `./connections` show whether sound arrives and whether a microphone is still open afterwards.
 */
import type { Browser, Page } from '@playwright/test'
import { io } from 'socket.io-client'
import type { RunningHub } from '../hub/server'
import { issueToken } from '../hub/sessions'
import { trackConnections, countOpenMicrophones, audioStats } from './connections'
import { expect, signIn, test } from './hub'
import { callJonas } from './callJonas'

/** Signs a user in and opens a page whose microphones and connections are counted. */
async function openPage(browser: Browser, hub: RunningHub, email: string, path: string) {
  // A context of its own gives each user separate storage, so two users can be signed in at the
  // same time. Tracking starts before the first page is opened, so no connection is missed.
  const page = await (await browser.newContext({ baseURL: hub.url })).newPage()
  await trackConnections(page)
  await signIn(page, hub, email)
  await page.goto(path)
  return page
}

/**
 * Without `exact` a name also matches longer ones that contain it: 'Announce' would find 'Announce
 * All' as well.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

test('two users hear each other, and a call also ends for a user who was offline at that moment', async ({
  browser,
  hub,
}) => {
  const anna = await openPage(browser, hub, 'anna@home.example', '/people')
  // Ana is on the page of devices, not of people, so the call has to reach her wherever she is.
  const ana = await openPage(browser, hub, 'ana-maria@home.example', '/devices')
  await anna
    .getByRole('main')
    .getByRole('button', { name: /Ana Maria Novak/ })
    .click()
  await button(anna, 'Video call').click()
  await expect(anna.getByRole('dialog')).toContainText('Calling...')
  await expect(ana.getByRole('dialog')).toContainText('Incoming Call')
  await expect(ana.getByRole('dialog')).toContainText('Anna Novak')
  await button(ana, 'Answer').click()
  for (const page of [anna, ana]) {
    await expect(page.getByRole('timer')).toHaveText(/^\d+:\d\d$/)
    // Received audio is checked on both pages, because a call could connect and still carry sound
    // in one direction only.
    await expect.poll(async () => (await audioStats(page)).received).toBeGreaterThan(0)
    // Back must not close the call's dialog, because then the call could not be ended.
    await page.goBack()
  }

  // Only Anna's connection is cut, and she can't reconnect before the call is over.
  const sockets = [...hub.hub.io.sockets.sockets.values()]
  // Refusing comes first, because the client reconnects by itself as soon as its connection is
  // lost.
  hub.faults.refuseSockets = true
  // This closes the underlying connection, which looks like a network failure to the client. After
  // a regular disconnect by the server, Socket.IO wouldn't try to reconnect.
  sockets.find(({ data }) => data.user.id === 'anna')!.conn.close()
  await button(ana, 'End').click()
  await expect(ana.getByRole('dialog')).toBeHidden()
  // Anna's page can't be told that the call is over, so it has to find out by itself, which takes
  // longer than the usual wait.
  await expect(anna.getByRole('dialog')).toBeHidden({ timeout: 90_000 })
  await expect(anna.getByText('The connection to Ana Maria Novak was lost')).toBeVisible()
  for (const page of [anna, ana]) expect(await countOpenMicrophones(page)).toBe(0)
})

test('a call and an announcement that arrive while the page is still loading are shown', async ({
  page,
  hub,
}) => {
  // The function of a promise runs at once, so `load` is already the real one when the constructor
  // returns. The empty function is just its initial value.
  let load = () => {}
  const isLate = new Promise<void>((resolve) => (load = resolve))
  // Holds back the script of the call overlay until `load` is called. Events that arrive before
  // that have to be kept by the page.
  await page.route(/PeopleCallOverlay.*js$/, async (route) => {
    await isLate
    await route.continue()
  })
  await signIn(page, hub)
  // The wait starts before the navigation, or the socket could open unnoticed.
  const connected = page.waitForEvent('websocket')
  await page.goto('/devices')
  const socket = await connected
  // The announcement is sent after the call over the same socket, so once its frame has arrived,
  // the call has arrived too.
  const isTold = socket.waitForEvent('framereceived', ({ payload }) => payload.includes('Dinner'))
  // A message to a room without members is lost, so the test waits until Anna's socket has joined
  // hers.
  await expect.poll(() => hub.hub.io.sockets.adapter.rooms.has('user:anna')).toBe(true)
  const call = { id: 'early', callerId: 'jonas', calleeId: 'anna', type: 'audio' }
  hub.hub.emitTo('user:anna', 'people:call:incoming', { ...call, caller: { username: 'Jonas' } })
  hub.hub.emitTo('user:anna', 'userDevice:announce', { text: 'Dinner is ready' })
  await isTold
  load()
  await expect(page.getByRole('dialog', { name: 'Jonas' })).toContainText('Incoming Call')
  await expect(page.getByText('📢 Dinner is ready', { exact: true })).toBeVisible()
})

test('the doorbell sounds during an outgoing call, and continues after that call', async ({
  page,
  hub,
}) => {
  // Replaces the method that starts a tone before any script of the page runs, and notes each
  // frequency. The original method is still called, so the tones play as usual.
  await page.addInitScript(() => {
    const notes: number[] = []
    const { start } = OscillatorNode.prototype
    OscillatorNode.prototype.start = function (when) {
      // Frequencies can have decimals. Rounding them makes it possible to look for an exact
      // number.
      notes.push(Math.round(this.frequency.value))
      start.call(this, when)
    }
    Object.assign(window, { notes })
  })
  const notes = () => page.evaluate(() => (window as unknown as { notes: number[] }).notes)
  /** Waits for the highest note of the doorbell. An outgoing call sounds lower. */
  const hearsBell = (since = 0) =>
    expect.poll(async () => (await notes()).slice(since)).toContain(1047)
  const auth = { token: issueToken('access', 'jonas') }
  // Jonas has no page here. A bare client receives his call and rejects it, so nothing of his
  // makes a sound that could be mistaken for Anna's.
  const jonas = io(hub.url, { auth, transports: ['websocket'] })
  const isRung = new Promise<{ id: string }>((rung) => jonas.on('people:call:incoming', rung))
  await expect.poll(() => jonas.connected).toBe(true)

  await callJonas(page, hub)
  const { id: callId } = await isRung
  hub.hub.internalEvents.emit('doorbell', 'front-door-camera')
  await hearsBell()
  jonas.emit('people:call:reject', { callId })
  await expect(page.getByText('Jonas Weber declined the call')).toBeVisible()
  // The count is taken after the call was declined, so `slice` leaves only notes that started
  // later. An earlier ring can't satisfy this check.
  await hearsBell((await notes()).length)
  jonas.close()
})

test('an announcement reaches the household as text, as a recording and live', async ({
  browser,
  hub,
}) => {
  const door = hub.home.cameras.find(({ cameraId }) => cameraId === 'front-door-camera')!
  // Makes the door's conversation start without a click on Answer, which the doorbell near the end
  // of this test relies on.
  Object.assign(door, { sip_auto_answer: true })
  const anna = await openPage(browser, hub, 'anna@home.example', '/devices')
  // Anna gets here by a link, so the browser's history has a page to go back to while she is live.
  await anna.getByRole('link', { name: 'Intercom' }).click()
  const ana = await openPage(browser, hub, 'ana-maria@home.example', '/devices')
  const auth = { token: issueToken('panel', 'hall-panel') }
  const panel = io(hub.url, { auth, transports: ['websocket'] })
  const commands: { command: string; payload: { text?: string; data?: Buffer } }[] = []
  panel.on('touch:command', (command) => commands.push(command))
  const told = () => commands.map(({ command }) => command)
  await expect.poll(() => panel.connected).toBe(true)

  await button(anna, 'Announce All').click()
  const dialog = anna.getByRole('dialog', { name: 'Announce to Everyone' })
  const field = dialog.getByPlaceholder('Type your announcement…')
  await field.fill(' Dinner is ready ')
  hub.faults.fail('POST /touch-panels/announce', 503, { error: 'The hub is busy' })
  await button(anna, 'Send').click()
  await expect(dialog).toContainText('The hub is busy')
  await expect(field).toHaveValue(' Dinner is ready ')
  await button(anna, 'Send').click()
  await expect(dialog).toBeHidden()
  await expect(ana.getByText('📢 Dinner is ready', { exact: true })).toBeVisible()
  // Exactly one command is expected, so the attempt that failed must not have reached the panel.
  await expect.poll(told).toEqual(['announce'])

  // A recording is kept when the dialog is closed.
  await button(anna, 'Announce All').click()
  await dialog.getByRole('tab', { name: 'Record' }).click()
  await button(anna, 'Record').click()
  // The timer has to move on first, so that there is a recording to keep when the dialog closes.
  await expect(dialog.getByRole('timer')).not.toHaveText('00:00')
  await button(anna, 'Cancel').click()
  await button(anna, 'Announce All').click()
  await button(anna, 'Apps').click()
  await dialog.getByRole('tab', { name: 'Record' }).click()
  await button(anna, 'Send').click()
  await expect(dialog).toBeHidden()
  // Requests whose path contains '/announcements/'. There must be two, both answered with 200.
  const clips = () => hub.journal.entries.filter(({ path }) => path.includes('/announcements/'))
  await expect.poll(() => clips().map(({ status }) => status)).toEqual([200, 200])

  // Closing the dialog ends the live announcement.
  const goLive = async () => {
    // Opens the dialog, starts a live announcement and returns when the panel's latest command
    // carries a full block of sound. Since that command isn't a stop, any stop seen after `goLive`
    // must be a new one.
    await button(anna, 'Announce All').click()
    await dialog.getByRole('tab', { name: 'Live' }).click()
    await button(anna, 'Go Live').click()
    await expect.poll(() => commands.at(-1)?.payload.data?.length).toBe(8192)
  }
  await goLive()
  // The second click of a double click must not start another announcement.
  await button(anna, 'End Broadcast').dblclick()
  // A trial click does nothing but wait until the button could be clicked. By then the second
  // click of the double click has had its effect.
  await button(anna, 'Go Live').click({ trial: true })
  await anna.keyboard.press('Escape')
  await expect(dialog).toBeHidden()
  const starts = () => told().filter((command) => command === 'announce:broadcast:start')
  expect(starts()).toHaveLength(1)
  await goLive()
  await anna.keyboard.press('Escape')
  await expect.poll(() => told().at(-1)).toBe('announce:broadcast:stop')
  await goLive()
  // Leaving the page with the browser's Back button ends the announcement as well.
  await anna.goBack()
  await expect.poll(() => told().at(-1)).toBe('announce:broadcast:stop')

  // A call or a conversation at the door ends the announcement or recording, because the household
  // must not hear it.
  await anna.goForward()
  // Lets Jonas call Anna straight from the hub and answers on her page. The timer shows that the
  // call has begun. No client of Jonas takes part.
  const talk = async () => {
    const call = { id: 'jonas', callerId: 'jonas', calleeId: 'anna', type: 'audio' }
    hub.hub.emitTo('user:anna', 'people:call:incoming', { ...call, caller: { username: 'Jonas' } })
    await button(anna, 'Answer').click()
    await expect(anna.getByRole('dialog', { name: 'Jonas' }).getByRole('timer')).toBeVisible()
  }
  await goLive()
  await talk()
  await expect.poll(() => told().at(-1)).toBe('announce:broadcast:stop')
  await button(anna, 'End').click()
  await expect(button(anna, 'Go Live')).toBeVisible()
  // The dialog stayed open during the call. It is closed here because `goLive` starts by opening
  // it.
  await button(anna, 'Close').last().click()
  await goLive()
  hub.hub.internalEvents.emit('doorbell', 'front-door-camera')
  await expect(anna.getByText('MIC OFF')).toBeVisible()
  await expect.poll(() => told().at(-1)).toBe('announce:broadcast:stop')
  await button(anna, 'End').click()
  await dialog.getByRole('tab', { name: 'Record' }).click()
  await button(anna, 'Record').click()
  await expect(button(anna, 'Stop')).toBeVisible()
  await talk()
  await button(anna, 'End').click()
  await expect(button(anna, 'Record')).toBeVisible()
  // The first three commands are the text, the start and then a block of sound, so nothing is
  // broadcast before the panel has been told to listen.
  expect(told().slice(0, 3)).toEqual([
    'announce',
    'announce:broadcast:start',
    'announce:broadcast:chunk',
  ])
  expect(await countOpenMicrophones(anna)).toBe(0)
  panel.close()
})

test('contacts are found by person or room, and show who can be reached', async ({ page, hub }) => {
  // Many failures are set up, so that repeated attempts fail as well and the message stays until
  // the faults are cleared.
  hub.faults.fail('GET /touch-panels', 500, {}, 99)
  await signIn(page, hub)
  await page.goto('/intercom')
  const failure = page.getByText('Not all contacts could be loaded')
  await expect(failure).toBeVisible()
  hub.faults.clear()
  // After the faults are cleared, losing the connection makes the page load its contacts again
  // without a reload.
  hub.dropSockets()
  const contacts = page.getByRole('main').getByRole('listitem')
  await expect(contacts).toHaveCount(7)
  await expect(failure).toBeHidden()

  // The panel found is called 'Bedside Panel', so the match comes from its room and not from its
  // name.
  await page.getByPlaceholder('Search contacts…').fill('bedroom')
  await expect(contacts).toHaveCount(1)
  await contacts.getByRole('button').click()
  await expect(page.getByRole('region', { name: 'Bedside Panel' })).toContainText('Sleeping')
  for (const name of ['Call', 'Announce']) await expect(button(page, name)).toBeDisabled()

  // A text goes to one panel only. Recordings and live announcements go to the whole house, so the
  // dialog warns about that.
  await page.getByPlaceholder('Search contacts…').fill('hall')
  await contacts.getByRole('button').click()
  await button(page, 'Announce').click()
  // A locator is looked up anew at each use, so this one can be checked on each tab in turn.
  const warning = page
    .getByRole('dialog', { name: 'Announce to Hall Panel' })
    .getByText('whole house')
  await expect(page.getByPlaceholder('Type your announcement…')).toBeVisible()
  await expect(warning).toBeHidden()
  for (const name of ['Record', 'Live']) {
    await page.getByRole('tab', { name }).click()
    await expect(warning).toBeVisible()
  }
  await page.keyboard.press('Escape')

  await page.getByPlaceholder('Search contacts…').fill('jonas')
  await contacts.getByRole('button').click()
  await button(page, 'Rename').click()
  const field = page.getByPlaceholder('Device name…')
  await expect(field).toHaveValue('Jonas’ tablet')
  await field.fill('Tablet in the hall')
  hub.faults.fail('PATCH /connected-devices/tablet-of-jonas', 503, { error: 'The hub is busy' })
  await field.press('Enter')
  await expect(page.getByRole('dialog')).toContainText('The hub is busy')
  await field.press('Enter')
  await expect(page.getByRole('dialog')).toBeHidden()
  // The search still says 'jonas', which the new name doesn't contain. The contact stays in the
  // list because it is also found by its person.
  await expect(contacts).toContainText('Tablet in the hall')
})
