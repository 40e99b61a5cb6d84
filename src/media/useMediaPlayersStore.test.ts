// @vitest-environment node
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { useAuthStore } from '@/core/useAuthStore'
import { hub, runHub, signIn } from '../../tests/storeHub'
import { useMediaPlayersStore } from './useMediaPlayersStore'

let media: ReturnType<typeof useMediaPlayersStore>

const SPEAKER = 'living-speaker-player'
const RADIO = 'kitchen-radio-player'

runHub()
beforeAll(() => {
  media = useMediaPlayersStore()
})
beforeEach(() => signIn())

test('players are loaded only once, and again after a failure', async () => {
  hub.faults.fail('GET /media-players', 500)
  await media.initialize()
  expect([media.loaded, media.error]).toEqual([false, 'Failed to load media players'])

  await Promise.all([media.initialize(), media.initialize()])
  await media.initialize()
  // One request is the failed one. The other is shared by the two simultaneous calls, and the last
  // call finds the list loaded and sends nothing.
  expect(hub.journal.of('GET /media-players')).toHaveLength(2)
  expect(media.players).toHaveLength(5)
  expect(media.connectedPlayers.map(({ id }) => id)).not.toContain('attic-server')

  useAuthStore().logout()
  expect([media.players, media.loaded]).toEqual([[], false])
})

test('a player that starts playing becomes the active one, unless another one already is', async () => {
  await media.initialize()
  await media.sendCommand(RADIO, { command: 'play' })
  // The radio is active as soon as the command succeeds, but what it plays arrives later, so the
  // test has to wait for the title.
  await vi.waitFor(() => expect(media.activePlaybackState?.title).toBe('Lamplight'))

  // The radio is already active, so the speaker's event updates its playback state without taking
  // over.
  hub.hub.emit('playback_state_changed', { playerId: SPEAKER, state: { isPlaying: true } })
  await vi.waitFor(() => expect(media.playbackStates.get(SPEAKER)?.isPlaying).toBe(true))
  expect(media.activePlayer?.id).toBe(RADIO)

  // Stopping a player clears the active id only if it is that player's own.
  await media.sendCommand(SPEAKER, { command: 'stop' })
  expect(media.activePlayerId).toBe(RADIO)
  // The active id changes only after the hub has accepted the command, so a refused 'play' leaves
  // the radio active.
  hub.faults.fail(`POST /media-players/${SPEAKER}/command`, 503, { error: 'Out of reach' })
  await expect(media.sendCommand(SPEAKER, { command: 'play' })).rejects.toThrow('Out of reach')
  expect(media.activePlayerId).toBe(RADIO)

  hub.hub.emit('media_player:deleted', { id: RADIO })
  await vi.waitFor(() => expect(media.activePlayerId).toBeNull())
  expect(media.getPlayer(RADIO)).toBeUndefined()
})

test('a late response brings back neither a deleted player nor an old playback state', async () => {
  await media.initialize()
  const state = { isPlaying: true, title: 'Earlier' }
  // With status 200, `fail` supplies a prepared answer: the list as it is now, with the attic
  // server and the speaker's old name.
  hub.faults.fail('GET /media-players', 200, media.players)
  hub.faults.fail(`GET /media-players/${SPEAKER}/state`, 200, state)
  // Both responses are held back until the returned functions are called, so the changes below
  // happen while the reads are pending.
  const releaseResponses = ['GET /media-players', `GET /media-players/${SPEAKER}/state`].map(
    (call) => hub.faults.hold(call),
  )
  const reads = [media.refresh(), media.fetchPlaybackState(SPEAKER)]
  await media.deletePlayer('attic-server')
  hub.hub.emit('media_player:updated', { id: SPEAKER, playerName: 'Renamed' })
  hub.hub.emit('playback_state_changed', { playerId: SPEAKER, state: { isPlaying: false } })
  // This is the event sent last. Waiting for it ensures that the playback change is in the store
  // before the old responses are released.
  await vi.waitFor(() => expect(media.playbackStates.get(SPEAKER)?.isPlaying).toBe(false))

  releaseResponses.forEach((answer) => answer())
  await Promise.all(reads)
  expect(media.playbackStates.get(SPEAKER)).toEqual({ isPlaying: false })
  expect(media.getPlayer(SPEAKER)?.playerName).toBe('Renamed')
  expect(media.getPlayer('attic-server')).toBeUndefined()
})

test('the library is read from both formats of the response, and the filter is sent to the hub', async () => {
  await media.loadLibrary({ mediaType: 'video', search: '', offset: 0 })
  // The empty search is left out of the query, but offset 0 is a real value and must be sent.
  expect(hub.journal.entries.at(-1)?.path).toBe('/api/media-library?mediaType=video&offset=0')
  expect(media.videoItems).toHaveLength(2)
  expect(media.audioItems).toEqual([])

  // This answer is a bare array instead of an object with `items`.
  hub.faults.fail('GET /media-library', 200, [{ id: 'only', mediaType: 'audio' }])
  await media.loadLibrary()
  expect(media.libraryItems.map(({ id }) => id)).toEqual(['only'])

  // A failed load rejects, but the one item from the previous load stays.
  hub.faults.fail('GET /media-library', 500)
  await expect(media.loadLibrary({ search: 'rain' })).rejects.toThrow('Failure')
  expect(media.libraryItems).toHaveLength(1)
})
