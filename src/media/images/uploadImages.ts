import {
  editedFile,
  isLarge,
  pictureFileError,
  withoutExtension,
} from '@/media/editor/pickedPictures'
import { saveWithRetry } from '@/media/editor/saveWithRetry'
import { useImageEditor } from '@/media/editor/useImageEditor'
import { sendImage } from './imagesApi'
import type { EntityImage } from './types'
import { MAX_BYTES } from './useImages'

type ImageTarget = Pick<EntityImage, 'entityType' | 'entityId' | 'imageType'>

const SQUARE_OPTIONS = { aspectRatio: 1, maxOutputSize: { width: 512, height: 512 } }

/** True for pictures that are shown in a square or a circle. */
const isSquare = ({ entityType, imageType }: ImageTarget) =>
  entityType === 'user' || ['avatar', 'thumbnail'].includes(imageType)

/**
 * The names of the files that were not uploaded, grouped by the reason that is shown to the user.
 */
export type SkippedFiles = Map<string, string[]>

/**
 * Uploads pictures one after another, and calls `onUploaded` after each. If a picture is large or
 * must be square, the editor opens first. Files that are too large for the hub, or can't be read as
 * a picture, are left out, and their names are returned.
 */
export async function uploadImages(
  files: File[],
  target: ImageTarget,
  onUploaded: (file: File) => void,
) {
  const skippedFiles: SkippedFiles = new Map()
  for (const file of files) {
    const skipReason = await fileError(file)
    if (skipReason) {
      skippedFiles.set(skipReason, [...(skippedFiles.get(skipReason) ?? []), file.name])
      continue
    }
    const picture = await editIfNeeded(file, isSquare(target))
    const send = () => sendImage(target, picture)
    await (picture === file ? send() : saveWithRetry(send))
    onUploaded(file)
  }
  return skippedFiles
}

async function fileError(file: File) {
  if (file.size > MAX_BYTES) return 'Too large (max 50MB)'
  return (await pictureFileError(file)) ? 'Not a readable picture' : null
}

async function editIfNeeded(file: File, square: boolean): Promise<File> {
  if (!square && !(await isLarge(file))) return file
  const edited = await useImageEditor().open(file, {
    title: `Edit — ${file.name}`,
    ...(square ? SQUARE_OPTIONS : {}),
  })
  return edited ? editedFile(edited, withoutExtension(file.name)) : file
}
