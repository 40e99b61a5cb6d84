/*
 * Mounts the media player card with mocked requests and no chosen player, and checks its text and
 * the commands it sends. `show` answers the request for the list of players, and a hub event then
 * changes what is playing. The order matters: the card must have its players before the event
 * names one of them.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { dispatchHubEvent } from '@/core/hubEvents'
import { apiJson, apiSend } from '@/core/transport'
import MediaPlayerCard from './MediaPlayerCard.vue'

vi.mock('@/core/transport', () => ({ apiJson: vi.fn(), apiSend: vi.fn() }))
vi.mock('@/shell/pictures', () => ({ hubPictureUrl: (address?: string) => address ?? null }))

beforeEach(() => setActivePinia(createPinia()))

async function show(players: object[]) {
  vi.mocked(apiJson).mockReset()
  vi.mocked(apiSend).mockReset()
  // Requests for any other path get null, so the card has to cope without further data.
  vi.mocked(apiJson).mockImplementation(async (path) =>
    path === '/media-players' ? players : null,
  )
  const card = mount(MediaPlayerCard, { props: { widget: {} as never, config: {} } })
  await flushPromises()
  return card
}

test('without a chosen player the card follows the one that begins to play', async () => {
  const card = await show([
    { id: 'radio', playerName: 'Radio', connected: true },
    { id: 'hall', playerName: 'Hall', connected: true },
  ])
  // While nothing plays, the first player is shown, with a dash instead of a time.
  expect(card.text()).toBe('RadioNothing playing—Volume')
  const state = {
    isPlaying: true,
    title: 'Long Song',
    artist: 'Trio',
    position: 3725,
    duration: 4000,
  }
  dispatchHubEvent('playback_state_changed', { playerId: 'hall', state })
  await flushPromises()
  // The minutes aren't turned into hours: 3725 s is 62 × 60 + 5, and 4000 s is 66 × 60 + 40.
  expect(card.text()).toBe('HallLong SongTrio62:0566:40Volume')
  await card.get('[aria-label=Pause]').trigger('click')
  const path = '/media-players/hall/command'
  expect(apiSend).toHaveBeenLastCalledWith('POST', path, { command: 'pause' })
})

test('if the home has no players, the card sends no further requests', async () => {
  const card = await show([])
  expect(card.text()).toBe('Media PlayerNothing playing—Volume')
  await card.get('[aria-label=Play]').trigger('click')
  // The list of players is the only request, even after the click on Play.
  expect(vi.mocked(apiJson).mock.calls).toEqual([['/media-players']])
  expect(apiSend).not.toHaveBeenCalled()
})
