/*
 * Serves the media library to clients and lets residents and installers add and delete entries.
 * Reading, adding and deleting all use the one array passed in, which is edited in place and never
 * replaced, so that whoever else holds it stays up to date. Uploaded files become entries in
 * `toLibraryEntry`. Thumbnails and streams go through `requestedEntry` and then call the entry's
 * own `picture` or `file` function.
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
    const { mediaType, search = '', offset = '0', limit = '500' } = call.req.query()
    const words = search.toLowerCase()
    // The type filter applies only if one is given. The search ignores case and needs a hit in
    // just one of title, artist or album.
    const matchingItems = library
      .map(({ item }) => item)
      .filter((item) => !mediaType || item.mediaType === mediaType)
      .filter(({ title, artist, album }) =>
        [title, artist, album].some((text) => text?.toLowerCase().includes(words)),
      )
    // Converted here because query values arrive as text.
    const from = Number(offset)
    return call.json({
      items: matchingItems.slice(from, from + Number(limit)),
      total: matchingItems.length,
    })
  })
  api.get('/media-library/stats', (call) =>
    call.json({ audioCount: count('audio'), videoCount: count('video') }),
  )
  api.post('/media-library/upload', async (call) => {
    allow(call, 'resident', 'installer')
    const form = await call.req.parseBody({ all: true })
    // With `all`, several files under one name arrive as a list but a single one doesn't, so both
    // are brought into one flat list.
    const uploads = [form.files].flat().filter((file) => file instanceof File)
    if (uploads.length === 0) throw new HubError(400, 'files is required')
    // Checked for all files before the first is read, so an upload is accepted or refused as a
    // whole.
    const unsupportedFile = uploads.find(({ type }) => !/^(audio|video)\//.test(type))
    if (unsupportedFile)
      throw new HubError(415, `${unsupportedFile.name} is neither music nor a film`)
    // `Promise.all` keeps the order of the uploads, and the single `push` afterwards adds them
    // together.
    const newEntries = await Promise.all(uploads.map(toLibraryEntry))
    library.push(...newEntries)
    emit('media_library:items_added', { count: newEntries.length })
    return call.json({ items: newEntries.map(({ item }) => item) }, 201)
  })
  api.delete('/media-library/:id', (call) => {
    allow(call, 'resident', 'installer')
    const entry = requestedEntry(call)
    // `requestedEntry` returned the very object in the array, so `indexOf` finds it.
    library.splice(library.indexOf(entry), 1)
    emit('media_library:item_deleted', { id: entry.item.id })
    return call.json({ success: true })
  })

  // Throws for an unknown id, so the handlers can use the result without a check.
  function requestedEntry(call: RequestContext) {
    const entry = library.find(({ item }) => item.id === call.req.param('id'))
    if (!entry) throw new HubError(404, 'Item not found')
    return entry
  }
  files.get('/media-library/:id/thumbnail', (call) => {
    const picture = requestedEntry(call).picture()
    if (!picture) throw new HubError(404, 'There is no picture')
    const type = typeof picture === 'string' ? 'image/svg+xml' : 'image/png'
    // The kind of value decides both the content type above and the form of the body.
    const body = typeof picture === 'string' ? picture : new Uint8Array(picture)
    return call.body(body, 200, { 'Content-Type': type, 'Cache-Control': 'max-age=3600' })
  })
  files.get('/media-library/:id/stream', (call) => {
    if (!readToken('access', call.req.query('token'))) throw new HubError(401, 'Please sign in')
    const { item, file } = requestedEntry(call)
    // `file()` may have to create the content on the first request for a built-in entry. Both
    // built-in and uploaded entries set `mimeType`, hence the `!`.
    return sendFile(call, file(), item.mimeType!)
  })
}

/**
 * The type has been checked by the upload handler, so whatever isn't a video is audio here.
 */
async function toLibraryEntry(file: File): Promise<LibraryEntry> {
  const content = Buffer.from(await file.arrayBuffer())
  return {
    item: {
      id: randomUUID(),
      title: file.name.replace(/\.\w+$/, ''),
      mediaType: file.type.startsWith('video/') ? 'video' : 'audio',
      mimeType: file.type,
    },
    // Every call hands out the same buffer, which stays in memory as long as the entry does.
    file: () => content,
    picture: () => null,
  }
}
