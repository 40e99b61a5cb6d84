import { apiPath } from '@/core/apiPath'
import { getRuntimeConfig } from '@/core/runtimeConfig'
import { useAuthStore } from '@/core/useAuthStore'

export const libraryThumbnailUrl = (itemId: string) =>
  getRuntimeConfig().apiUrl + apiPath`/media-library/${itemId}/thumbnail`

/**
 * Returns the address from which a player loads a file. The address contains the token, because a
 * player can't send the `Authorization` header. It is a full address with the origin, because it is
 * also sent to other players in the home.
 */
export function libraryStreamUrl(itemId: string, token = useAuthStore().token ?? ''): string {
  const path = getRuntimeConfig().apiUrl + apiPath`/media-library/${itemId}/stream?token=${token}`
  return new URL(path, window.location.origin).href
}
