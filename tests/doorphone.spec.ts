/*
 * Plays through calls from the door, and from another user, in one or more browsers. The tests
 * raise events inside the hub and follow them from the ringing card to the conversation, where
 * they check sound, microphones, focus and what a reload restores. A page has to be loaded, and in
 * some tests its socket awaited, before an event is raised, because the event goes to those who
 * are connected. `trackConnections` comes before the first page of a test, as its counts are read
 * later from the page. New overlays ignore input at first, which several tests wait out or stretch
 * on purpose.
 */
import type { Page } from '@playwright/test'
import type { RunningHub } from '../hub/server'
import {
  trackConnections,
  countOpenConnections,
  countOpenMicrophones,
  audioStats,
} from './connections'
import { expect, waitForSocket, signIn, test } from './hub'
import { callJonas } from './callJonas'

test.use({ viewport: { width: 1280, height: 800 } })

const card = (page: Page) => page.getByRole('alertdialog', { name: 'Incoming Call: Front Door' })
/**
 * Without `exact` the name would also match the dialog "Front Door Camera", which one test has
 * open at the same time.
 */
const talk = (page: Page) => page.getByRole('dialog', { name: 'Front Door', exact: true })
/**
 * An overlay that has just opened ignores clicks and keys for a moment. This style extends that
 * moment until it is removed.
 */
const holdFirstMoment = (page: Page) =>
  page.addStyleTag({ content: '.animate-guard { animation-play-state: paused !important }' })
/**
 * Makes a call from Jonas arrive, without a second browser. The event goes to Anna's pages only,
 * so the page under test has to be signed in as her.
 */
const isCalled = (hub: RunningHub) =>
  hub.hub.emitTo('user:anna', 'people:call:incoming', {
    id: 'from-jonas',
    callerId: 'jonas',
    calleeId: 'anna',
    caller: { username: 'Jonas' },
    type: 'audio',
  })
/**
 * `exact` keeps "Mute" from matching "Unmute". The search covers the whole page, and Playwright
 * refuses to click if two buttons fit, so this also demands that only one such button can be
 * reached.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

test('the doorbell rings for all users, and stops for the others when one answers', async ({
  hub,
  browser,
}) => {
  // Each page gets its own browser context, and with it its own storage and sign-in. That is how
  // Anna can be present on two devices at once.
  const enter = async (email: string, path: string) => {
    const page = await (await browser.newContext({ baseURL: hub.url })).newPage()
    await trackConnections(page)
    await signIn(page, hub, email)
    await page.goto(path)
    await page.getByRole('main').waitFor()
    return page
  }
  const [anna, jonas, kitchen] = await Promise.all([
    enter('anna@home.example', '/devices'),
    enter('jonas@home.example', '/timers'),
    enter('anna@home.example', '/alarms'),
  ])
  // The doorbell must be shown above a dialog that is already open.
  await anna.getByPlaceholder('Search devices').fill('camera')
  await anna.getByRole('main').getByRole('button', { name: 'Front Door Camera' }).click()
  await anna.getByRole('dialog', { name: 'Front Door Camera' }).getByText('LIVE').waitFor()

  hub.hub.internalEvents.emit('doorbell', 'front-door-camera')
  const rung = [anna, jonas, kitchen].map((page) => expect(card(page)).toBeFocused())
  await Promise.all(rung)
  await press(anna, 'Answer')
  await expect(talk(anna).getByText('LIVE')).toBeVisible()
  // `kitchen` is Anna's second device. It has to fall silent like Jonas's, although the same user
  // has answered.
  for (const page of [jonas, kitchen]) {
    await expect(card(page)).toBeHidden()
    await expect(talk(page)).toBeHidden()
    expect(await countOpenMicrophones(page)).toBe(0)
  }
  // Sound needs a moment to flow after "LIVE" appears, so both directions are polled.
  await expect.poll(async () => (await audioStats(anna)).received).toBeGreaterThan(0)
  await expect.poll(async () => (await audioStats(anna)).sent).toBeGreaterThan(0)

  await press(anna, 'Unlock')
  await expect(anna.getByRole('button', { name: 'Opened' })).toBeDisabled()
  // Counts the requests for all doors, so that a second opening by the same click would be
  // noticed.
  const openings = hub.journal.entries.filter(({ path }) => path.endsWith('/door-open'))
  expect(openings).toHaveLength(1)

  // The conversation continues after a reload, even if the home can't be reached for a moment. The
  // microphone is off then, because another user may be in front of the device.
  const release = hub.faults.hold('GET /users/me')
  hub.faults.fail('GET /users/me', 503)
  // Replaces the page's timers before the reload. The retry can then be reached by moving the
  // clock ten seconds ahead, without waiting for them.
  await anna.clock.install()
  await anna.reload()
  const notice = anna.getByText("Your home can't be reached. Trying again…")
  // Either of the two may be shown while the request hangs. `first` is needed because the check
  // would fail if both matched.
  await expect(talk(anna).or(notice).first()).toBeVisible()
  release()
  await expect(notice).toBeVisible()
  await anna.clock.fastForward(10_000)
  await expect(talk(anna).getByText('LIVE')).toBeVisible()
  await expect(talk(anna).getByText('MIC OFF')).toBeVisible()
  // The opened state has to survive the reload too, so the button doesn't offer to open the door
  // again.
  await expect(anna.getByRole('button', { name: 'Opened' })).toBeDisabled()
  await press(anna, 'End')
  await expect(talk(anna)).toBeHidden()
  expect(await countOpenMicrophones(anna)).toBe(0)
  expect(await countOpenConnections(anna)).toBe(0)
  for (const page of [anna, jonas, kitchen]) await page.context().close()
})

test('after a reload the microphone is on or off as before, but off if the hub was away for long', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/timers')
  await page.getByRole('main').waitFor()
  hub.hub.internalEvents.emit('doorbell', 'front-door-camera')
  await press(page, 'Answer')
  const mute = talk(page).getByRole('button', { name: 'Mute', exact: true })
  const unmute = talk(page).getByRole('button', { name: 'Unmute', exact: true })
  await expect(mute).toBeVisible()
  await page.reload()
  // The microphone was on before the reload, so "Mute" must be offered again. Clicking it turns
  // the microphone off for the next reload.
  await mute.click()
  // Another tab can overwrite what this device remembers.
  await page.evaluate(() => localStorage.removeItem('yavo-door-call'))
  await page.reload()
  // With the stored entry gone, the microphone has to stay off. Switching it on here must be
  // remembered anew, which the third reload confirms.
  await unmute.click()
  await page.reload()
  await expect(mute).toBeVisible()

  // Refuses the sockets and the first request for the calls. The conversation is then restored
  // only after the pause, and the microphone, which was on before, must be off.
  hub.faults.refuseSockets = true
  // The page asks for the calls again after ten seconds.
  hub.faults.fail('GET /intercom/calls/active', 503)
  await page.reload()
  await expect(unmute).toBeVisible()
})

test('a call is on hold while the user talks at the door, and continues afterwards', async ({
  page,
  hub,
}) => {
  await trackConnections(page)
  // The call to Jonas starts before the doorbell rings, so its connection is the first one on the
  // page.
  await callJonas(page, hub)
  const call = page.getByRole('dialog', { name: 'Jonas Weber' })
  await expect(call.getByRole('timer')).toBeVisible()
  /** Returns whether sound is sent to Jonas and received from him. */
  const isOpen = () =>
    page.evaluate(() => {
      const { peers } = (window as unknown as { opened: { peers: RTCPeerConnection[] } }).opened
      // Collects the track that is sent and the one that is received, in this order. A disabled
      // track stays connected but carries silence, which is how a call can be held without being
      // set up again. A missing track gives `undefined` and fits neither expectation.
      const ends = [...peers[0]!.getSenders(), ...peers[0]!.getReceivers()]
      return ends.map(({ track }) => track?.enabled)
    })
  await expect.poll(isOpen).toEqual([true, true])

  hub.hub.internalEvents.emit('doorbell', 'front-door-camera')
  await press(page, 'Answer')
  await expect(talk(page).getByText('LIVE')).toBeVisible()
  // The hold must be in effect as soon as the door is live, or Jonas would hear the conversation
  // there. So this is checked once, without polling.
  expect(await isOpen()).toEqual([false, false])
  await press(page, 'End')
  await expect(talk(page)).toBeHidden()
  await expect(call.getByRole('timer')).toBeVisible()
  expect(await isOpen()).toEqual([true, true])
})

test('incoming calls are shown above a conversation, which continues while another door rings', async ({
  page,
  hub,
}) => {
  // The second door has to count as connected before the page is loaded.
  hub.home.cameras.find(({ cameraId }) => cameraId === 'garage-camera')!.connected = true
  await trackConnections(page)
  await signIn(page, hub)
  await page.goto('/timers')
  await page.getByRole('main').waitFor()
  // Remembers what the user was working with. The focus has to return to this button when the last
  // overlay has closed.
  const inUse = page.getByRole('button', { name: 'New Timer' })
  await inUse.focus()
  const call = page.getByRole('dialog', { name: 'Jonas' })
  isCalled(hub)
  await expect(call).toBeFocused()
  hub.hub.internalEvents.emit('doorbell', 'front-door-camera')
  await card(page).getByRole('button', { name: 'Answer' }).click()
  // The door is answered first and Jonas declined afterwards, so his call has to remain usable
  // while the door's conversation starts.
  await call.getByRole('button', { name: 'Decline' }).click()
  await expect(talk(page).getByText('LIVE')).toBeVisible()

  hub.hub.internalEvents.emit('doorbell', 'garage-camera')
  const garage = page.getByRole('alertdialog', { name: 'Incoming Call: Garage' })
  await expect(garage).toBeFocused()
  isCalled(hub)
  // Jonas is answered while the garage still rings. "Reject" then belongs to the garage, and "End"
  // to the call with Jonas, after which the conversation at the front door is live again.
  await call.getByRole('button', { name: 'Answer' }).click()
  await press(page, 'Reject')
  await press(page, 'End')
  await expect(talk(page).getByText('LIVE')).toBeVisible()
  // The first door still uses the connection that the conversation began with.
  const states = await page.evaluate(() => {
    const { peers } = (window as unknown as { opened: { peers: RTCPeerConnection[] } }).opened
    return peers.map(({ connectionState }) => connectionState)
  })
  // The first connection is the door's and the second was the call's. A third entry, or a closed
  // first one, would mean that the door had been connected anew.
  expect(states).toEqual(['connected', 'closed'])
  await press(page, 'End')
  await expect(inUse).toBeFocused()

  // If two doors ring and one call is answered, the other one is still shown.
  hub.hub.internalEvents.emit('doorbell', 'front-door-camera')
  await expect(card(page)).toBeFocused()
  hub.hub.internalEvents.emit('doorbell', 'garage-camera')
  // The garage rang last and has the focus, so "Answer" takes its call. The front door must then
  // come back by itself, and "Reject" applies to it.
  await expect(garage).toBeFocused()
  await press(page, 'Answer')
  await expect(card(page)).toBeFocused()
  await press(page, 'Reject')
  await press(page, 'End')
  await expect(inUse).toBeFocused()
})

test('a user who answers one door while another one rings has a working microphone', async ({
  page,
  hub,
}) => {
  hub.home.cameras.find(({ cameraId }) => cameraId === 'garage-camera')!.connected = true
  await signIn(page, hub)
  await page.goto('/timers')
  await page.getByRole('main').waitFor()
  await waitForSocket(hub)
  const garage = page.getByRole('alertdialog', { name: 'Incoming Call: Garage' })
  // Catches the request that answers the first door, and lets the second one ring before passing
  // it on. The garage's card is awaited here, so the two calls overlap every time and not just by
  // chance.
  await page.route('**/api/intercom/calls/*/answer', async (route) => {
    hub.hub.internalEvents.emit('doorbell', 'garage-camera')
    await garage.waitFor()
    await route.continue()
  })
  hub.hub.internalEvents.emit('doorbell', 'front-door-camera')
  await card(page).getByRole('button', { name: 'Answer' }).click()
  await garage.getByRole('button', { name: 'Reject' }).click()
  // "Mute" is offered only while the microphone is on. "Unmute" would mean that the second call
  // had cost the user the microphone.
  await expect(talk(page).getByRole('button', { name: 'Mute', exact: true })).toBeVisible()
})

test('a full-screen video closes for a critical warning and for the doorbell', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/cameras')
  await press(page, 'Front Door')
  await press(page, 'Recordings')
  await page.getByRole('button', { name: 'Play', exact: true }).first().click()
  const fillsScreen = () => page.evaluate(() => document.fullscreenElement !== null)
  const film = page.locator('video[controls]')
  // The warning is sent once, so the socket must be open before, or the page could miss it.
  await waitForSocket(hub)
  const water = { notification_id: 'water', level: 'critical', title: 'Water in the cellar' }
  await film.evaluate((video) => video.requestFullscreen())
  expect(await fillsScreen()).toBe(true)
  hub.hub.emit('notification', water)
  // Leaving full screen takes a moment, so the state is polled. The heading below shows that the
  // warning is on the page, and not just that the video has closed.
  await expect.poll(fillsScreen).toBe(false)
  await expect(page.getByRole('heading', { name: water.title })).toBeVisible()

  await film.evaluate((video) => video.requestFullscreen())
  expect(await fillsScreen()).toBe(true)
  // Stops the page's clock, so that the key below counts as pressed right after the video has
  // closed, even on a slow machine.
  await page.evaluate(() => {
    const now = performance.now()
    performance.now = () => now
  })
  hub.hub.internalEvents.emit('doorbell', 'front-door-camera')
  await expect(card(page)).toBeFocused()
  expect(await fillsScreen()).toBe(false)
  // Escape was meant for the video, so it must not reject the call.
  await page.keyboard.press('Escape')
  await press(page, 'Answer')
  await expect(talk(page).getByText('LIVE')).toBeVisible()
})

test('keys and Back that are pressed just as a call appears don’t reject it', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/timers')
  await page.getByRole('main').waitFor()
  // Lists for each kind of call how it is raised, what appears, and which keys reject it. At the
  // door Escape is enough. For Jonas, Tab moves to a button and Enter presses it.
  const rings = [
    {
      ring: () => hub.hub.internalEvents.emit('doorbell', 'front-door-camera'),
      shown: card(page),
      rejection: ['Escape'],
    },
    {
      ring: () => isCalled(hub),
      shown: page.getByRole('dialog', { name: 'Jonas' }),
      rejection: ['Tab', 'Enter'],
    },
  ]
  for (const { ring, shown, rejection } of rings) {
    // The style has to be in place before the call arrives, so that the guard is paused from its
    // first frame and the keys can't come too late.
    const moment = await holdFirstMoment(page)
    ring()
    await expect(shown).toBeFocused()
    // The pause stretches the guard for the test, so its normal length is checked separately, as
    // one second.
    await expect(shown.locator('.animate-guard').first()).toHaveCSS('animation-delay', '1s')
    for (const key of rejection) await page.keyboard.press(key)
    await page.goBack()
    await moment.evaluate((style) => (style as Element).remove())
    // A trial click waits until the button can be clicked, but doesn't click it. This is how the
    // test notices that the guard is gone.
    await shown.getByRole('button').first().click({ trial: true })
    await expect(page).toHaveURL(/timers$/)
    // The same keys must work now. Otherwise the first attempt might have been ignored for another
    // reason than the guard.
    for (const key of rejection) await page.keyboard.press(key)
    await expect(shown).toBeHidden()
  }
})

test('a double click on “Decline” doesn’t reject the door that rings beneath', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/timers')
  await page.getByRole('main').waitFor()
  hub.hub.internalEvents.emit('doorbell', 'front-door-camera')
  await expect(card(page)).toBeFocused()
  isCalled(hub)
  const decline = page.getByRole('button', { name: 'Decline' })
  // Waits until Jonas's overlay accepts clicks. If the guards were paused earlier, its own guard
  // would never end and the double click would do nothing.
  await decline.click({ trial: true })
  const moment = await holdFirstMoment(page)
  const { x, y, width, height } = (await decline.boundingBox())!
  // Uses the mouse at fixed coordinates, so the second click lands on whatever is there once the
  // first has closed the overlay. At that point this is the door's card, whose guard has to absorb
  // it.
  await page.mouse.dblclick(x + width / 2, y + height / 2)
  await expect(decline).toBeHidden()
  await moment.evaluate((style) => (style as Element).remove())
  await press(page, 'Answer')
  await expect(talk(page)).toBeVisible()
})

test('if the hub answers a door by itself, all users join with their microphones off', async ({
  browser,
  hub,
}) => {
  const camera = hub.home.cameras.find(({ cameraId }) => cameraId === 'front-door-camera')!
  // With this setting nobody presses "Answer", so no user has agreed to be heard. The checks below
  // expect every microphone to be closed until its user unmutes it.
  Object.assign(camera, { sip_auto_answer: true })
  const enter = async (email: string) => {
    const page = await (await browser.newContext({ baseURL: hub.url })).newPage()
    await trackConnections(page)
    await signIn(page, hub, email)
    await page.goto('/timers')
    await page.getByRole('main').waitFor()
    return page
  }
  const [anna, jonas] = await Promise.all([enter('anna@home.example'), enter('jonas@home.example')])
  hub.hub.internalEvents.emit('doorbell', 'front-door-camera')
  for (const page of [anna, jonas]) {
    await expect(talk(page).getByText('LIVE')).toBeVisible()
    await expect(talk(page).getByText('MIC OFF')).toBeVisible()
    expect(await countOpenMicrophones(page)).toBe(0)
  }
  // A reload must not turn the microphone on either, although the conversation goes on.
  await jonas.reload()
  await expect(talk(jonas).getByText('MIC OFF')).toBeVisible()

  await press(anna, 'Unmute')
  await expect.poll(async () => (await audioStats(anna)).sent).toBeGreaterThan(0)
  // One user opens the door and the other one sees it, so the state of the door is shared, while
  // the microphones are separate.
  await press(jonas, 'Unlock')
  await expect(anna.getByRole('button', { name: 'Opened' })).toBeDisabled()
  expect(await countOpenMicrophones(jonas)).toBe(0)
  // Ending the call on one device ends it for both users.
  await press(jonas, 'End')
  for (const page of [anna, jonas]) {
    await expect(talk(page)).toBeHidden()
    expect(await countOpenMicrophones(page)).toBe(0)
    await page.context().close()
  }
})

test('after a reload with an expired sign-in, the next user isn’t heard at the door', async ({
  page,
  hub,
}) => {
  await trackConnections(page)
  await signIn(page, hub)
  await page.goto('/timers')
  await page.getByRole('main').waitFor()
  hub.hub.internalEvents.emit('doorbell', 'front-door-camera')
  await press(page, 'Answer')
  await expect(talk(page).getByText('LIVE')).toBeVisible()
  // Replaces both tokens with useless ones, so the page can't renew the sign-in and has to show
  // the form after the reload.
  await page.evaluate(() => {
    localStorage.setItem('accessToken', 'expired')
    localStorage.setItem('refreshToken', 'expired')
  })
  await page.reload()
  await page.getByPlaceholder('Email or username').waitFor()
  // The second reload begins at the sign-in form. What was remembered of Anna's microphone must
  // not last through it until Jonas signs in.
  await page.reload()
  await page.getByPlaceholder('Email or username').fill('jonas@home.example')
  await page.getByPlaceholder('Enter your password').fill('sunflower')
  await page.keyboard.press('Enter')
  await expect(talk(page).getByText('MIC OFF')).toBeVisible()
  expect(await countOpenMicrophones(page)).toBe(0)
})

test('users without rights to calls can silence the doorbell on their own device', async ({
  page,
  hub,
}) => {
  await signIn(page, hub, 'milena@home.example')
  await page.goto('/timers')
  await page.getByRole('main').waitFor()
  hub.hub.internalEvents.emit('doorbell', 'front-door-camera')
  await press(page, 'Reject')
  await expect(card(page)).toBeHidden()
  // After a reconnect the hub still lists the call as ringing.
  const reloaded = page.waitForResponse('**/api/intercom/calls/active')
  hub.dropSockets()
  // The call is still ringing for the hub, so the rejection has only silenced this device. The
  // list also has to contain exactly this one call.
  expect(await (await reloaded).json()).toMatchObject([{ status: 'ringing' }])
  // The trial click succeeds only if nothing covers the page. It also gives a card time to appear
  // before the next check.
  await page.getByRole('main').getByRole('button').first().click({ trial: true })
  await expect(card(page)).toBeHidden()
})

test('a conversation that ends during the microphone prompt leaves no microphone open', async ({
  page,
  hub,
}) => {
  await trackConnections(page)
  await page.addInitScript(() => {
    const { mediaDevices } = navigator
    // The original has to be bound, because the browser rejects the method when it is called
    // without its object.
    const getUserMedia = mediaDevices.getUserMedia.bind(mediaDevices)
    // Puts the function that settles this promise on the window as `allow`. Once settled it stays
    // so, and later requests for the microphone pass without waiting.
    const asked = new Promise<void>((allow) => Object.assign(window, { allow }))
    mediaDevices.getUserMedia = async (constraints) => {
      Object.assign(window, { isAsked: true })
      await asked
      return getUserMedia(constraints)
    }
  })
  await signIn(page, hub)
  await page.goto('/timers')
  await page.getByRole('main').waitFor()
  hub.hub.internalEvents.emit('doorbell', 'front-door-camera')
  await press(page, 'Answer')
  // Ends the conversation only when the page is already waiting for the microphone, which is the
  // moment that this test is about.
  await page.waitForFunction(() => 'isAsked' in window)
  await press(page, 'End')
  await expect(talk(page)).toBeHidden()
  await page.evaluate('window.allow()')
  // The next conversation asks for the microphone again, and gets it at once.
  hub.hub.internalEvents.emit('doorbell', 'front-door-camera')
  await press(page, 'Answer')
  await expect(talk(page).getByText('LIVE')).toBeVisible()
  // The expected number is exactly one. A microphone left over from the first conversation would
  // make it two.
  expect(await countOpenMicrophones(page)).toBe(1)
})

test('the door can be answered while the voice assistant is open', async ({ page, hub }) => {
  await signIn(page, hub)
  // The script runs on pages that load from now on, so it has to be added before the page below is
  // opened.
  await page.addInitScript(() => localStorage.setItem('wakeWordEnabled', 'true'))
  await page.goto('/timers')
  // The wake word is reported again and again, so that the assistant stays open.
  const calls = setInterval(() => hub.hub.emitTo('user:anna', 'agent:wakeword:detected', {}), 100)
  // The interval runs in the test's own process and not in the page, so closing the page wouldn't
  // stop it.
  page.once('close', () => clearInterval(calls))
  const assistant = page.getByText('Listening...')
  await expect(assistant).toBeVisible()
  hub.hub.internalEvents.emit('doorbell', 'front-door-camera')
  await press(page, 'Answer')
  await expect(talk(page)).toBeVisible()
  await expect(assistant).toBeVisible()
  await press(page, 'End')
  await expect(talk(page)).toBeHidden()
})

test('without a microphone the user can answer the door, and is told that they can’t be heard', async ({
  page,
  hub,
}) => {
  await page.addInitScript(() => {
    // Pages over plain HTTP have no `mediaDevices`.
    Object.defineProperty(navigator, 'mediaDevices', { value: undefined })
  })
  await signIn(page, hub)
  await page.goto('/timers')
  await page.getByRole('main').waitFor()
  hub.hub.internalEvents.emit('doorbell', 'front-door-camera')
  // Waits until the card accepts input. An earlier Escape would be ignored, and the card would
  // stay.
  await card(page).getByRole('button', { name: 'Reject' }).click({ trial: true })
  await page.keyboard.press('Escape')
  await expect(card(page)).toBeHidden()

  hub.hub.internalEvents.emit('doorbell', 'front-door-camera')
  await press(page, 'Answer')
  await expect(talk(page).getByText('LIVE')).toBeVisible()
  await expect(talk(page).getByText("You can't be heard. Microphone access needs")).toBeVisible()
  // The button works without a microphone too, but "MIC OFF" must not appear, as it would suggest
  // that unmuting could help.
  await press(page, 'Mute')
  await expect(talk(page).getByText('MIC OFF')).toBeHidden()
  await page.reload()
  await expect(talk(page).getByText('LIVE')).toBeVisible()
  // Escape rejects a ringing door, but must not end a conversation, not even one that was restored
  // by a reload.
  await page.keyboard.press('Escape')
  await expect(talk(page)).toBeVisible()
})

test('a tablet can answer the door as soon as it is paired as a wall panel', async ({
  page,
  hub,
}) => {
  // A person who types the address gives the call overlay time to load. The test has to wait for
  // it.
  const isReady = page.waitForResponse(/IntercomCallOverlay.*js$/)
  await page.goto('/pair')
  await isReady
  await page.getByLabel('Hub IP address').fill('localhost')
  await press(page, 'Connect')
  // Takes the first PIN that the hub has on offer. It is typed without choosing a field, so the
  // page has to put the focus there by itself.
  await page.keyboard.type([...hub.home.panelPins.keys()][0]!)
  await press(page, 'Pair Device')
  // The exit PIN is typed the same way, so its form has to be on display first, or the digits
  // would go elsewhere.
  await expect(page.getByText('Set Exit PIN')).toBeVisible()
  await page.keyboard.type('2468')
  await expect(page).toHaveURL(/\/panel\/terrace-panel-1$/)

  hub.hub.internalEvents.emit('doorbell', 'front-door-camera')
  // No user has signed in on this page. Pairing alone must be enough to receive the call, talk and
  // open the door, without a reload in between.
  await press(page, 'Answer')
  await expect(talk(page).getByText('LIVE')).toBeVisible()
  await press(page, 'Unlock')
  await expect(page.getByRole('button', { name: 'Opened' })).toBeDisabled()
  await press(page, 'End')
  await expect(talk(page)).toBeHidden()
})
