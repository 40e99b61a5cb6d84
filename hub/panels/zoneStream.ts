import type { Hub } from '../hub'
import type { Shelved } from '../media/library'
import { PANEL_RATE, panelFrames } from '../media/sound'

const CHUNK_MS = 200
/** A panel needs a moment for its first chunks; the later ones come well ahead of their time. */
const START_MS = 400
const AHEAD_MS = 2000
/** A position that is told anew is never quite the one that was reckoned. */
const SAME_MS = 50

interface Stream {
  song: Shelved
  /** When the song's first note sounds, or would have. */
  origin: number
  /** Which chunk of the song has not been sent yet. */
  next: number
}

/** Gives the members of a zone its sound, each chunk with the time at which all of them play it. */
export function zoneStream(hub: Hub, library: Shelved[]) {
  const { io, emitTo } = hub
  const streams = new Map<string, Stream>()
  const roomOf = (zoneId: string) => `zone:${zoneId}`

  hub.onSocket('clock:ping', (_, _socket, answer) => answer({ serverTime: Date.now() }))

  hub.inside.on('zone', ({ zoneId, state, positionMs, currentItem }) => {
    const song = library.find(({ item }) => item.id === currentItem?.id)
    const known = streams.get(zoneId)
    if (state !== 'PLAYING' || song?.item.mediaType !== 'audio') return void streams.delete(zoneId)
    const origin = Date.now() + START_MS - positionMs
    if (known?.song === song && Math.abs(known.origin - origin) < SAME_MS) return
    const stream = { song, origin, next: Math.floor(positionMs / CHUNK_MS) }
    streams.set(zoneId, stream)
    emitTo(roomOf(zoneId), 'zone:stream:start', {})
    feed(zoneId, stream)
  })

  function chunk({ song, origin }: Stream, index: number) {
    const frames = (PANEL_RATE * CHUNK_MS) / 1000
    const data = panelFrames(song.file(), index * frames, frames)
    return { data, playAtMs: origin + index * CHUNK_MS }
  }

  /** The chunk that sounds at this moment. */
  const current = ({ origin }: Stream) => Math.max(0, Math.floor((Date.now() - origin) / CHUNK_MS))
  const lengthOf = ({ song }: Stream) => Math.ceil(((song.item.duration ?? 0) * 1000) / CHUNK_MS)

  function feed(zoneId: string, stream: Stream) {
    const room = roomOf(zoneId)
    if (!io.sockets.adapter.rooms.has(room)) return
    const due = Math.min(lengthOf(stream), current(stream) + AHEAD_MS / CHUNK_MS)
    stream.next = Math.max(stream.next, current(stream))
    while (stream.next < due) emitTo(room, 'zone:audio:chunk', chunk(stream, stream.next++))
  }
  hub.every(CHUNK_MS, () => streams.forEach((stream, zoneId) => feed(zoneId, stream)))

  hub.onSocket<{ zoneId?: string } | null>('audio:zone:join', (payload, socket) => {
    const zoneId = String(payload?.zoneId)
    void socket.join(roomOf(zoneId))
    const stream = streams.get(zoneId)
    if (!stream) return
    // The others have these already.
    for (let index = current(stream) + 1; index < stream.next; index++) {
      socket.emit('zone:audio:chunk', chunk(stream, index))
    }
  })
  hub.onSocket<{ zoneId?: string } | null>(
    'audio:zone:leave',
    (payload, socket) => void socket.leave(roomOf(String(payload?.zoneId))),
  )
}
