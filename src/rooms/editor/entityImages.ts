import { isRecord, parseRecords } from '@/core/parseRecords'
import { ApiError, hubErrorText } from '@/core/transport'
import { hubPictureUrl } from '@/shell/pictures'

/** A picture that the hub keeps for a room. */
export interface EntityImage {
  imageId: string
  imageType: 'thumbnail' | 'cover' | 'layout' | (string & {})
  imageUrl: string | null
  /** The picture's address if there is no `imageUrl`. */
  filePath: string | null
  fileName: string
  /** In bytes. */
  fileSize: number
}

const defaults: EntityImage = {
  imageId: '',
  imageType: '',
  imageUrl: null,
  filePath: null,
  fileName: '',
  fileSize: 0,
}

export const readEntityImages = (answer: unknown) =>
  parseRecords<EntityImage>(answer, 'imageId', defaults)

export const entityImageUrl = (image: EntityImage | undefined) =>
  hubPictureUrl(image?.imageUrl || image?.filePath)

const MAX_BYTES = 50 * 1024 ** 2
const IMAGE_TYPES = ['image/jpeg', 'image/png', 'image/webp']
export const ACCEPTED_TYPES = IMAGE_TYPES.join(',')

/** Returns why a file can't be uploaded, or null if it can. */
export function validateImage({ type, size }: Pick<File, 'type' | 'size'>): string | null {
  if (!IMAGE_TYPES.includes(type)) return 'Invalid file type. Only JPEG, PNG, and WebP are allowed.'
  return size > MAX_BYTES ? 'File size must be less than 50MB.' : null
}

/**
 * Returns the message for a failed upload. If the response wasn't JSON, it may be the error page of
 * a proxy in front of the hub, so the message contains only its status.
 */
export function uploadErrorText(error: unknown): string {
  if (!(error instanceof ApiError)) return 'Upload failed'
  const { status, data } = error
  if (status < 300) return 'Invalid response from server'
  if (!isRecord(data)) return `Upload failed with status ${status}`
  return hubErrorText(error) ?? 'Upload failed'
}
