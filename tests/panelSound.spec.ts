/*
 * Drives a panel in a real browser and checks what it plays and when its microphone is open.
 * `openPanel` pairs the page and wraps two browser functions, so that the tests can read the
 * played sounds and the last microphone track from `window`. The tests then act on the hub by HTTP
 * requests, socket events and dropped connections. They compare the page with the hub's Socket.IO
 * rooms and its journal of requests.
 */
import type { Page } from '@playwright/test'
import type { RunningHub } from '../hub/server'
import { issueToken } from '../hub/sessions'
import { pairPanel } from '../scripts/browser'
import { expect, test } from './hub'
import { openModule } from './openModule'

declare global {
  interface Window {
    /**
     * `sounded` counts the pieces of sound that were played. `microphone` is the track that was
     * opened last.
     */
    sounded: number
    microphone?: MediaStreamTrack
  }
}

/**
 * The init script applies to documents that load after it was added, so it must be registered
 * before the page is opened. Otherwise the app could play sounds or open a microphone without
 * being noticed.
 */
async function openPanel(page: Page, id?: string) {
  await pairPanel(page, id)
  await page.addInitScript(() => {
    window.sounded = 0
    const start = AudioBufferSourceNode.prototype.start
    // The original method needs the audio node as `this`, so the wrapper is a normal function and
    // not an arrow function.
    AudioBufferSourceNode.prototype.start = function (...times) {
      window.sounded++
      start.apply(this, times)
    }
    // Without `bind` the browser would reject the call, because `getUserMedia` must be called on
    // its `MediaDevices` object.
    const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices)
    navigator.mediaDevices.getUserMedia = async (wanted) => {
      const stream = await open(wanted)
      window.microphone = stream.getTracks()[0]!
      return stream
    }
  })
  await openModule(page, 'panelPage.ts')
}

/** Returns the state of the microphone, or undefined until the browser has opened one. */
const microphoneOf = (page: Page) => page.evaluate(() => window.microphone?.readyState)

/**
 * A body is sent with every request, also with DELETE. `fetch` resolves for an error status too,
 * so a refused request shows up in the expectations that follow.
 */
const ask = (hub: RunningHub, path: string, token: string, body = {}, method = 'POST') =>
  fetch(`${hub.url}/api${path}`, {
    method,
    headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
  })
const tokenOfAnna = ({ home }: RunningHub) =>
  issueToken('access', home.users.find(({ role }) => role === 'admin')!.id)

test('a panel plays the music of its zone, also after a lost connection', async ({ page, hub }) => {
  await openPanel(page)
  // Socket.IO sends an event for a room to the sockets that have joined it by then, so the panel
  // must be in the zone's room before the music starts.
  await expect.poll(() => hub.hub.io.sockets.adapter.rooms.has('zone:downstairs')).toBe(true)
  // Focusing the button doesn't click it, so the voice overlay stays closed.
  await page.getByText('Hey Yavo').focus()
  await ask(hub, '/audio-zones/downstairs/play', issueToken('panel', 'hall-panel'))
  const bar = page.getByRole('region', { name: 'Music' })
  await expect(bar).toContainText('Lamplight')
  await bar.getByRole('button', { name: 'Next' }).click()
  await expect(bar).toContainText('First Snow')
  const sounded = () => page.evaluate(() => window.sounded)
  await expect.poll(sounded).toBeGreaterThan(0)
  // `data-stays` prevents an automatic update from reloading the page and stopping the music.
  await expect(page.locator('[data-stays]')).toContainText('First Snow')

  hub.dropSockets()
  await expect.poll(() => hub.hub.io.sockets.adapter.rooms.has('zone:downstairs')).toBe(true)
  // The count is read after the panel has rejoined the room, so sounds from before don't satisfy
  // the check. If it is 12 here, a 13th sound must start.
  const before = await sounded()
  await expect.poll(sounded).toBeGreaterThan(before)

  await bar.getByRole('button', { name: 'First Snow' }).click()
  await expect(bar.getByRole('heading')).toHaveText('Downstairs')
  // One key press must send the level 61. Until a request arrives, `at(-1)` gives undefined and
  // the check is repeated.
  await bar.getByRole('slider', { name: 'Volume' }).press('ArrowRight')
  await expect
    .poll(() => hub.journal.of('POST /audio-zones/downstairs/volume').at(-1)?.body)
    .toEqual({ level: 61 })
  // The first click meets the error and must leave the bar in place, so that the user can try
  // again with the second click.
  hub.faults.fail('POST /audio-zones/downstairs/stop', 503)
  await bar.getByRole('button', { name: 'Stop playback' }).click()
  await expect(bar).toBeVisible()
  await bar.getByRole('button', { name: 'Stop playback' }).click()
  await expect(bar).toBeHidden()
})

test('a panel plays the music of a new zone, and stops when it is removed from the zone', async ({
  page,
  hub,
}) => {
  // Sends a request as an admin and returns the `id` from its answer, which is a zone or a
  // membership depending on the path. The answer must be JSON, even where the caller ignores the
  // id.
  const arrange = async (path: string, body?: object, method?: string) => {
    const answer = await ask(hub, `/audio-zones${path}`, tokenOfAnna(hub), body, method)
    return ((await answer.json()) as { id: string }).id
  }
  await openPanel(page, 'bedroom-panel')
  // The panel must have read the list of zones before "Upstairs" exists. Otherwise the first
  // reading could already contain the new zone, and the test would not show that the panel learns
  // of it later.
  const zonesRead = () => hub.journal.of('GET /audio-zones').some(({ status }) => status === 200)
  await expect.poll(zonesRead).toBe(true)
  const zone = await arrange('', { name: 'Upstairs' })
  const member = { panelId: 'bedroom-panel', memberName: 'Bedside Panel' }
  const own = await arrange(`/${zone}/members`, member)
  const isJoined = () => hub.hub.io.sockets.adapter.rooms.has(`zone:${zone}`)
  await expect.poll(isJoined).toBe(true)
  await arrange(`/${zone}/play`, { mediaItemId: 'lamplight' })
  const bar = page.getByRole('region', { name: 'Music' })
  await expect(bar).toContainText('Upstairs')
  await expect.poll(() => page.evaluate(() => window.sounded)).toBeGreaterThan(0)

  // The path takes the id of the membership, not the panel's id.
  await arrange(`/${zone}/members/${own}`, {}, 'DELETE')
  await expect(bar).toBeHidden()
  await expect.poll(isJoined).toBe(false)
})

test('a panel listens to a spoken command, and closes its microphone afterwards', async ({
  page,
  hub,
}) => {
  await openPanel(page)
  await page.getByText('Hey Yavo').click()
  const overlay = page.getByRole('dialog')
  await overlay.getByRole('button', { name: 'Tap to speak' }).click()
  await expect(overlay).toContainText('“Turn on the hall light”')
  await expect(overlay).toContainText('I’ve turned on the Hall Light.')
  await expect.poll(() => microphoneOf(page)).toBe('ended')

  // The first command must be over before the wake request, so that the request is what starts the
  // listening.
  await expect(overlay).toContainText('Ready')
  await ask(hub, '/touch-panels/hall-panel/wake', tokenOfAnna(hub))
  await expect(overlay.getByRole('button', { name: 'Tap to stop' })).toBeVisible()
  // `window.microphone` still holds the ended track of the first command until a new one is
  // opened, hence the repeated check.
  await expect.poll(() => microphoneOf(page)).toBe('live')
  await overlay.getByRole('button', { name: 'Close' }).click()
  await expect(overlay).toBeHidden()
  // This is checked once without waiting: the track must have ended by the time the overlay is
  // gone.
  expect(await microphoneOf(page)).toBe('ended')
})

test('a lost connection ends a conversation with the assistant and closes the microphone', async ({
  page,
  hub,
}) => {
  await openPanel(page)
  await page.getByText('Hey Yavo').click()
  const overlay = page.getByRole('dialog')
  // Sends a voice state straight to the panel, so the test can choose the moment of the lost
  // connection without a spoken command.
  const tell = (state: string) => hub.hub.emitTo('panel:hall-panel', 'touch:voice:state', { state })
  tell('processing')
  await expect(overlay).toContainText('Thinking…')
  hub.dropSockets()
  await expect(overlay).toContainText('Ready')

  await overlay.getByRole('button', { name: 'Tap to speak' }).click()
  tell('listening')
  await expect(overlay).toContainText('Listening…')
  await expect.poll(() => microphoneOf(page)).toBe('live')
  hub.dropSockets()
  await expect.poll(() => microphoneOf(page)).toBe('ended')
  await expect(overlay).toContainText('Ready')
})
