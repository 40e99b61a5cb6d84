import { editedFile, isLarge, withoutExtension } from '@/media/editor/pickedPictures'
import { useImageEditor } from '@/media/editor/useImageEditor'
import { sendImage } from './imagesApi'
import type { EntityImage } from './types'
import { MAX_BYTES } from './useImages'

type Target = Pick<EntityImage, 'entityType' | 'entityId' | 'imageType'>

const SQUARE = { aspectRatio: 1, maxOutputSize: { width: 512, height: 512 } }

/** Faces and small pictures are shown in squares and circles. */
const isSquare = ({ entityType, imageType }: Target) =>
  entityType === 'user' || ['avatar', 'thumbnail'].includes(imageType)

/**
 * Sends one picture after another, through the editor where that helps, and tells of each that is
 * there. Answers which were left out because the hub takes none so large.
 */
export async function uploadImages(files: File[], target: Target, sent: (file: File) => void) {
  const tooLarge: string[] = []
  for (const file of files) {
    if (file.size > MAX_BYTES) {
      tooLarge.push(file.name)
      continue
    }
    await sendImage(target, await prepared(file, isSquare(target)))
    sent(file)
  }
  return tooLarge
}

async function prepared(file: File, square: boolean): Promise<File> {
  if (!square && !(await isLarge(file))) return file
  const edited = await useImageEditor().open(file, {
    title: `Edit — ${file.name}`,
    ...(square ? SQUARE : {}),
  })
  return edited ? editedFile(edited, withoutExtension(file.name)) : file
}
