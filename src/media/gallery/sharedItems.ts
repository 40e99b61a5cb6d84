import { shallowReactive } from 'vue'
import { renewPicture } from '@/shell/pictures'
import type { GalleryItem } from './types'

export type AdoptItems = (records: GalleryItem[]) => GalleryItem[]

/**
 * Gives each photo one object, whichever lists it stands in: whatever changes it, and however late
 * the hub says so, shows everywhere and on no other photo.
 */
export function sharedItems(): AdoptItems {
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

/** On another device: an edited photo keeps its address. */
const isEdited = (before: GalleryItem, now: GalleryItem) =>
  (['width', 'height', 'fileSize'] as const).some((fact) => before[fact] !== now[fact])
