import type { MediaPlayer, PlaybackState, PlayerCommand } from '@/media/types'
import { allow, bodyOf, HubError, type RequestContext } from '../http'
import type { Hub } from '../hub'
import type { LibraryEntry } from './library'

/**
 * A player and its state. `state.position` is the position at the time `since`. While it plays, the
 * time since then is added.
 */
interface Running {
  player: MediaPlayer
  state: PlaybackState
  since: number
}

const player = (
  id: string,
  playerName: string,
  playerType: MediaPlayer['playerType'],
  more: Partial<MediaPlayer>,
): MediaPlayer => ({
  id,
  playerName,
  playerType,
  integrationId: 'media',
  connected: true,
  ...more,
})

const players = (): MediaPlayer[] => [
  player('living-speaker-player', 'Living Room Speaker', 'dlna_renderer', {
    deviceId: 'living-speaker',
    hostname: '192.168.1.41',
    port: 49152,
    manufacturer: 'Aurelia Sound',
    modelName: 'Sonata 2',
  }),
  player('kitchen-radio-player', 'Kitchen Radio', 'chromecast', {
    deviceId: 'kitchen-radio',
    hostname: '192.168.1.42',
    port: 8009,
    manufacturer: 'Tivela',
    modelName: 'Radio One',
  }),
  player('attic-server', 'Attic Server', 'dlna_server', { connected: false }),
  player('spotify-player', 'Family Account', 'spotify', {}),
  player('plex-player', 'Film Corner', 'plex', { hostname: '192.168.1.20', port: 32400 }),
]

/** Media players and their control. Returns functions to list the players and to add one. */
export function mediaPlayers(hub: Hub, library: LibraryEntry[]) {
  const { api, home } = hub
  const songs = () =>
    library.filter(({ item }) => item.mediaType === 'audio').map(({ item }) => item)
  const running = players().map(start)

  function start(player: MediaPlayer): Running {
    return { player, since: Date.now(), state: { isPlaying: false, muted: false, volume: 28 } }
  }

  const runningOf = (call: RequestContext): Running => {
    const id = call.req.param('id')
    const found = running.find(({ player }) => player.id === id)
    if (!found) throw new HubError(404, 'Media player not found')
    return found
  }

  function stateOf({ state, since }: Running): PlaybackState {
    if (!state.isPlaying) return state
    const position = (state.position ?? 0) + (Date.now() - since) / 1000
    return { ...state, position: Math.min(position, state.duration ?? position) }
  }

  function change(one: Running, changes: Partial<PlaybackState>) {
    one.state = { ...stateOf(one), ...changes }
    one.since = Date.now()
    const { isPlaying, title, volume } = one.state
    hub.emit('playback_state_changed', { playerId: one.player.id, state: one.state })
    const deviceId = one.player.deviceId ?? ''
    home.setValue(deviceId, 'playback', isPlaying ? 'playing' : title ? 'paused' : 'idle')
    home.setValue(deviceId, 'title', title ?? null)
    home.setValue(deviceId, 'volume', volume)
  }

  /**
   * Plays the song that is `step` places further on in the library. After the last song comes the
   * first.
   */
  function playSong(one: Running, step: number) {
    const all = songs()
    const at = all.findIndex(({ title }) => title === one.state.title)
    const song = all[(Math.max(at, 0) + step + all.length) % all.length]
    if (!song) return
    const { id, title, artist, album, duration, thumbnailPath } = song
    const thumbnailUrl = thumbnailPath ? `/api/media-library/${id}/thumbnail` : null
    change(one, { isPlaying: true, title, artist, album, duration, thumbnailUrl, position: 0 })
  }

  const commands: Record<string, (one: Running, command: PlayerCommand) => void> = {
    play: (one) => (one.state.title ? change(one, { isPlaying: true }) : playSong(one, 0)),
    pause: (one) => change(one, { isPlaying: false }),
    stop(one) {
      const { muted, volume } = one.state
      one.state = { isPlaying: false, muted, volume }
      change(one, {})
    },
    next: (one) => playSong(one, 1),
    previous: (one) => playSong(one, -1),
    mute: (one) => change(one, { muted: true }),
    unmute: (one) => change(one, { muted: false }),
    set_volume(one, command) {
      const volume = 'value' in command ? command.value : Number.NaN
      if (!Number.isInteger(volume) || volume < 0 || volume > 100) {
        throw new HubError(400, 'value is a whole number from 0 to 100')
      }
      change(one, { volume })
    },
    cast(one, command) {
      if (!('uri' in command) || !/^https?:/.test(command.uri)) {
        throw new HubError(400, 'uri is the address of what is to be played')
      }
      const known = library.find(({ item }) => command.uri.includes(`/${item.id}/stream`))?.item
      change(one, {
        isPlaying: true,
        title: command.title,
        artist: known?.artist,
        album: known?.album,
        duration: known?.duration,
        thumbnailUrl: known?.thumbnailPath ? `/api/media-library/${known.id}/thumbnail` : null,
        position: 0,
      })
    },
  }

  api.get('/media-players', (call) => call.json(running.map(({ player }) => player)))
  api.get('/media-players/:id/state', (call) => call.json(stateOf(runningOf(call))))
  api.post('/media-players/:id/command', async (call) => {
    const command = (await bodyOf(call)) as unknown as PlayerCommand
    const run = Object.hasOwn(commands, command.command) ? commands[command.command] : null
    if (!run) throw new HubError(400, 'There is no such command')
    const one = runningOf(call)
    if (!one.player.connected) throw new HubError(503, 'The player cannot be reached')
    run(one, command)
    return call.json({ success: true })
  })
  api.delete('/media-players/:id', (call) => {
    allow(call, 'installer')
    const one = runningOf(call)
    running.splice(running.indexOf(one), 1)
    hub.emit('media_player:deleted', { id: one.player.id })
    return call.json({ success: true })
  })

  hub.every(1000, () => {
    for (const one of running) {
      const { isPlaying, position, duration } = stateOf(one)
      if (isPlaying && duration && position! >= duration) playSong(one, 1)
    }
  })
  if (hub.simulateActivity) hub.after(500, () => playSong(running[1]!, 0))

  return {
    list: () => running.map(({ player }) => player),
    add(player: MediaPlayer) {
      running.push(start(player))
      hub.emit('media_player:created', player)
    },
  }
}
