import { readdirSync, readFileSync } from 'node:fs'
import type { Home } from './home'

/*
 * The pictures of rooms, devices and users. They were drawn as SVG, but are stored as WebP, because
 * a real hub has photos, and because browsers render WebP faster than such drawings.
 */

const folder = new URL('../assets/pictures/', import.meta.url)
const pictureFiles = new Map<string, File | null>(
  readdirSync(folder)
    .filter((name) => name.endsWith('.webp'))
    .map((name) => [name, null]),
)

/**
 * These three functions return the picture of a room, a user or a device, or null if the hub has
 * none.
 */
export const pictureOfRoom = (id: string) => picture(`room-${id}`)
export const pictureOfPerson = (id: string) => picture(`person-${id}`)
/** `level` is from 0 to 1, for example how far a shutter is closed. */
export const pictureOfDevice = (id: string, level = 0) =>
  picture(`device-${id}-${Math.round(level * 100)}`)

/**
 * Returns the picture that a user has uploaded, otherwise the user's picture that comes with the
 * hub. Returns null if there is none, or if the user has deleted it.
 */
export const pictureOfAccount = ({ userPictures }: Home, id: string) =>
  userPictures.has(id) ? userPictures.get(id) : pictureOfPerson(id)

function picture(name: string): File | null {
  const file = `${name}.webp`
  if (!pictureFiles.has(file)) return null
  if (!pictureFiles.get(file)) {
    pictureFiles.set(
      file,
      new File([readFileSync(new URL(file, folder))], file, { type: 'image/webp' }),
    )
  }
  return pictureFiles.get(file)!
}
