import type { Page } from '@playwright/test'
import type { RunningHub } from '../hub/server'
import { issueToken } from '../hub/sessions'
import { pairPanel } from '../scripts/browser'
import { expect, test } from './hub'
import { openAlone } from './openAlone'

declare global {
  interface Window {
    /** Pieces of sound that were given to the loudspeaker, and the microphone that was opened last. */
    sounded: number
    microphone: MediaStreamTrack
  }
}

async function openPanel(page: Page) {
  await pairPanel(page)
  await page.addInitScript(() => {
    window.sounded = 0
    const start = AudioBufferSourceNode.prototype.start
    AudioBufferSourceNode.prototype.start = function (...times) {
      window.sounded++
      start.apply(this, times)
    }
    const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices)
    navigator.mediaDevices.getUserMedia = async (wanted) => {
      const stream = await open(wanted)
      window.microphone = stream.getTracks()[0]!
      return stream
    }
  })
  await openAlone(page, 'panelPage.ts')
}

const ask = (hub: RunningHub, path: string, token: string) =>
  fetch(`${hub.url}/api${path}`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' },
    body: '{}',
  })

test('a panel sounds what its zone plays, and again after a lost connection', async ({
  page,
  hub,
}) => {
  await openPanel(page)
  await expect.poll(() => hub.hub.io.sockets.adapter.rooms.has('zone:downstairs')).toBe(true)
  await page.getByText('Hey Yavo').focus()
  await ask(hub, '/audio-zones/downstairs/play', issueToken('panel', 'hall-panel'))
  const bar = page.getByRole('region', { name: 'Music' })
  await expect(bar).toContainText('Lamplight')
  await bar.getByRole('button', { name: 'Next' }).click()
  await expect(bar).toContainText('First Snow')
  const sounded = () => page.evaluate(() => window.sounded)
  await expect.poll(sounded).toBeGreaterThan(0)

  hub.dropSockets()
  await expect.poll(() => hub.hub.io.sockets.adapter.rooms.has('zone:downstairs')).toBe(true)
  const before = await sounded()
  await expect.poll(sounded).toBeGreaterThan(before)

  await bar.getByRole('button', { name: 'First Snow' }).click()
  await expect(bar.getByRole('heading')).toHaveText('Downstairs')
  await bar.getByRole('slider', { name: 'Volume' }).press('ArrowRight')
  await expect
    .poll(() => hub.journal.of('POST /audio-zones/downstairs/volume').at(-1)?.body)
    .toEqual({ level: 61 })
  hub.faults.fail('POST /audio-zones/downstairs/stop', 503)
  await bar.getByRole('button', { name: 'Stop playback' }).click()
  await expect(bar).toBeVisible()
  await bar.getByRole('button', { name: 'Stop playback' }).click()
  await expect(bar).toBeHidden()
})

test('a panel is spoken to, and its microphone is closed as soon as nobody listens', async ({
  page,
  hub,
}) => {
  await openPanel(page)
  await page.getByText('Hey Yavo').click()
  const overlay = page.getByRole('dialog')
  const isOpen = () => page.evaluate(() => window.microphone.readyState)
  await overlay.getByRole('button', { name: 'Tap to speak' }).click()
  await expect(overlay).toContainText('“Turn on the hall light”')
  await expect(overlay).toContainText('I’ve turned on the Hall Light.')
  await expect.poll(isOpen).toBe('ended')

  await expect(overlay).toContainText('Ready')
  const anna = hub.home.users.find(({ role }) => role === 'admin')!
  await ask(hub, '/touch-panels/hall-panel/wake', issueToken('access', anna.id))
  await expect(overlay.getByRole('button', { name: 'Tap to stop' })).toBeVisible()
  await expect.poll(isOpen).toBe('live')
  await overlay.getByRole('button', { name: 'Close' }).click()
  await expect(overlay).toBeHidden()
  expect(await isOpen()).toBe('ended')
})
