import { shallowReactive } from 'vue'
import { apiPath } from '@/core/apiPath'
import { hubFileUrl } from '@/core/hubFileUrl'
import { getRuntimeConfig } from '@/core/runtimeConfig'

export const agentAvatarUrl = `${import.meta.env.BASE_URL}Images/YavoHead.png`
export const defaultHubPicture = `${import.meta.env.BASE_URL}Images/Yavo.png`

const userPictureAddress = (userId: string) =>
  getRuntimeConfig().apiUrl + apiPath`/users/${userId}/image`

/** Returns the address of a user's picture. The hub responds with 404 if there is none. */
export const userPictureUrl = (userId: string) => hubPictureUrl(userPictureAddress(userId))

/**
 * The time at which each picture was replaced. It becomes part of the address, so that the browser
 * loads the new picture. A counter would start again with each page load, and the browser would
 * show an older picture from its cache.
 */
const renewalTimes = shallowReactive(new Map<string, number>())

/**
 * Makes every view of this picture load it again. Call it after a picture was replaced: the new
 * picture may have the same address, and the browser would go on showing the old one from its
 * cache.
 */
export function renewPicture(address: string | null | undefined) {
  const url = hubFileUrl(address)?.href
  if (url) renewalTimes.set(url, Date.now())
}

/** Like `renewPicture`, for a user's picture that was replaced or deleted. */
export const renewUserPicture = (userId: string) => renewPicture(userPictureAddress(userId))

/** Returns the address for an `<img>`, or null if `address` is empty or isn't safe to load. */
export function hubPictureUrl(address: string | null | undefined): string | null {
  if (!address) return null
  if (/^data:image\//i.test(address)) return address
  const url = hubFileUrl(address)
  const renewedAt = url && renewalTimes.get(url.href)
  if (renewedAt) url.searchParams.set('renewed', String(renewedAt))
  return url?.href ?? null
}

/**
 * Returns the initials of the first two words of a name. Without a name, returns the first two
 * letters of the email address.
 */
export function initialsOf(name?: string | null, email?: string | null): string {
  const words = (name ?? '').split(' ').filter(Boolean)
  const letters = words.slice(0, 2).map((word) => [...word][0])
  return (letters.join('') || (email ?? '').slice(0, 2) || 'U').toUpperCase()
}
