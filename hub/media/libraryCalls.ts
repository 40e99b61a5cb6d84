/*
 * Offers the library over HTTP: listing with search and paging, counts, upload, deletion, pictures
 * and streaming. The handlers work on the array they are given and change it in place, so other
 * holders of that array see additions and deletions. An upload passes through `shelve`, which
 * turns a sent file into an entry, and requests for a single entry find it through `shelved`.
 */
import { randomUUID } from 'node:crypto'
import type { MediaLibraryItem } from '@/media/types'
import { allow, HubError, type RequestContext } from '../http'
import type { Hub } from '../hub'
import { readToken } from '../sessions'
import type { LibraryEntry } from './library'
import { sendFile } from './sendFile'

/** The music and films that are stored on the hub: search, playback, upload and deletion. */
export function mediaLibrary({ api, files, emit }: Hub, library: LibraryEntry[]) {
  const count = (type: MediaLibraryItem['mediaType']) =>
    library.filter(({ item }) => item.mediaType === type).length

  api.get('/media-library', (call) => {
    // Query values are strings, so the defaults are strings too.
    const { mediaType, search = '', offset = '0', limit = '500' } = call.req.query()
    const words = search.toLowerCase()
    // Without a search text, `words` is empty and matches every title. A missing artist or album
    // is skipped.
    const found = library
      .map(({ item }) => item)
      .filter((item) => !mediaType || item.mediaType === mediaType)
      .filter(({ title, artist, album }) =>
        [title, artist, album].some((text) => text?.toLowerCase().includes(words)),
      )
    const from = Number(offset)
    // `total` counts the matches before paging: 12 matches with offset 10 and limit 5 give 2 items
    // and a total of 12.
    return call.json({ items: found.slice(from, from + Number(limit)), total: found.length })
  })
  api.get('/media-library/stats', (call) =>
    call.json({ audioCount: count('audio'), videoCount: count('video') }),
  )
  api.post('/media-library/upload', async (call) => {
    allow(call, 'resident', 'installer')
    const form = await call.req.parseBody({ all: true })
    // The field is a single value or a list, depending on how many files were sent. `flat` evens
    // this out, and the filter drops text fields.
    const sent = [form.files].flat().filter((file) => file instanceof File)
    if (sent.length === 0) throw new HubError(400, 'files is required')
    // One file of another type rejects the whole upload before anything is stored.
    const wrong = sent.find(({ type }) => !/^(audio|video)\//.test(type))
    if (wrong) throw new HubError(415, `${wrong.name} is neither music nor a film`)
    // Nothing is added until all files have been read, so a failed read leaves the library as it
    // was.
    const added = await Promise.all(sent.map(shelve))
    library.push(...added)
    emit('media_library:items_added', { count: added.length })
    return call.json({ items: added.map(({ item }) => item) }, 201)
  })
  api.delete('/media-library/:id', (call) => {
    allow(call, 'resident', 'installer')
    const gone = shelved(call)
    library.splice(library.indexOf(gone), 1)
    emit('media_library:item_deleted', { id: gone.item.id })
    return call.json({ success: true })
  })

  function shelved(call: RequestContext) {
    const found = library.find(({ item }) => item.id === call.req.param('id'))
    if (!found) throw new HubError(404, 'Item not found')
    return found
  }
  files.get('/media-library/:id/thumbnail', (call) => {
    const picture = shelved(call).picture()
    if (!picture) throw new HubError(404, 'There is no picture')
    // A string is an SVG drawing, anything else the bytes of a PNG.
    const type = typeof picture === 'string' ? 'image/svg+xml' : 'image/png'
    const body = typeof picture === 'string' ? picture : new Uint8Array(picture)
    return call.body(body, 200, { 'Content-Type': type, 'Cache-Control': 'max-age=3600' })
  })
  files.get('/media-library/:id/stream', (call) => {
    // Checked before the lookup, so a request without a valid token gets 401 even for an unknown
    // id.
    if (!readToken('access', call.req.query('token'))) throw new HubError(401, 'Please sign in')
    const { item, file } = shelved(call)
    return sendFile(call, file(), item.mimeType!)
  })
}

/**
 * Keeps the content in memory and sets no duration. Only the last extension is cut from the title:
 * 'trip.final.mp3' becomes 'trip.final'.
 */
async function shelve(sent: File): Promise<LibraryEntry> {
  const content = Buffer.from(await sent.arrayBuffer())
  return {
    item: {
      id: randomUUID(),
      title: sent.name.replace(/\.\w+$/, ''),
      mediaType: sent.type.startsWith('video/') ? 'video' : 'audio',
      mimeType: sent.type,
    },
    file: () => content,
    picture: () => null,
  }
}
