import { shallowReactive } from 'vue'
import { apiPath } from '@/core/apiPath'
import { hubAddress } from '@/core/hubAddress'
import { getRuntimeConfig } from '@/core/runtimeConfig'

export const agentAvatarUrl = `${import.meta.env.BASE_URL}Images/YavoHead.png`
export const defaultHubPicture = `${import.meta.env.BASE_URL}Images/Yavo.png`

const userPicture = (userId: string) => getRuntimeConfig().apiUrl + apiPath`/users/${userId}/image`

/** Answers 404 for people without a picture: their initials are shown then. */
export const userPictureUrl = (userId: string) => hubPictureUrl(userPicture(userId))

/** When the picture at an address has become another one. A count would begin anew with each page. */
const renewals = shallowReactive(new Map<string, number>())

/**
 * Tells everything that shows this address to fetch it again: the hub may keep a picture's address
 * when the picture is replaced, and the browser would go on showing the old one.
 */
export function renewPicture(address: string | null | undefined) {
  const url = hubAddress(address)?.href
  if (url) renewals.set(url, Date.now())
}

/** The same for the picture of a person, which is gone or another one. */
export const renewUserPicture = (userId: string) => renewPicture(userPicture(userId))

/** An address for an image element, or null for what is no picture. */
export function hubPictureUrl(address: string | null | undefined): string | null {
  if (!address) return null
  if (/^data:image\//i.test(address)) return address
  const url = hubAddress(address)
  const time = url && renewals.get(url.href)
  if (time) url.searchParams.set('renewed', String(time))
  return url?.href ?? null
}

/** The first letters of the first two words of a name. */
export function initialsOf(name?: string | null, email?: string | null): string {
  const words = (name ?? '').split(' ').filter(Boolean)
  const letters = words.slice(0, 2).map((word) => [...word][0])
  return (letters.join('') || (email ?? '').slice(0, 2) || 'U').toUpperCase()
}
