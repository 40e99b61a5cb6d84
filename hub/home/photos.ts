import { readFileSync } from 'node:fs'
import type { GalleryItem } from '@/media/gallery/types'
import { seededRandom } from './curves'
import { drawPhoto, VIEWS } from './drawings/photos'

/* Three years of the household's photos, newest first, and the albums they were put into. */

const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE
const PERIOD_MS = 3 * 365 * DAY
/** The photos are spread over single days of the last three years, with this many on each day. */
const PHOTOS_PER_DAY = 7
const PHOTO_SIZE = [1600, 1200] as const

export interface Photo {
  item: Omit<GalleryItem, 'albumId' | 'url' | 'thumbnailUrl'>
  /** The drawn picture that this photo shows. Uploaded photos have none. */
  drawing?: { motif: string; view: number }
  /** The uploaded file, or the new picture after a user has edited a drawn photo. */
  file?: File
}

export interface Album {
  id: string
  userId: string
  name: string
  description: string
  shared: boolean
  /** Ids of the photos, in the order in which they were added. */
  itemIds: string[]
}

const SEASONS = [
  ['snowman', 'town', 'breakfast'],
  ['tulips', 'cat', 'lake', 'balloons'],
  ['beach', 'lake', 'tent', 'beach', 'balloons'],
  ['forest', 'cat', 'breakfast', 'town'],
]
const OWNERS = ['anna', 'anna', 'anna', 'ana-maria', 'anna', 'jonas', 'ana-maria']

const captions: Record<string, string> = {
  beach: 'First one in the water gets an ice cream',
  lake: 'The red boat is ours for the week',
  cake: 'She blew them all out at once',
  cat: 'Waiting for the postman',
  tent: 'Nobody slept, everybody was happy',
  tree: 'Mia did the lower half',
  snowman: 'Grandpa wants his hat back',
}

/**
 * Returns what the photos of one part of a day show, which depends on the season. A day has three
 * parts.
 */
function motifOf(date: Date, day: number, part: number): string {
  if (date.getMonth() === 11 && date.getDate() > 15 && part === 1) return 'tree'
  if (part === 0 && seededRandom(`${day} occasion`) < 0.12) return 'cake'
  const motifs = SEASONS[Math.floor(((date.getMonth() + 1) % 12) / 3)]!
  return motifs[(day + part + Math.floor(seededRandom(`${day} motif`) * 3)) % motifs.length]!
}

export function photosOfHome(count: number): Photo[] {
  const days = Math.ceil(count / PHOTOS_PER_DAY)
  const now = Date.now()
  return Array.from({ length: count }, (_, index) => {
    const day = Math.floor(index / PHOTOS_PER_DAY)
    const morning = new Date(now - ((day + 0.3) / days) * PERIOD_MS)
    morning.setHours(11)
    const takenAt = new Date(
      morning.getTime() - (index % PHOTOS_PER_DAY) * 11 * MINUTE,
    ).toISOString()
    const motif = motifOf(morning, day, Math.floor((index % PHOTOS_PER_DAY) / 3))
    const randomNumber = seededRandom(`${index * 7919} photo`)
    const userId = OWNERS[day % OWNERS.length]!
    const isUpright = randomNumber > 0.8
    const [long, short] = PHOTO_SIZE
    return {
      drawing: { motif, view: Math.floor(seededRandom(`${index * 7919} view`) * VIEWS) },
      item: {
        id: `photo-${count - index}`,
        userId,
        mediaType: 'photo',
        caption: index % PHOTOS_PER_DAY === 1 ? (captions[motif] ?? null) : null,
        shared: userId === 'anna' ? randomNumber < 0.15 : randomNumber < 0.9,
        originalFileName: `IMG_${2000 + count - index}.jpg`,
        takenAt,
        createdAt: takenAt,
        duration: null,
        width: isUpright ? short : long,
        height: isUpright ? long : short,
        fileSize: Math.round((1.4 + randomNumber * 3) * 1024 ** 2),
      },
    }
  })
}

export function albumsOfHome(photos: Photo[]): Album[] {
  const album = (
    userId: string,
    name: string,
    description: string,
    ...motifs: string[]
  ): Album => ({
    id: name.toLowerCase().replace(/\W+/g, '-'),
    userId,
    name,
    description,
    shared: userId !== 'anna',
    itemIds: photos
      .filter(
        ({ drawing, item }) => item.userId === userId && motifs.includes(drawing?.motif ?? ''),
      )
      .slice(0, 60)
      .map(({ item }) => item.id),
  })
  return [
    album('anna', 'Summer by the Water', 'Lakes, beaches, wet towels', 'beach', 'lake'),
    album('anna', 'Birthdays', '', 'cake'),
    album('anna', 'The Cats', 'Mostly asleep', 'cat'),
    album('ana-maria', 'Sunday Breakfast', 'Recipes are in the notes', 'breakfast', 'tulips'),
    album('jonas', 'Out in the Woods', '', 'forest', 'tent', 'snowman'),
  ]
}

/** Returns the content and the type of a drawn photo, in full size or as a small square. */
export function renderPhoto({ drawing, item }: Photo, isSmall: boolean): [Buffer, string] {
  const { motif, view } = drawing!
  if (isSmall) {
    const file = new URL(`../assets/photos/${motif}-${view}.webp`, import.meta.url)
    return [readFileSync(file), 'image/webp']
  }
  const size = { width: item.width ?? PHOTO_SIZE[0], height: item.height ?? PHOTO_SIZE[1] }
  return [Buffer.from(drawPhoto(motif, view, size)), 'image/svg+xml']
}
