import { sendingRefusal, unreadable } from '@/media/editor/pickedPictures'

const MAX_BYTES = 10 * 1024 * 1024

/** Why a chosen picture can't be sent, told before anybody has spent time on editing it. */
export async function pictureRefusal(
  picture: File,
  tooLarge = 'Image file is too large (max 10MB)',
): Promise<string | null> {
  if (picture.size > MAX_BYTES) return tooLarge
  return sendingRefusal() ?? unreadable(picture)
}
