/*
 * Registers the gallery's routes on a hub: JSON requests on `api`, picture bytes on `files`. Both
 * work on the home's own photo list, which is changed in place, and albums refer to photos by id
 * only. A request that changes a photo or an album first passes `ownPhoto` or `ownAlbum`;
 * `toResponse` and `albumToResponse` then shape what clients see. An uploaded file stays in memory
 * beside its item until `pictureOf` reads it for the browser.
 */
import { createHash, randomUUID } from 'node:crypto'
import type { GalleryAlbum, GalleryItem } from '@/media/gallery/types'
import { drawSnapshot } from './home/drawings/cameras'
import { albumsOfHome, renderPhoto, type Album, type Photo } from './home/photos'
import { bodyOf, find, HubError, textOf, type RequestContext } from './http'
import type { Hub } from './hub'
import { toWebm } from './media/film'
import { sendFile } from './media/sendFile'
import { pictureSize } from './pictureSize'

/**
 * Applies to each file, not to the whole request: 200 * 1024 ** 2 is 209,715,200 bytes, and a file
 * of exactly this size still passes.
 */
const UPLOAD_BYTES = 200 * 1024 ** 2
const MAX_FILES = 5

/** Photos, videos and albums. Other users see only what the owner shares. */
export function gallery({ api, files, home }: Hub) {
  // This is the array that `home` holds, so the routes change it with `splice` and `unshift`.
  // Changes to a copy would not reach `home`.
  const { photos } = home
  const albums = albumsOfHome(photos)
  // The film takes its time from the photo at index 3 and lands right behind it. With fewer than
  // four photos it gets the present time and goes to the end.
  const film = sampleFilm(photos[3]?.item.createdAt ?? new Date().toISOString())
  photos.splice(4, 0, film)

  const userId = (call: RequestContext) => call.get('user')?.id ?? ''
  const requireOwner = (call: RequestContext, { userId: owner }: { userId: string }) => {
    if (owner !== userId(call)) throw new HubError(403, 'This belongs to somebody else')
  }
  const isVisible = (call: RequestContext, entry: { userId: string; shared: boolean }) =>
    entry.shared || entry.userId === userId(call)

  const photoOf = (id: string): Photo => {
    const photo = photos.find(({ item }) => item.id === id)
    if (!photo) throw new HubError(404, 'Photo not found')
    return photo
  }
  /** Leaves out photos that a test has removed from the home's list, but not from its albums. */
  const photosOf = ({ itemIds }: Album) =>
    itemIds.flatMap((id) => photos.find(({ item }) => item.id === id) ?? [])
  // An unknown id gives 404 before ownership is looked at; somebody else's photo gives 403.
  function ownPhoto(call: RequestContext): Photo {
    const photo = photoOf(call.req.param('id') ?? '')
    requireOwner(call, photo.item)
    return photo
  }
  const albumOf = (call: RequestContext) => find(albums, call.req.param('id') ?? '', 'Album')
  function ownAlbum(call: RequestContext): Album {
    const album = albumOf(call)
    requireOwner(call, album)
    return album
  }

  // These paths must fit the `files` route below, which accepts only `file` and `thumbnail` as the
  // last part.
  const addressOf = (id: string, file: 'file' | 'thumbnail') => `/api/gallery/${id}/${file}`
  // Only the fields of `item` are sent, never the `File` itself. An uploaded video has no
  // thumbnail, but the sample film has no `file` and so keeps its address. `albumId` looks at the
  // caller's own albums only, and the first match wins if a photo is in several.
  const toResponse = (call: RequestContext, { item, file }: Photo): GalleryItem => ({
    ...item,
    url: addressOf(item.id, 'file'),
    thumbnailUrl: file?.type.startsWith('video/') ? null : addressOf(item.id, 'thumbnail'),
    albumId:
      albums.find((album) => album.userId === userId(call) && album.itemIds.includes(item.id))
        ?.id ?? null,
  })
  // The first item is the cover, so the order of `itemIds` matters. An empty album has no cover.
  const albumToResponse = ({ itemIds, ...album }: Album): GalleryAlbum => ({
    ...album,
    coverThumbnailUrl: itemIds[0] ? addressOf(itemIds[0], 'thumbnail') : null,
    itemCount: itemIds.length,
  })

  api.get('/gallery', (call) => {
    const { albumId, mediaType, page = '1', limit = '100' } = call.req.query()
    const album = albumId ? find(albums, albumId, 'Album') : undefined
    if (album && !isVisible(call, album)) throw new HubError(403, 'This album is not shared')
    // Access to an album covers its content: inside a shared album, photos that are not shared
    // themselves are listed too.
    const matchingPhotos = (album ? photosOf(album) : photos)
      .filter(({ item }) => album || isVisible(call, item))
      // Wall panels request the media type `image` where other clients request `photo`.
      .filter(({ item }) => !mediaType || item.mediaType === mediaType.replace('image', 'photo'))
    // Text that is no number, and 0, fall back to the defaults; negative numbers become 1. With
    // 250 matches, `page=2&limit=100` gives the items at index 100 to 199 and `pages` is 3.
    // Without matches `pages` is 0.
    const [size, pageNumber] = [Math.max(1, Number(limit) || 100), Math.max(1, Number(page) || 1)]
    return call.json({
      items: matchingPhotos
        .slice((pageNumber - 1) * size, pageNumber * size)
        .map((photo) => toResponse(call, photo)),
      page: pageNumber,
      pages: Math.ceil(matchingPhotos.length / size),
    })
  })

  api.post('/gallery/upload', async (call) => {
    // With `all`, a repeated field arrives as a list, while a single file arrives alone. `flat`
    // makes both a list, and text fields are then dropped.
    const { media } = await call.req.parseBody({ all: true })
    const uploads = [media].flat().filter((file): file is File => file instanceof File)
    if (uploads.length === 0) throw new HubError(400, 'media is required')
    if (uploads.length > MAX_FILES) throw new HubError(413, 'Too many files at once')
    // One unsuitable file refuses the whole upload, before anything is stored.
    uploads.forEach(mustBeMedia)
    const newPhotos = await Promise.all(
      uploads.map(async (file): Promise<Photo> => {
        const now = new Date().toISOString()
        return {
          file,
          item: {
            id: randomUUID(),
            userId: userId(call),
            caption: null,
            shared: false,
            originalFileName: file.name,
            takenAt: null,
            createdAt: now,
            duration: null,
            ...(await fileInfoOf(file)),
          },
        }
      }),
    )
    // New photos go to the front because the list is sent in array order. This waits until every
    // file has been read, so a failure adds none of them.
    photos.unshift(...newPhotos)
    return call.json({ items: newPhotos.map((photo) => toResponse(call, photo)) }, 201)
  })

  api.get('/gallery/albums', (call) =>
    call.json(albums.filter((album) => isVisible(call, album)).map(albumToResponse)),
  )
  api.post('/gallery/albums', async (call) => {
    const album = { id: randomUUID(), userId: userId(call), itemIds: [], ...(await formOf(call)) }
    albums.push(album)
    return call.json(albumToResponse(album), 201)
  })
  // Ownership is checked before the body is read. `formOf` returns all three editable fields, so a
  // missing description becomes empty and a missing `shared` becomes false.
  api.put('/gallery/albums/:id', async (call) =>
    call.json(albumToResponse(Object.assign(ownAlbum(call), await formOf(call)))),
  )
  api.delete('/gallery/albums/:id', (call) => {
    albums.splice(albums.indexOf(ownAlbum(call)), 1)
    return call.json({ success: true })
  })
  api.post('/gallery/albums/:id/items', async (call) => {
    const album = ownAlbum(call)
    const { itemIds } = await bodyOf(call)
    if (!Array.isArray(itemIds)) throw new HubError(400, 'itemIds must be a list')
    // All ids are looked up before the album changes, so one unknown id leaves it as it was. A
    // photo hidden from the caller gives the same answer as one that does not exist.
    const addedItems = itemIds.map((id) => photoOf(String(id)).item)
    if (!addedItems.every((item) => isVisible(call, item)))
      throw new HubError(404, 'Photo not found')
    // The set drops duplicates and keeps first positions: a, b plus b, c becomes a, b, c.
    album.itemIds = [...new Set([...album.itemIds, ...addedItems.map(({ id }) => id)])]
    return call.json({ success: true })
  })
  api.delete('/gallery/albums/:id/items/:itemId', (call) => {
    const album = ownAlbum(call)
    const at = album.itemIds.indexOf(call.req.param('itemId'))
    // Without this check, `splice(-1, 1)` would remove the last item of the album.
    if (at < 0) throw new HubError(404, 'Photo not found in this album')
    album.itemIds.splice(at, 1)
    return call.json({ success: true })
  })

  api.put('/gallery/:id', async (call) => {
    const photo = ownPhoto(call)
    const { caption, shared } = await bodyOf(call)
    // Fields that are missing or have the wrong type are ignored, so a client can send just one of
    // them.
    if (typeof caption === 'string') photo.item.caption = caption
    if (typeof shared === 'boolean') photo.item.shared = shared
    return call.json(toResponse(call, photo))
  })
  api.put('/gallery/:id/replace', async (call) => {
    const photo = ownPhoto(call)
    const { media } = await call.req.parseBody()
    if (!(media instanceof File)) throw new HubError(400, 'media is required')
    mustBeMedia(media)
    // The item keeps its id, caption and sharing, so addresses and albums still refer to it.
    photo.file = media
    Object.assign(photo.item, await fileInfoOf(media))
    return call.json(toResponse(call, photo))
  })
  api.delete('/gallery/:id', (call) => {
    const photo = ownPhoto(call)
    photos.splice(photos.indexOf(photo), 1)
    // Albums of all users lose the id. Otherwise their count and cover would still include the
    // deleted photo.
    for (const album of albums) {
      album.itemIds = album.itemIds.filter((id) => id !== photo.item.id)
    }
    return call.json({ success: true })
  })

  files.get('/gallery/:id/:size{file|thumbnail}', async (call) => {
    const photo = photoOf(call.req.param('id'))
    const isThumbnail = call.req.param('size') === 'thumbnail'
    // `pictureOf` has only a still image for the film, which serves as its thumbnail. The film
    // itself is sent from here.
    if (photo === film && !isThumbnail) return sendFile(call, filmFile(), 'video/webm')
    const [body, type] = await pictureOf(photo, isThumbnail)
    // An edited picture keeps its address, so browsers must check each time whether their copy is
    // still valid.
    const tag = `"${createHash('sha1').update(body).digest('base64url')}"`
    const headers = { 'Cache-Control': 'no-cache', ETag: tag }
    if (call.req.header('If-None-Match') === tag) return call.body(null, 304, headers)
    // An uploaded SVG also counts as an image. The `sandbox` policy stops its scripts when a
    // browser opens the address as a page.
    return call.body(new Uint8Array(body), 200, {
      ...headers,
      'Content-Type': type,
      'Content-Security-Policy': 'sandbox',
    })
  })

  // The film is made at the first request for it and then kept for as long as this gallery exists.
  let filmBytes: Buffer | undefined
  const filmFile = () => (filmBytes ??= toWebm('garden-camera', 2))
  // Uploads are returned unchanged in both sizes; `isThumbnail` matters only for photos that
  // `renderPhoto` draws.
  async function pictureOf(photo: Photo, isThumbnail: boolean): Promise<[Buffer, string]> {
    if (photo === film) return [drawSnapshot('garden-camera', false), 'image/png']
    if (photo.file) return [Buffer.from(await photo.file.arrayBuffer()), photo.file.type]
    return renderPhoto(photo, isThumbnail)
  }
}

function sampleFilm(at: string): Photo {
  return {
    item: {
      id: 'hedgehog',
      userId: 'anna',
      mediaType: 'video',
      caption: 'Our lodger under the hedge',
      shared: true,
      originalFileName: 'Hedgehog.webm',
      takenAt: at,
      createdAt: at,
      duration: 16,
      width: 640,
      height: 360,
      fileSize: 1_420_000,
    },
  }
}

function mustBeMedia({ type, size, name }: File) {
  if (!/^(image|video)\//.test(type)) throw new HubError(415, `${name} is no photo or video`)
  if (size > UPLOAD_BYTES) throw new HubError(413, `${name} is too large`)
}

/**
 * Expects a file that has passed `mustBeMedia`, since everything that is not a video counts as a
 * photo here. Width and height are null if `pictureSize` finds none.
 */
async function fileInfoOf(file: File) {
  const size = pictureSize(Buffer.from(await file.arrayBuffer()))
  return {
    mediaType: file.type.startsWith('video/') ? ('video' as const) : ('photo' as const),
    fileSize: file.size,
    width: size?.width ?? null,
    height: size?.height ?? null,
  }
}

async function formOf(call: RequestContext) {
  const body = await bodyOf(call)
  return {
    name: textOf(body, 'name'),
    description: typeof body.description === 'string' ? body.description : '',
    shared: body.shared === true,
  }
}
