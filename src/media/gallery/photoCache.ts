import { shallowReactive } from 'vue'
import { renewPicture } from '@/shell/pictures'
import type { GalleryItem } from './types'

export type CachePhotos = (records: GalleryItem[]) => GalleryItem[]

/**
 * Returns a function that replaces each photo of a response by the one object that all lists share.
 * So a change to a photo shows in the timeline and in its album at once.
 */
export function createPhotoCache(): CachePhotos {
  const known = new Map<string, GalleryItem>()
  return (records) =>
    records.map((record) => {
      const item = known.get(record.id) ?? shallowReactive(record)
      if (isEdited(item, record)) {
        renewPicture(record.url)
        renewPicture(record.thumbnailUrl)
      }
      known.set(record.id, item)
      return Object.assign(item, record)
    })
}

/**
 * True if the photo was edited on another device. The address of the picture stays the same then,
 * so the browser would go on showing the old one from its cache.
 */
const isEdited = (before: GalleryItem, now: GalleryItem) =>
  (['width', 'height', 'fileSize'] as const).some((fact) => before[fact] !== now[fact])
