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

type Target = Pick<EntityImage, 'entityType' | 'entityId' | 'imageType'>

const SQUARE = { aspectRatio: 1, maxOutputSize: { width: 512, height: 512 } }

/** True for pictures that are shown in a square or a circle. */
const isSquare = ({ entityType, imageType }: Target) =>
  entityType === 'user' || ['avatar', 'thumbnail'].includes(imageType)

/**
 * The names of the files that were not uploaded, grouped by the reason that is shown to the user.
 */
export type LeftOut = Map<string, string[]>

/**
 * Uploads pictures one after another, and calls `sent` after each. If a picture is large or must be
 * square, the editor opens first. Files that are too large for the hub, or can't be read as a
 * picture, are left out and returned.
 */
export async function uploadImages(files: File[], target: Target, sent: (file: File) => void) {
  const leftOut: LeftOut = new Map()
  for (const file of files) {
    const refusal = await fileError(file)
    if (refusal) {
      leftOut.set(refusal, [...(leftOut.get(refusal) ?? []), file.name])
      continue
    }
    const picture = await editIfNeeded(file, isSquare(target))
    const send = () => sendImage(target, picture)
    await (picture === file ? send() : saveWithRetry(send))
    sent(file)
  }
  return leftOut
}

async function fileError(file: File) {
  if (file.size > MAX_BYTES) return 'Too large (max 50MB)'
  return (await pictureFileError(file)) ? 'Not a readable picture' : null
}

async function editIfNeeded(file: File, square: boolean): Promise<File> {
  if (!square && !(await isLarge(file))) return file
  const edited = await useImageEditor().open(file, {
    title: `Edit — ${file.name}`,
    ...(square ? SQUARE : {}),
  })
  return edited ? editedFile(edited, withoutExtension(file.name)) : file
}
