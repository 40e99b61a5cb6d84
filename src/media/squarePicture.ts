import { sendingRefusal, unreadable } from './editor/pickedPictures'
import { useImageEditor, type ImageSource } from './editor/useImageEditor'

const SIDE = 512

/** Lets people cut a picture for a round frame. Nothing when they leave it as it is. */
export async function editSquare(source: ImageSource, title: string): Promise<Blob | undefined> {
  const edited = await useImageEditor().open(source, {
    title,
    aspectRatio: 1,
    maxOutputSize: { width: SIDE, height: SIDE },
  })
  return edited?.blob
}

/** The same for a file that was just chosen: one that can't be cut or sent is refused before the work. */
export async function editChosen(file: File, title: string): Promise<Blob | undefined> {
  const refusal = sendingRefusal() ?? (await unreadable(file))
  if (refusal) throw new Error(refusal)
  return editSquare(file, title)
}
