/*
 * Simulates the home's media players: it plays no sound but keeps track of what each player would
 * be playing and how far it has got. A command request finds its session and runs an entry of
 * `commands`, which mostly ends in `change`. That function settles the position, stores the new
 * state, sends an event and copies the main values to the player's device in `home`. A timer
 * starts the next song when the current one is over.
 */
import type { MediaPlayer, PlaybackState, PlayerCommand } from '@/media/types'
import { allow, bodyOf, HubError, type RequestContext } from '../http'
import type { Hub } from '../hub'
import type { LibraryEntry } from './library'

/**
 * A player and its state. `state.position` is the position in seconds at the timestamp `since`. So
 * the current position of a running player is `state.position + (Date.now() - since) / 1000`.
 */
interface PlayerSession {
  player: MediaPlayer
  state: PlaybackState
  since: number
}

const player = (
  id: string,
  playerName: string,
  playerType: MediaPlayer['playerType'],
  extraFields: Partial<MediaPlayer>,
): MediaPlayer => ({
  id,
  playerName,
  playerType,
  integrationId: 'media',
  connected: true,
  ...extraFields,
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
  // Read afresh on each call, because uploads and deletions change the library while the hub runs.
  const songs = () =>
    library.filter(({ item }) => item.mediaType === 'audio').map(({ item }) => item)
  const sessions = players().map(startSession)

  // A new session has no title, which is how `play` and `change` recognise a player that has
  // nothing loaded.
  function startSession(player: MediaPlayer): PlayerSession {
    return { player, since: Date.now(), state: { isPlaying: false, muted: false, volume: 28 } }
  }

  const sessionOf = (call: RequestContext): PlayerSession => {
    const id = call.req.param('id')
    const matchingSession = sessions.find(({ player }) => player.id === id)
    if (!matchingSession) throw new HubError(404, 'Media player not found')
    return matchingSession
  }

  // Works out the position without storing it. It is capped at the duration if there is one: 200
  // seconds into a song of 180 gives 180.
  function stateOf({ state, since }: PlayerSession): PlaybackState {
    if (!state.isPlaying) return state
    const position = (state.position ?? 0) + (Date.now() - since) / 1000
    return { ...state, position: Math.min(position, state.duration ?? position) }
  }

  function change(session: PlayerSession, changes: Partial<PlaybackState>) {
    // Must come before `since` is renewed, because `stateOf` measures the time played from the old
    // timestamp.
    session.state = { ...stateOf(session), ...changes }
    session.since = Date.now()
    const { isPlaying, title, volume } = session.state
    hub.emit('playback_state_changed', { playerId: session.player.id, state: session.state })
    const deviceId = session.player.deviceId ?? ''
    // A player that isn't playing counts as paused while it has a title, and as idle without one.
    home.setValue(deviceId, 'playback', isPlaying ? 'playing' : title ? 'paused' : 'idle')
    home.setValue(deviceId, 'title', title ?? null)
    home.setValue(deviceId, 'volume', volume)
  }

  /**
   * Plays the song that is `step` places further on in the library. After the last song comes the
   * first.
   */
  function playSong(session: PlayerSession, step: number) {
    const all = songs()
    // The current song is found by its title. If there is none, -1 is raised to 0 below, so step 0
    // plays the first song and step 1 the second.
    const songIndex = all.findIndex(({ title }) => title === session.state.title)
    // Adding the length keeps a step back from the first song positive: with 8 songs, (0 - 1 + 8)
    // % 8 is 7. With no songs the index is NaN, `song` is undefined and nothing happens.
    const song = all[(Math.max(songIndex, 0) + step + all.length) % all.length]
    if (!song) return
    const { id, title, artist, album, duration, thumbnailPath } = song
    const thumbnailUrl = thumbnailPath ? `/api/media-library/${id}/thumbnail` : null
    change(session, { isPlaying: true, title, artist, album, duration, thumbnailUrl, position: 0 })
  }

  const commands: Record<string, (session: PlayerSession, command: PlayerCommand) => void> = {
    // Resumes what is loaded, or starts with the first song if nothing is.
    play: (session) =>
      session.state.title ? change(session, { isPlaying: true }) : playSong(session, 0),
    pause: (session) => change(session, { isPlaying: false }),
    stop(session) {
      const { muted, volume } = session.state
      // `change` can only merge fields, not remove them. So the title, position and the rest are
      // dropped here, and the empty change then publishes the result.
      session.state = { isPlaying: false, muted, volume }
      change(session, {})
    },
    next: (session) => playSong(session, 1),
    previous: (session) => playSong(session, -1),
    mute: (session) => change(session, { muted: true }),
    unmute: (session) => change(session, { muted: false }),
    set_volume(session, command) {
      // A missing value becomes NaN, which fails the check for a whole number like any other wrong
      // value.
      const volume = 'value' in command ? command.value : Number.NaN
      if (!Number.isInteger(volume) || volume < 0 || volume > 100) {
        throw new HubError(400, 'value is a whole number from 0 to 100')
      }
      change(session, { volume })
    },
    cast(session, command) {
      if (!('uri' in command) || !/^https?:/.test(command.uri)) {
        throw new HubError(400, 'uri is the address of what is to be played')
      }
      // An address that contains the stream path of a library item is recognised, and the item
      // supplies the artist, album, duration and picture.
      const libraryItem = library.find(({ item }) =>
        command.uri.includes(`/${item.id}/stream`),
      )?.item
      // For other addresses these fields are set to undefined on purpose of the merge: they
      // overwrite what the previous song left behind. Without a duration the timer doesn't move
      // on.
      change(session, {
        isPlaying: true,
        title: command.title,
        artist: libraryItem?.artist,
        album: libraryItem?.album,
        duration: libraryItem?.duration,
        thumbnailUrl: libraryItem?.thumbnailPath
          ? `/api/media-library/${libraryItem.id}/thumbnail`
          : null,
        position: 0,
      })
    },
  }

  api.get('/media-players', (call) => call.json(sessions.map(({ player }) => player)))
  api.get('/media-players/:id/state', (call) => call.json(stateOf(sessionOf(call))))
  api.post('/media-players/:id/command', async (call) => {
    const command = (await bodyOf(call)) as unknown as PlayerCommand
    // `hasOwn` keeps inherited names such as 'toString' from being taken for commands.
    const run = Object.hasOwn(commands, command.command) ? commands[command.command] : null
    if (!run) throw new HubError(400, 'There is no such command')
    const session = sessionOf(call)
    // Comes after the checks for the command and the player, so 503 means that both exist.
    if (!session.player.connected) throw new HubError(503, 'The player cannot be reached')
    run(session, command)
    return call.json({ success: true })
  })
  api.delete('/media-players/:id', (call) => {
    allow(call, 'installer')
    const session = sessionOf(call)
    sessions.splice(sessions.indexOf(session), 1)
    hub.emit('media_player:deleted', { id: session.player.id })
    return call.json({ success: true })
  })

  hub.every(1000, () => {
    for (const session of sessions) {
      const { isPlaying, position, duration } = stateOf(session)
      // `stateOf` caps the position at the duration, so the two are equal once a song is over. It
      // also sets a position for every running player, hence the `!`.
      if (isPlaying && duration && position! >= duration) playSong(session, 1)
    }
  })
  // Relies on the order in `players`, where index 1 is the kitchen radio.
  if (hub.simulateActivity) hub.after(500, () => playSong(sessions[1]!, 0))

  return {
    list: () => sessions.map(({ player }) => player),
    // The new player starts silent and can take commands as soon as the event goes out.
    add(player: MediaPlayer) {
      sessions.push(startSession(player))
      hub.emit('media_player:created', player)
    },
  }
}
