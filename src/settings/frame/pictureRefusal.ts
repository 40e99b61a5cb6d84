import { isCloudMode } from '@/core/runtimeConfig'

const MAX_BYTES = 10 * 1024 * 1024

/** Why a chosen picture can't be sent, told before anybody has spent time on editing it. */
export function pictureRefusal(
  picture: File,
  tooLarge = 'Image file is too large (max 10MB)',
): string | null {
  if (picture.size > MAX_BYTES) return tooLarge
  return isCloudMode() ? 'Pictures can only be sent while you are at home' : null
}
