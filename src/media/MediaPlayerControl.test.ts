/*
 * Tests the media player card against a fake server and a fake clock. A replacement for `fetch`
 * records each request in `sent` and answers with the fixed `player` and `state`, so the tests can
 * compare what the card sends and when. Time passes only when a test advances it. The tests cover
 * a card with a player, a command that fails, and a device that has no player.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { loadRuntimeConfig } from '@/core/runtimeConfig'
import { useToastStore } from '@/shell/useToastStore'
import UiSlider from '@/ui/UiSlider.vue'
import MediaPlayerControl from './MediaPlayerControl.vue'

const player = { id: 'p1', deviceId: 'd1', playerType: 'dlna_renderer', connected: true }
const state = { isPlaying: true, muted: false, volume: 30, title: 'First Snow', album: 'Evenings' }
/**
 * The fake `fetch` looks this variable up at each request, so a test can assign a new array to
 * forget the earlier requests.
 */
let sent: [method: string, path: string, body: unknown][]

beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  setActivePinia(createPinia())
  // Loaded before the clock and `fetch` are replaced, so it runs on real timers and leaves nothing
  // in `sent`.
  await loadRuntimeConfig()
  vi.useFakeTimers()
  sent = []
  vi.stubGlobal('fetch', async (url: string, { method = 'GET', body }: RequestInit = {}) => {
    // Cuts off everything up to `/api`: `/api/media-players` becomes `/media-players`.
    const path = url.replace(/^.*\/api/, '')
    sent.push([method, path, body ? JSON.parse(body as string) : undefined])
    // Only the list of players has its own answer. Other requests, commands included, get the
    // state.
    return Response.json(path === '/media-players' ? [player] : state)
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * The card finds its player by device: `d1` is the `deviceId` of `player`, and any other id has
 * none. The pending requests are answered before the card is returned.
 */
async function mountControl(deviceId: string) {
  const device = { id: deviceId, deviceName: 'Living Room Speaker' }
  const card = mount(MediaPlayerControl, { props: { device } })
  await flushPromises()
  return card
}
const countStateRequests = () => sent.filter(([, path]) => path.endsWith('/state')).length

test('it shows and controls its player, and sends the volume only when the slider rests', async () => {
  const card = await mountControl('d1')
  expect(card.text()).toContain('DLNA')
  expect(card.text()).toContain('First Snow')
  await card.get('[aria-label="Pause"]').trigger('click')
  expect(sent.at(-1)).toEqual(['POST', '/media-players/p1/command', { command: 'pause' }])

  sent = []
  const slider = card.getComponent(UiSlider)
  // Ten changes, 200 ms apart, stand for a slider that is being dragged. Each comes before the
  // wait has run out, so nothing may be sent yet.
  for (let volume = 31; volume <= 40; volume++) {
    slider.vm.$emit('update:modelValue', volume)
    await vi.advanceTimersByTimeAsync(200)
  }
  expect(sent).toEqual([])
  // Now 500 ms have passed since the last change. Only the final volume, 40, may go out, and only
  // once.
  await vi.advanceTimersByTimeAsync(300)
  expect(sent).toEqual([
    ['POST', '/media-players/p1/command', { command: 'set_volume', value: 40 }],
  ])

  await vi.advanceTimersByTimeAsync(5000)
  const countBefore = countStateRequests()
  // Proves that the card does ask for the state repeatedly. Without this, the comparison after
  // unmounting could pass with no requests at all.
  expect(countBefore).toBeGreaterThan(0)
  card.unmount()
  // A timer that outlived the card would raise the count in these 20 seconds.
  await vi.advanceTimersByTimeAsync(20_000)
  expect(countStateRequests()).toBe(countBefore)
})

test('a failed command shows a toast', async () => {
  const card = await mountControl('d1')
  // Replaced only after mounting, so the card has already found its player and the Pause button
  // works. From here on every request fails.
  vi.stubGlobal('fetch', async () => Response.json({ error: 'Out of reach' }, { status: 500 }))
  await card.get('[aria-label="Pause"]').trigger('click')
  await flushPromises()
  // Compares the whole list, so a second toast for the same failure would fail the test too. The
  // message ends with the server's `error` text.
  expect(useToastStore().toasts.map(({ message }) => message)).toEqual([
    "The player isn't responding: Out of reach",
  ])
  card.unmount()
})

test('a device without a player sends no more requests', async () => {
  const card = await mountControl('other')
  await vi.advanceTimersByTimeAsync(20_000)
  expect(card.text()).toContain('Media Player')
  // Looks for the presence of the attribute, because a disabled button has `disabled` with an
  // empty value.
  expect(card.findAll('button').every((button) => 'disabled' in button.attributes())).toBe(true)
  // The one request is the search for the player. Without a match, no state may be requested, even
  // after 20 seconds.
  expect(sent.map(([, path]) => path)).toEqual(['/media-players'])
  card.unmount()
})
