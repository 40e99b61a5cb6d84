import { uploadBlockedText, pictureFileError } from '@/media/editor/pickedPictures'

const MAX_BYTES = 10 * 1024 * 1024

/**
 * Returns why a picture can't be uploaded, or null if it can. Check this before the picture is
 * edited, so that the user doesn't edit it in vain.
 */
export async function validatePicture(
  picture: File,
  tooLarge = 'Image file is too large (max 10MB)',
): Promise<string | null> {
  if (picture.size > MAX_BYTES) return tooLarge
  return uploadBlockedText() ?? pictureFileError(picture)
}
