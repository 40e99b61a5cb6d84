/*
 * Checks where an item of the library is played: on a connected player, on this device, or nowhere
 * while cloud mode is on. `fetch` is replaced by a mock, so a cast is read from its request, while
 * playback on this device is read from `currentItem`, which all callers of `useBrowserPlayer`
 * share. That state outlives a test, so it is reset after each one.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { enterCloudMode, loadRuntimeConfig } from '@/core/runtimeConfig'
import { useToastStore } from '@/shell/useToastStore'
import { useBrowserPlayer } from '../player/useBrowserPlayer'
import type { MediaLibraryItem, MediaPlayer } from '../types'
import { useLibraryPlayback } from './useLibraryPlayback'

const song: MediaLibraryItem = {
  id: 'ferry',
  title: 'Late Ferry',
  mediaType: 'audio',
  mimeType: 'audio/wav',
}
const player = (id: string, connected: boolean) => ({ id, connected }) as MediaPlayer
const { currentItem, stopBrowser } = useBrowserPlayer()
const send = vi.fn(async (..._request: [string, RequestInit]) => new Response())

beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  setActivePinia(createPinia())
  await loadRuntimeConfig()
  // Replace `fetch` only after the configuration is loaded, so that `send` counts no request of
  // that step.
  vi.stubGlobal('fetch', send)
})
afterEach(() => {
  // A new Pinia doesn't clear `currentItem`, which belongs to a module. If the song stayed
  // current, the next `playInBrowser` would toggle it instead of starting it.
  stopBrowser()
  send.mockClear()
  vi.unstubAllGlobals()
})

test('a song is cast to the first connected player, or plays on this device if there is none', async () => {
  const { cast } = useLibraryPlayback()
  await cast(song, [player('far', false), player('near', true)])
  const [url, { body }] = send.mock.calls[0]!
  expect(url).toMatch(/\/media-players\/near\/command$/)
  expect(JSON.parse(String(body))).toEqual({
    command: 'cast',
    uri: expect.stringMatching(/^http.*\/media-library\/ferry\/stream\?token=$/),
    contentType: 'audio/wav',
    title: 'Late Ferry',
  })
  expect(currentItem.value).toBeNull()

  await cast(song, [player('far', false)])
  expect(currentItem.value).toEqual(song)
})

test('away from home, a toast explains why nothing plays', async () => {
  const leaveCloudMode = enterCloudMode()
  const { cast, playHere } = useLibraryPlayback()
  await playHere(song)
  await cast(song, [player('near', true)])
  // A failed `expect` ends the test at once, so leave cloud mode before the checks.
  leaveCloudMode()
  expect(useToastStore().toasts.map(({ message }) => message)).toEqual([
    'This device can only play the library while it is at home',
    'Casting only works while you are at home',
  ])
  expect([currentItem.value, send.mock.calls.length]).toEqual([null, 0])
})
