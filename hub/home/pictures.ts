import { readdirSync, readFileSync } from 'node:fs'
import type { Home } from './home'

/*
 * What people send a hub are photographs, so that is what it keeps of the demonstration home, too:
 * a browser has less work with them than with the drawings of which they are taken.
 */

const folder = new URL('../assets/pictures/', import.meta.url)
const kept = new Map<string, File | null>(
  readdirSync(folder)
    .filter((name) => name.endsWith('.webp'))
    .map((name) => [name, null]),
)

/** Null for whatever has no picture. */
export const pictureOfRoom = (id: string) => picture(`room-${id}`)
export const pictureOfPerson = (id: string) => picture(`person-${id}`)
/** The level is a share of the whole, from 0 to 1. */
export const pictureOfDevice = (id: string, level = 0) =>
  picture(`device-${id}-${Math.round(level * 100)}`)

/** What a person sent counts; null is a picture that was taken away. */
export const pictureOfAccount = ({ userPictures }: Home, id: string) =>
  userPictures.has(id) ? userPictures.get(id) : pictureOfPerson(id)

function picture(name: string): File | null {
  const file = `${name}.webp`
  if (!kept.has(file)) return null
  if (!kept.get(file)) {
    kept.set(file, new File([readFileSync(new URL(file, folder))], file, { type: 'image/webp' }))
  }
  return kept.get(file)!
}
