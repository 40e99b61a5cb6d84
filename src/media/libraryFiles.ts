import { apiPath } from '@/core/apiPath'
import { getRuntimeConfig } from '@/core/runtimeConfig'
import { useAuthStore } from '@/core/useAuthStore'

/*
 * A player loads a file by its address alone. It can't send the `Authorization` header, so the
 * address contains the token.
 */

export const libraryThumbnailUrl = (itemId: string) =>
  getRuntimeConfig().apiUrl + apiPath`/media-library/${itemId}/thumbnail`

/**
 * Returns the full address, including the origin, because it is also sent to other players in the
 * home.
 */
export function libraryStreamUrl(itemId: string, token = useAuthStore().token ?? ''): string {
  const path = getRuntimeConfig().apiUrl + apiPath`/media-library/${itemId}/stream?token=${token}`
  return new URL(path, window.location.origin).href
}
