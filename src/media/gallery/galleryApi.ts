/*
 * Wraps the hub's gallery requests in typed functions. The reading functions turn raw answers into
 * complete records by filling gaps from the defaults below; the timeline and albums share
 * `readPage` and differ only in their query. Most writing functions just send a change and hand no
 * record back, so callers must update their own lists or read again.
 */
import { apiPath, withQuery } from '@/core/apiPath'
import { parseRecords, isRecord, fillDefaults } from '@/core/parseRecords'
import { apiDelete, apiJson, apiSend } from '@/core/transport'
import type { AlbumForm, GalleryAlbum, GalleryItem } from './types'

export type MediaFilter = 'all' | GalleryItem['mediaType']

/**
 * `useTimeline` also passes this number to `usePhotoPages`, which derives the count of loaded
 * pages from it: 250 photos make 3 pages. The limit sent and that size must stay equal.
 */
export const PAGE_SIZE = 100
export const ALBUM_PAGE_SIZE = 500
/**
 * The interval at which an open gallery is refreshed. The hub sends no event when other users add,
 * share or delete photos.
 */
export const REREAD_MS = 10 * 60_000

const itemDefaults: GalleryItem = {
  id: '',
  userId: '',
  mediaType: 'photo',
  url: null,
  thumbnailUrl: null,
  caption: null,
  shared: false,
  albumId: null,
  originalFileName: '',
  takenAt: null,
  createdAt: '',
  duration: null,
  width: null,
  height: null,
  fileSize: null,
}
const albumDefaults: GalleryAlbum = {
  id: '',
  userId: '',
  name: '',
  description: '',
  shared: false,
  coverThumbnailUrl: null,
  itemCount: 0,
}

export interface GalleryPage {
  items: GalleryItem[]
  /** The total number of pages. */
  pages: number
}

/**
 * Accepts both an object with an `items` list and a bare list.
 */
const parseItems = (answer: unknown) =>
  parseRecords<GalleryItem>(isRecord(answer) ? answer.items : answer, 'id', itemDefaults)

async function readPage(page: number, query: Parameters<typeof withQuery>[1]) {
  const answer = await apiJson<GalleryPage>(withQuery('/gallery', { page, ...query }))
  // `pages` falls back to the page asked for. With page 3 that gives 3, so the test `page < pages`
  // in `usePhotoPages` fails and no further page is offered. `items` comes last to replace the raw
  // records.
  return { ...fillDefaults(answer, { pages: page }), items: parseItems(answer) }
}

export const readTimeline = (page: number, filter: MediaFilter): Promise<GalleryPage> =>
  readPage(page, { limit: PAGE_SIZE, mediaType: filter === 'all' ? null : filter })

export const readAlbumItems = (albumId: string, page: number): Promise<GalleryPage> =>
  readPage(page, { albumId, limit: ALBUM_PAGE_SIZE })

export async function readAlbums(): Promise<GalleryAlbum[]> {
  const albums = parseRecords<GalleryAlbum & { _count?: { items?: unknown } }>(
    await apiJson('/gallery/albums'),
    'id',
  )
  // Takes the nested `_count` out of the album and turns it into `itemCount`. A missing count
  // becomes NaN, and `|| 0` makes that 0.
  return albums.map(({ _count, ...album }) =>
    fillDefaults(album, { ...albumDefaults, itemCount: Number(_count?.items) || 0 }),
  )
}

export async function uploadMedia(files: File[], onUploadProgress: (fraction: number) => void) {
  const body = new FormData()
  // `append` keeps every file under the same field, where `set` would leave only the last.
  for (const file of files) body.append('media', file)
  await apiJson('/gallery/upload', { method: 'POST', body, onUploadProgress })
}

export async function replaceMedia(id: string, file: File): Promise<Partial<GalleryItem>> {
  const body = new FormData()
  body.set('media', file)
  const answer = await apiJson(apiPath`/gallery/${id}/replace`, { method: 'PUT', body })
  // An answer that isn't a record becomes an empty change, so callers can merge the result
  // unchecked.
  return isRecord(answer) ? answer : {}
}

export const changeItem = (id: string, change: Partial<Pick<GalleryItem, 'caption' | 'shared'>>) =>
  apiSend('PUT', apiPath`/gallery/${id}`, change)
export const deleteItem = (id: string) => apiDelete(apiPath`/gallery/${id}`)

export const createAlbum = (form: AlbumForm) => apiSend('POST', '/gallery/albums', form)
export const changeAlbum = (id: string, form: AlbumForm) =>
  apiSend('PUT', apiPath`/gallery/albums/${id}`, form)
export const deleteAlbum = (id: string) => apiDelete(apiPath`/gallery/albums/${id}`)
export const addToAlbum = (id: string, itemIds: string[]) =>
  apiSend('POST', apiPath`/gallery/albums/${id}/items`, { itemIds })
export const removeFromAlbum = (id: string, itemId: string) =>
  apiDelete(apiPath`/gallery/albums/${id}/items/${itemId}`)
