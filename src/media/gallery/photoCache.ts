import { shallowReactive } from 'vue'
import { renewPicture } from '@/shell/pictures'
import type { GalleryItem } from './types'

export type CachePhotos = (records: GalleryItem[]) => GalleryItem[]

/**
 * Returns a function that replaces each photo of a response by the one object that all lists share.
 * So a change to a photo shows in the timeline and in its album at once.
 */
export function createPhotoCache(): CachePhotos {
  const cachedItems = new Map<string, GalleryItem>()
  return (records) =>
    records.map((record) => {
      const item = cachedItems.get(record.id) ?? shallowReactive(record)
      if (isEdited(item, record)) {
        renewPicture(record.url)
        renewPicture(record.thumbnailUrl)
      }
      cachedItems.set(record.id, item)
      return Object.assign(item, record)
    })
}

/**
 * True if the photo was edited on another device. The picture's address stays the same, so the
 * browser would go on showing the old picture from its cache. `renewPicture` prevents that.
 */
const isEdited = (oldItem: GalleryItem, newItem: GalleryItem) =>
  (['width', 'height', 'fileSize'] as const).some((field) => oldItem[field] !== newItem[field])
