import { sameSession } from '@/core/session'
import { editedFile, isLarge, lessened, withoutExtension } from '@/media/editor/pickedPictures'
import { useImageEditor } from '@/media/editor/useImageEditor'
import { confirmDialog } from '@/ui/confirmDialog'

/**
 * Puts a smaller file in the place of each large photo, for whoever wants that. Answers what is to be
 * sent: whoever closes the question about a photo has thought better of it.
 */
export async function makeSmaller<T extends { file: File }>(uploads: T[]): Promise<T[]> {
  const isSame = sameSession()
  const large: T[] = []
  for (const upload of uploads) {
    if (upload.file.type.startsWith('image/') && (await isLarge(upload.file))) large.push(upload)
  }
  if (large.length > 1 && (await goAsTheyAre(large.length))) return uploads
  const withdrawn = new Set<T>()
  for (const upload of large) {
    if (!isSame()) return []
    const file = await asWished(upload.file)
    if (file) upload.file = file
    else withdrawn.add(upload)
  }
  return uploads.filter((upload) => !withdrawn.has(upload))
}

const goAsTheyAre = (count: number) =>
  confirmDialog({
    title: `${count} photos are large. Upload all as they are?`,
    confirmLabel: 'Upload all as they are',
    cancelLabel: 'Ask for each',
  })

const asWished = (file: File) =>
  lessened(
    file,
    {
      title: (size) => `"${file.name}" is large (${size}). Open editor to resize before upload?`,
      asItIs: 'Upload as it is',
      withdraw: "Don't upload",
    },
    () => resized(file),
  )

async function resized(file: File): Promise<File> {
  const edited = await useImageEditor().open(file, { title: `Resize — ${file.name}` })
  return edited ? editedFile(edited, `${withoutExtension(file.name)}_edited`) : file
}
