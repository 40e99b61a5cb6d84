/*
 * Builds the songs and films that the hub starts with. `initialLibrary` turns the tables of tunes
 * and films into entries: the item's details are worked out at once, while the costly sound and
 * film files are made by `cached` functions on first use.
 */
import type { MediaLibraryItem } from '@/media/types'
import { drawSnapshot } from '../home/drawings/cameras'
import { drawCover } from './covers'
import { toWebm } from './film'
import { toNotes, toWav, type Tune } from './sound'

/* The songs and films of the media library. */

export interface LibraryEntry {
  /**
   * The details that are sent to clients. `file` and `picture` stay on the hub.
   */
  item: MediaLibraryItem
  file: () => Buffer
  /** An SVG drawing or the bytes of a PNG picture. */
  picture: () => string | Buffer | null
}

const tunes: [title: string, artist: string, album: string, tune: Tune][] = [
  ['Lamplight', 'Linden Quartet', 'Evenings at Home', tune(-9, 'minor', 0.28, '01232121')],
  ['First Snow', 'Linden Quartet', 'Evenings at Home', tune(-7, 'minor', 0.42, '021321')],
  ['Kitchen Waltz', 'Linden Quartet', 'Evenings at Home', tune(-4, 'major', 0.3, '012')],
  ['Late Ferry', 'Mara Vidmar', 'Harbour Lights', tune(-10, 'major', 0.34, '0231')],
  ['Salt and Cedar', 'Mara Vidmar', 'Harbour Lights', tune(-5, 'minor', 0.24, '03123212')],
  ['Bicycle Summer', 'Tin Birds', 'Paper Boats', tune(-2, 'major', 0.18, '01230123')],
  ['Paper Boats', 'Tin Birds', 'Paper Boats', tune(0, 'major', 0.22, '021232')],
  ['Rain on the Roof', 'Tin Birds', 'Attic Recordings', tune(-12, 'minor', 0.2, '0131')],
]

/**
 * Used for both the film and its stated duration, 8 * 4 = 32 seconds, so the two change together.
 */
const FILM_ROUNDS = 4
const films = [
  ['Hedgehog at Night', 'garden-camera'],
  ['The Fox by the Gate', 'front-door-camera'],
] as const

/**
 * Turns each digit of `figure` into a number: '0231' becomes [0, 2, 3, 1]. The `tunes` table above
 * calls it while the module loads, which works because function declarations are hoisted.
 */
function tune(key: number, mode: 'major' | 'minor', beat: number, figure: string): Tune {
  return { key, minor: mode === 'minor', beat, figure: [...figure].map(Number) }
}

/**
 * 'Late Ferry' becomes 'late-ferry'. Titles in the tables must therefore differ, or two entries
 * would share an id.
 */
const idOf = (title: string) => title.toLowerCase().replaceAll(' ', '-')

/**
 * Returns a function that calls `make` only the first time, and returns the same result from then
 * on.
 */
function cached<T>(make: () => T) {
  // `??=` treats undefined and null as not made yet, so `make` should return neither.
  let result: T | undefined
  return () => (result ??= make())
}

export const initialLibrary = (): LibraryEntry[] => [
  ...tunes.map(([title, artist, album, tune]) => {
    // Needed straight away, because the duration is the end of the note that ends last.
    const notes = toNotes(tune)
    return {
      item: {
        id: idOf(title),
        title,
        artist,
        album,
        mediaType: 'audio' as const,
        duration: Math.round(Math.max(...notes.map(({ at, length }) => at + length))),
        thumbnailPath: drawCover(album) && `thumbnails/${idOf(title)}`,
        mimeType: 'audio/wav',
      },
      file: cached(() => toWav(notes)),
      picture: () => drawCover(album),
    }
  }),
  ...films.map(([title, camera]) => ({
    item: {
      id: idOf(title),
      title,
      artist: null,
      album: 'Garden Films',
      mediaType: 'video' as const,
      duration: 8 * FILM_ROUNDS,
      thumbnailPath: `thumbnails/${idOf(title)}`,
      mimeType: 'video/webm',
    },
    file: cached(() => toWebm(camera, FILM_ROUNDS)),
    picture: cached(() => Buffer.from(drawSnapshot(camera, false))),
  })),
]
