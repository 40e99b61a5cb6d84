import { apiPath } from '@/core/apiPath'
import { getRuntimeConfig } from '@/core/runtimeConfig'

export const agentAvatarUrl = `${import.meta.env.BASE_URL}Images/YavoHead.png`
export const defaultHubPicture = `${import.meta.env.BASE_URL}Images/Yavo.png`

/** Answers 404 for people without a picture: their initials are shown then. */
export const userPictureUrl = (userId: string) =>
  getRuntimeConfig().apiUrl + apiPath`/users/${userId}/image`

/**
 * An address for an image element, or null for what is no picture. Paths are the hub's, which in
 * the phone and desktop shells is not where the page comes from.
 */
export function hubPictureUrl(address: string | null | undefined): string | null {
  if (!address) return null
  if (/^data:image\//i.test(address)) return address
  try {
    const url = new URL(address, new URL(getRuntimeConfig().apiUrl, window.location.href))
    return /^https?:$/.test(url.protocol) ? url.href : null
  } catch {
    return null
  }
}

/** The first letters of the first two words of a name. */
export function initialsOf(name?: string | null, email?: string | null): string {
  const words = (name ?? '').split(' ').filter(Boolean)
  const letters = words.slice(0, 2).map((word) => [...word][0])
  return (letters.join('') || (email ?? '').slice(0, 2) || 'U').toUpperCase()
}
