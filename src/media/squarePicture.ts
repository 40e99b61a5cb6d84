import { uploadBlockedText, pictureFileError } from './editor/pickedPictures'
import { useImageEditor, type ImageSource } from './editor/useImageEditor'

const SIDE = 512

/**
 * Opens the editor with a square crop frame, for a picture that is shown in a circle. Returns
 * undefined if the user cancels.
 */
export async function editSquare(source: ImageSource, title: string): Promise<Blob | undefined> {
  const edited = await useImageEditor().open(source, {
    title,
    aspectRatio: 1,
    maxOutputSize: { width: SIDE, height: SIDE },
  })
  return edited?.blob
}

/**
 * Opens the editor with a square crop frame for a file that was just picked. Throws before the
 * editor opens if the file can't be read, or pictures can't be uploaded now. Otherwise the user
 * would edit the picture in vain.
 */
export async function editPickedSquare(file: File, title: string): Promise<Blob | undefined> {
  const refusal = uploadBlockedText() ?? (await pictureFileError(file))
  if (refusal) throw new Error(refusal)
  return editSquare(file, title)
}
