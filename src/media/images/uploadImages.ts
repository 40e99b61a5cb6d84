import { editedFile, isLarge, unreadable, withoutExtension } from '@/media/editor/pickedPictures'
import { saveEdited } from '@/media/editor/saveEdited'
import { useImageEditor } from '@/media/editor/useImageEditor'
import { sendImage } from './imagesApi'
import type { EntityImage } from './types'
import { MAX_BYTES } from './useImages'

type Target = Pick<EntityImage, 'entityType' | 'entityId' | 'imageType'>

const SQUARE = { aspectRatio: 1, maxOutputSize: { width: 512, height: 512 } }

/** Faces and small pictures are shown in squares and circles. */
const isSquare = ({ entityType, imageType }: Target) =>
  entityType === 'user' || ['avatar', 'thumbnail'].includes(imageType)

/** Why files are left out, with their names. */
export type LeftOut = Map<string, string[]>

/**
 * Sends one picture after another, through the editor where that helps, and tells of each that is
 * there. Answers which were left out: the hub takes none so large, and what can't be read would
 * stand broken in the place of a picture that works.
 */
export async function uploadImages(files: File[], target: Target, sent: (file: File) => void) {
  const leftOut: LeftOut = new Map()
  for (const file of files) {
    const refusal = await refusalOf(file)
    if (refusal) {
      leftOut.set(refusal, [...(leftOut.get(refusal) ?? []), file.name])
      continue
    }
    const picture = await prepared(file, isSquare(target))
    const send = () => sendImage(target, picture)
    await (picture === file ? send() : saveEdited(send))
    sent(file)
  }
  return leftOut
}

async function refusalOf(file: File) {
  if (file.size > MAX_BYTES) return 'Too large (max 50MB)'
  return (await unreadable(file)) ? 'Not a readable picture' : null
}

async function prepared(file: File, square: boolean): Promise<File> {
  if (!square && !(await isLarge(file))) return file
  const edited = await useImageEditor().open(file, {
    title: `Edit — ${file.name}`,
    ...(square ? SQUARE : {}),
  })
  return edited ? editedFile(edited, withoutExtension(file.name)) : file
}
