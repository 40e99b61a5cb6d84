/*
 * Plays, queues and uploads media in a browser, and follows the effects both on the page's `audio`
 * element and in the hub. Requests the page sent are read from `hub.journal`, while `hub.faults`
 * makes the hub refuse, hold or lose an answer, or give a prepared one. Where the stream itself
 * has to break, `page.route` steps in between page and hub. Such preparations have to be in place
 * before the click or page load that triggers the request.
 */
import type { Page } from '@playwright/test'
import { expect, signIn, test } from './hub'
import { sendSoundOnly } from './sendSoundOnly'

const openTab = (page: Page, name: string) => page.getByRole('tab', { name }).click()

test('music keeps playing while the user opens other pages', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/media')
  await openTab(page, 'Library')
  const song = page.getByRole('listitem').filter({ hasText: 'Late Ferry' })
  await song.hover()
  await song.getByRole('button', { name: 'Play in browser' }).click()

  const bar = page.getByRole('region', { name: 'Player' })
  await expect(bar.getByRole('button', { name: 'Pause' })).toBeVisible()
  // Gives the playing position in seconds. The locator is strict, so this also fails if there is
  // more than one `audio` element.
  const heard = () => page.locator('audio').evaluate((audio: HTMLAudioElement) => audio.currentTime)
  await expect.poll(heard).toBeGreaterThan(0)
  // The song lasts half a minute, which may be too short on a busy machine.
  await page.locator('audio').evaluate((audio: HTMLAudioElement) => (audio.loop = true))
  const slider = bar.getByRole('slider', { name: 'Position' })
  // The slider is dragged from 10% to 50% of its width. Half of a song of about 30 seconds is 15,
  // so a position above 10 proves the jump and leaves room for inaccuracy.
  const { x, y, width, height } = (await slider.boundingBox())!
  await page.mouse.move(x + width * 0.1, y + height / 2)
  await page.mouse.down()
  await page.mouse.move(x + width * 0.5, y + height / 2, { steps: 4 })
  await page.mouse.up()
  expect(await heard()).toBeGreaterThan(10)

  await openTab(page, 'Zones')
  await page.getByRole('button', { name: 'Downstairs' }).click()
  const kitchen = page.getByRole('slider', { name: 'Kitchen Panel: volume' })
  await expect(kitchen).toHaveValue('70')
  // Gives the body of the latest PATCH, or undefined before the first one, which is why it is
  // polled. One key press lowers 70 to 69, the other raises it to 70 again.
  const sent = () => hub.journal.entries.filter(({ method }) => method === 'PATCH').at(-1)?.body
  await kitchen.press('ArrowLeft')
  await expect.poll(sent).toEqual({ volume: 69 })
  // Changing one panel must leave the other members of the zone at their own volume.
  await expect(page.getByRole('slider', { name: 'Hall Panel: volume' })).toHaveValue('45')
  await kitchen.press('ArrowRight')
  await expect.poll(sent).toEqual({ volume: 70 })

  await page.getByRole('link', { name: 'Devices' }).click()
  // The tabs are gone, so the media page has been left and the bar lives on without it.
  await expect(page.getByRole('tab', { name: 'Zones' })).toHaveCount(0)
  await expect(bar).toContainText('Late Ferry')
  const before = await heard()
  // The position only has to differ: the song loops, so it may have jumped back to a smaller
  // number.
  await expect.poll(heard).not.toBe(before)

  // `data-stays` prevents an automatic update from reloading the page, so a song that is paused
  // overnight can be resumed.
  await bar.getByRole('button', { name: 'Pause' }).click()
  await expect(page.locator('[data-stays]').and(bar)).toBeVisible()
})

test('an interrupted stream resumes where it stopped, with a valid token', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  // Holds the token of each stream request in order. The first one is treated as run out as soon
  // as a second request arrives.
  const tokens: string[] = []
  let isReachable = true
  // The first request gets the beginning of the song. Later ones are refused while `isReachable`
  // is false or if they repeat the first token, and go to the hub otherwise.
  await page.route('**/media-library/*/stream*', async (route) => {
    tokens.push(new URL(route.request().url()).searchParams.get('token')!)
    // The token was pushed just before, so the first request sees a length of 1.
    const isFirst = tokens.length === 1
    const hasRunOut = !isFirst && tokens.at(-1) === tokens[0]
    if (!isReachable || hasRunOut) return route.fulfill({ status: 401 })
    if (!isFirst) return route.continue()
    // Only the first seconds arrive.
    const response = await route.fetch({ headers: { range: 'bytes=0-300000' } })
    await route.fulfill({ response })
  })
  await page.goto('/media')
  await openTab(page, 'Library')
  const song = page.getByRole('listitem').filter({ hasText: 'Late Ferry' })
  await song.hover()
  await song.getByRole('button', { name: 'Play in browser' }).click()
  const bar = page.getByRole('region', { name: 'Player' })
  const heard = () => page.locator('audio').evaluate((audio: HTMLAudioElement) => audio.currentTime)
  const broken = () =>
    page.locator('audio').evaluate((audio: HTMLAudioElement) => audio.error !== null)
  await expect.poll(broken).toBe(true)
  // Read only after the element reports its error, when the position no longer moves.
  const stoppedAt = await heard()
  expect(stoppedAt).toBeGreaterThan(0)

  isReachable = false
  // The button is called Play again because the stream broke. This attempt has to end in a
  // message, and leave the button usable for the next one.
  await bar.getByRole('button', { name: 'Play', exact: true }).click()
  await expect(page.getByText('"Late Ferry" can\'t be played now')).toBeVisible()

  isReachable = true
  // One refused request makes the session look expired, so the page has reason to get a new token
  // before it asks for the stream again.
  hub.faults.fail('GET /users/me', 401)
  await bar.getByRole('button', { name: 'Play', exact: true }).click()
  await expect(bar.getByRole('button', { name: 'Pause' })).toBeVisible()
  // The song has to get past the point where it broke off, and the last request has to carry
  // another token than the first.
  await expect.poll(heard).toBeGreaterThan(stoppedAt)
  expect(tokens.at(-1)).not.toBe(tokens[0])
})

test('a toast says so if this device can’t play a song, or not the picture of a film', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  // The request itself succeeds, so the page can learn of the problem only from the element that
  // fails to decode the answer.
  await page.route('**/late-ferry/stream*', (route) => route.fulfill({ body: 'no sound' }))
  await page.route('**/hedgehog-at-night/stream*', sendSoundOnly)
  await page.goto('/media')
  await openTab(page, 'Library')
  for (const [title, text] of [
    ['Late Ferry', '"Late Ferry" can\'t be played now'],
    ['Hedgehog at Night', 'This device can\'t show the picture of "Hedgehog at Night"'],
  ] as const) {
    const item = page.getByRole('listitem').filter({ hasText: title })
    await item.hover()
    await item.getByRole('button', { name: 'Play in browser' }).click()
    await expect(page.getByText(text)).toBeVisible()
  }
})

test('a song plays in a zone, and another one is queued after it', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/media')
  await openTab(page, 'Library')
  await page.getByRole('searchbox').fill('tin birds')
  // Waiting for exactly three results makes sure that the search has taken effect before `first()`
  // and `nth(1)` choose among them.
  await expect(page.getByRole('button', { name: 'Add to zone' })).toHaveCount(3)
  await page.getByRole('combobox', { name: 'Play on' }).click()
  await page.getByRole('option', { name: 'Garden' }).click()
  await page.getByRole('button', { name: 'Play on Garden' }).first().click()
  await expect(page.getByText('Playing on Garden')).toBeVisible()
  await page.getByRole('button', { name: 'Add to zone' }).nth(1).click()
  await page.getByRole('menuitem', { name: 'Garden' }).click()
  await expect(page.getByText('Added to Garden')).toBeVisible()
  // Queueing the second song must not start playback anew, so a single play request is expected
  // after both steps.
  expect(hub.journal.of('POST /audio-zones/garden/play')).toHaveLength(1)

  await openTab(page, 'Zones')
  const zone = page.getByRole('region', { name: 'Garden' })
  await zone.getByRole('button', { name: 'Garden' }).click()
  await expect(zone).toContainText('Queue (2)')
  // The button's name tells the current mode, so each click also checks the step before it: none,
  // all, one, and none again.
  await zone.getByRole('button', { name: 'Repeat: none' }).click()
  await zone.getByRole('button', { name: 'Repeat: all' }).click()
  await zone.getByRole('button', { name: 'Repeat: one' }).click()
  await expect(zone.getByRole('button', { name: 'Repeat: none' })).toBeVisible()
  await zone.getByRole('button', { name: 'Pause' }).click()
  await expect(zone).toContainText('Paused')

  const position = zone.getByRole('slider', { name: 'Position' })
  // Both keys have to cause a request of their own. The second one asks for position 0, which must
  // be sent as a number and not be taken for a missing value.
  await position.press('End')
  await position.press('Home')
  await expect.poll(() => hub.journal.of('POST /audio-zones/garden/seek').length).toBe(2)
  expect(hub.journal.of('POST /audio-zones/garden/seek')[1]!.body).toEqual({ positionMs: 0 })

  // Only one request fails. The second click on the same button reaches the next song, and the
  // paused zone plays again.
  hub.faults.fail('POST /audio-zones/garden/next', 503, { error: 'The speakers are asleep' })
  await zone.getByRole('button', { name: 'Next' }).click()
  await expect(page.getByText('The speakers are asleep')).toBeVisible()
  await zone.getByRole('button', { name: 'Next' }).click()
  await expect(zone).toContainText('Playing')
  await zone.getByRole('button', { name: 'Remove Paper Boats' }).click()
  // The pattern is anchored at the start and leaves the end open, as the title goes on after this
  // word. With both songs removed the queue is empty and the zone idle.
  await zone.getByRole('button', { name: /^Remove Bicycle/ }).click()
  await expect(zone).toContainText('Idle')
})

test('zones are created, filled and deleted, and a failed request doesn’t hide the rest', async ({
  page,
  hub,
}) => {
  // `Infinity` keeps this failure until `clear()`, however often the page asks, while the one
  // below is used up by the first attempt to create a zone.
  hub.faults.fail('GET /touch-panels', 503, { error: 'The panels are silent' }, Infinity)
  hub.faults.fail('POST /audio-zones', 503, { error: 'Not now' })
  await signIn(page, hub)
  await page.goto('/media')
  await page.getByRole('button', { name: 'New Zone' }).click()
  await page.getByLabel('Name').fill(' Bedrooms ')
  await page.getByRole('button', { name: 'Create' }).click()
  await expect(page.getByRole('status').filter({ hasText: 'Not now' })).toBeVisible()
  // The name isn't filled in again, so the form must have kept it after the refusal.
  await page.getByRole('button', { name: 'Create' }).click()
  const zone = page.getByRole('region', { name: 'Bedrooms' })
  await expect(zone).toContainText('0 members')

  await openTab(page, 'Players')
  await expect(page.getByRole('button', { name: 'Living Room Speaker' })).toBeVisible()
  // The speaker above is listed although the panels failed: one failed request may cost only its
  // own part of the page.
  await expect(page.getByRole('alert')).toContainText('The panels are silent')
  // This has to come before the click, or the repeated request would fail as well.
  hub.faults.clear()
  await page.getByRole('button', { name: 'Try again' }).click()
  // The click is strict, so exactly one player may be without a zone here. Once it is added, all
  // four listed players offer to be removed.
  await page.getByRole('button', { name: 'Add to zone' }).click()
  await page.getByRole('menuitem', { name: 'Bedrooms' }).click()
  await expect(page.getByRole('button', { name: 'Remove from zone' })).toHaveCount(4)

  await openTab(page, 'Zones')
  await expect(zone).toContainText('1 member')
  await zone.getByRole('button', { name: 'Bedrooms' }).click()
  await zone.getByRole('button', { name: 'Delete zone' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await expect(zone).toHaveCount(0)
})

test('players are found in the network, and files are uploaded to the library', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/settings/media')
  await page.getByRole('button', { name: 'Discover Devices' }).click()
  await page.getByRole('button', { name: 'Studio Screen' }).click()
  // The home starts with five players, so adding the screen makes six, and removing it below makes
  // five again.
  await expect(page.getByText('6 player(s)')).toBeVisible()
  await expect(page.getByRole('button', { name: 'Bedroom Speaker' })).toBeVisible()
  expect(hub.journal.of('POST /integrations/media/media-players')[0]!.body).toMatchObject({
    playerType: 'chromecast',
    hostname: '192.168.1.44',
    uuid: 'studio-screen',
    modelName: 'Panorama 43',
  })
  await page.getByRole('button', { name: 'Remove Studio Screen' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Remove' }).click()
  await expect(page.getByText('5 player(s)')).toBeVisible()

  await openTab(page, 'Library')
  const send = async (name: string, mimeType: string) => {
    // The wait begins before the click, or the event could be missed. It isn't awaited here,
    // because the chooser opens only through the click on the next line.
    const chooser = page.waitForEvent('filechooser')
    await page.getByRole('button', { name: 'Upload Files' }).click()
    await (await chooser).setFiles([{ name, mimeType, buffer: Buffer.from('sound') }])
  }
  await send('letter.txt', 'text/plain')
  await expect(page.getByText('letter.txt is neither music nor a film')).toBeVisible()
  await send('Lullaby.mp3', 'audio/mpeg')
  await expect(page.getByText('9 audio, 2 video')).toBeVisible()

  // The user opens other pages during the upload, and returns.
  const release = hub.faults.hold('POST /media-library/upload')
  // A file of the wrong kind is sent on purpose: its refusal is a visible result that leaves the
  // counts alone. They go from 8 to 9 with the lullaby, and back to 8 when it is deleted.
  await send('Waltz.txt', 'text/plain')
  await expect(page.getByText('Uploading...')).toBeVisible()
  const elsewhere = () => page.getByRole('link', { name: 'Updates' }).click()
  await elsewhere()
  await expect(page.getByText('Uploading...')).toBeHidden()
  await page.getByRole('link', { name: 'Media' }).last().click()
  await openTab(page, 'Library')
  // The page was built anew, so the state of the upload must be kept outside of it.
  await expect(page.getByText('Uploading...')).toBeVisible()
  await elsewhere()
  // The answer arrives while another page is open, and its message has to appear there.
  release()
  await expect(page.getByText('Waltz.txt is neither music nor a film')).toBeVisible()
  await page.getByRole('link', { name: 'Media' }).last().click()
  await openTab(page, 'Library')

  await page.getByRole('button', { name: 'Delete Lullaby' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await expect(page.getByText('8 audio, 2 video')).toBeVisible()
})

test('a Spotify account is connected in a popup window, and saving the settings keeps it', async ({
  page,
  hub,
}) => {
  // This is the hub's own object, so its `config` can be read and replaced later without asking
  // the page.
  const integration = hub.home.integrations.find(({ id }) => id === 'media')!
  const before = integration.config
  await signIn(page, hub)
  await page.goto('/settings/media')
  await openTab(page, 'Spotify')
  await page.getByRole('button', { name: 'Settings', exact: true }).last().click()
  await page.getByRole('textbox', { name: 'Client Secret' }).fill('whisper')

  // With status 200 this gives a prepared answer instead of an error. The address would run a
  // script rather than open a website, so the page has to refuse it and close the window it has
  // opened.
  hub.faults.fail('GET /integrations/media/spotify/auth-url', 200, { url: 'javascript:alert(1)' })
  const connect = async () => {
    // The popup is expected before the click that opens it, so the event can't be missed.
    const opened = page.waitForEvent('popup')
    await page.getByRole('button', { name: 'Connect Spotify' }).click()
    return opened
  }
  const unused = await connect()
  await expect(page.getByText('sent no valid web address')).toBeVisible()
  await expect.poll(() => unused.isClosed()).toBe(true)
  const refused = await connect()
  await refused.getByRole('link', { name: 'Refuse' }).click()
  await expect(page.getByText('The Spotify account was not connected.')).toBeVisible()
  await expect.poll(() => refused.isClosed()).toBe(true)
  // This window stays open while the page sends itself the message of a finished login.
  const account = await connect()

  // Any script of this origin can send the message, so only the opened window is trusted.
  await page.evaluate(() => window.postMessage({ type: 'spotify_auth_complete' }))
  await account.getByRole('link', { name: 'Allow' }).click()
  await expect(page.getByText('Connected to Spotify')).toBeVisible()
  await expect(page.getByText('Anna’s iPhone')).toBeVisible()
  // A second request would mean that the page had also believed its own message.
  expect(hub.journal.of('GET /integrations/media/spotify/devices')).toHaveLength(1)
  expect(await page.evaluate(() => sessionStorage.getItem('spotify_integration_id'))).toBeNull()

  // The access token came through the popup and not from a field of this form, so saving must
  // merge the form into the stored settings instead of replacing them.
  await page.getByRole('button', { name: 'Save Configuration' }).click()
  await expect(page.getByRole('heading', { name: 'Spotify API Credentials' })).toBeHidden()
  expect(integration.config).toMatchObject({
    spotifyClientSecret: 'whisper',
    spotifyEnabled: true,
    spotifyAccessToken: expect.any(String),
  })
  // Brings back the settings from before the login. This works only as long as saving replaces the
  // `config` object rather than changing it in place.
  integration.config = before

  // Some hubs leave out a `config` that is empty.
  hub.faults.omit('GET /integrations', 'config')
  // The page has to fetch the integrations again to meet the answer without `config`, and must
  // still show the form.
  await page.reload()
  await openTab(page, 'Spotify')
  await expect(page.getByRole('textbox', { name: 'Client Secret' })).toBeVisible()
})

test('a library of thousands renders only songs near the screen', async ({ page, hub }) => {
  const items = Array.from({ length: 4000 }, (_, index) => ({
    id: `song-${index}`,
    title: `Song ${index}`,
    mediaType: 'audio',
  }))
  // The prepared list stands in for the hub's own library.
  hub.faults.fail('GET /media-library', 200, { items })
  await signIn(page, hub)
  await page.goto('/media')
  await openTab(page, 'Library')
  // Without `exact` the text would also match Song 30 or Song 3999.
  await expect(page.getByText('Song 3', { exact: true })).toBeVisible()
  expect(await page.getByText(/^Song /).count()).toBeLessThan(100)
  await page.getByRole('main').evaluate((main) => (main.scrollTop = main.scrollHeight))
  await expect(page.getByText('Song 3999')).toBeInViewport()
  // Counted again at the end of the list, because songs that were scrolled past must be removed
  // and not pile up.
  expect(await page.getByText(/^Song /).count()).toBeLessThan(100)
})

test('media is enabled despite a lost response, and only once', async ({ page, hub }) => {
  const { integrations } = hub.home
  // Serves both to remove the integration and to count it afterwards, so both steps mean the same
  // entry.
  const isMedia = ({ integrationType }: (typeof integrations)[number]) =>
    integrationType === 'media_player'
  integrations.splice(integrations.findIndex(isMedia), 1)
  await signIn(page, hub)
  await page.goto('/settings/media')
  // The hub carries out the request, but its response doesn't reach the page.
  hub.faults.lose('POST /integrations')
  const enable = page.getByRole('button', { name: 'Enable Media' })
  await enable.click()
  await expect(enable).toBeHidden()
  // Simply repeating the request would leave two entries. The page has to find out that the first
  // one had worked.
  expect(integrations.filter(isMedia)).toHaveLength(1)
})
