import type { Hub } from '../hub'
import type { LibraryEntry } from '../media/library'
import { PANEL_RATE, panelFrames } from '../media/sound'

const CHUNK_MS = 200
/**
 * A song starts with this delay, so that panels can load the first chunks. Later chunks are sent
 * two seconds before they are played.
 */
const START_MS = 400
const AHEAD_MS = 2000
/**
 * The position that a zone reports is slightly inaccurate. Only if it differs from the streamed
 * position by more than this, the user has jumped to another place in the song, and the stream
 * starts again from there.
 */
const POSITION_TOLERANCE_MS = 50

interface Stream {
  song: LibraryEntry
  /**
   * Timestamp at which the beginning of the song is played. If the song was started in the middle,
   * this is when the beginning would have been played.
   */
  origin: number
  /** Index of the next chunk to send. */
  next: number
}

/**
 * Sends the sound of an audio zone to its members. Each chunk has a timestamp, so that all members
 * play it at the same time.
 */
export function zoneStream(hub: Hub, library: LibraryEntry[]) {
  const { io, emitTo } = hub
  const streams = new Map<string, Stream>()
  const roomOf = (zoneId: string) => `zone:${zoneId}`

  hub.onSocket('clock:ping', (_, _socket, answer) => answer({ serverTime: Date.now() }))

  hub.internalEvents.on('zone', ({ zoneId, state, positionMs, currentItem }) => {
    const song = library.find(({ item }) => item.id === currentItem?.id)
    const currentStream = streams.get(zoneId)
    if (state !== 'PLAYING' || song?.item.mediaType !== 'audio') return void streams.delete(zoneId)
    const origin = Date.now() + START_MS - positionMs
    if (
      currentStream?.song === song &&
      Math.abs(currentStream.origin - origin) < POSITION_TOLERANCE_MS
    )
      return
    const stream = { song, origin, next: Math.floor(positionMs / CHUNK_MS) }
    streams.set(zoneId, stream)
    emitTo(roomOf(zoneId), 'zone:stream:start', {})
    sendChunks(zoneId, stream)
  })

  function chunk({ song, origin }: Stream, index: number) {
    const frames = (PANEL_RATE * CHUNK_MS) / 1000
    const data = panelFrames(song.file(), index * frames, frames)
    return { data, playAtMs: origin + index * CHUNK_MS }
  }

  /** Returns the index of the chunk that is being played. */
  const currentChunk = ({ origin }: Stream) =>
    Math.max(0, Math.floor((Date.now() - origin) / CHUNK_MS))
  const lengthOf = ({ song }: Stream) => Math.ceil(((song.item.duration ?? 0) * 1000) / CHUNK_MS)

  function sendChunks(zoneId: string, stream: Stream) {
    const room = roomOf(zoneId)
    if (!io.sockets.adapter.rooms.has(room)) return
    const endIndex = Math.min(lengthOf(stream), currentChunk(stream) + AHEAD_MS / CHUNK_MS)
    stream.next = Math.max(stream.next, currentChunk(stream))
    while (stream.next < endIndex) emitTo(room, 'zone:audio:chunk', chunk(stream, stream.next++))
  }
  hub.every(CHUNK_MS, () => streams.forEach((stream, zoneId) => sendChunks(zoneId, stream)))

  hub.onSocket<{ zoneId?: string } | null>('audio:zone:join', (payload, socket) => {
    const zoneId = String(payload?.zoneId)
    void socket.join(roomOf(zoneId))
    const stream = streams.get(zoneId)
    if (!stream) return
    // Send the chunks that the other members have already received. Otherwise the new member would
    // stay silent for up to two seconds.
    for (let index = currentChunk(stream) + 1; index < stream.next; index++) {
      socket.emit('zone:audio:chunk', chunk(stream, index))
    }
  })
  hub.onSocket<{ zoneId?: string } | null>(
    'audio:zone:leave',
    (payload, socket) => void socket.leave(roomOf(String(payload?.zoneId))),
  )
}
