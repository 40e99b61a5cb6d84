import { sameSession } from '@/core/session'
import { editedFile, isLarge, askToShrink, withoutExtension } from '@/media/editor/pickedPictures'
import { useImageEditor } from '@/media/editor/useImageEditor'
import { confirmDialog } from '@/ui/confirmDialog'

const WITHDRAW = "Don't upload"

/**
 * Asks the user about each large photo: make it smaller, upload it as it is, or leave it out.
 * Replaces the files that were made smaller, and returns the uploads that should be sent. Closing
 * the dialog leaves the photo out.
 */
export async function shrinkLargePhotos<T extends { file: File }>(uploads: T[]): Promise<T[]> {
  const isSame = sameSession()
  const large: T[] = []
  for (const upload of uploads) {
    if (upload.file.type.startsWith('image/') && (await isLarge(upload.file))) large.push(upload)
  }
  const forAll = large.length > 1 ? await askAboutAll(large.length) : 'ask'
  if (forAll === 'send') return uploads
  if (forAll === 'withdraw') return uploads.filter((upload) => !large.includes(upload))
  const withdrawn = new Set<T>()
  for (const upload of large) {
    if (!isSame()) return []
    const file = await askAboutPhoto(upload.file)
    if (file) upload.file = file
    else withdrawn.add(upload)
  }
  return uploads.filter((upload) => !withdrawn.has(upload))
}

/** Asks once about several large photos. Closing the dialog leaves them all out. */
async function askAboutAll(count: number): Promise<'send' | 'ask' | 'withdraw'> {
  let asksForEach = false
  const isSent = await confirmDialog({
    title: `${count} photos are large. Upload all as they are?`,
    confirmLabel: 'Upload all as they are',
    cancelLabel: WITHDRAW,
    extraButton: { label: 'Ask for each', onSelect: () => (asksForEach = true) },
  })
  if (isSent) return 'send'
  return asksForEach ? 'ask' : 'withdraw'
}

const askAboutPhoto = (file: File) =>
  askToShrink(
    file,
    {
      title: (size) => `"${file.name}" is large (${size}). Open editor to resize before upload?`,
      keepLabel: 'Upload as it is',
      cancelLabel: WITHDRAW,
    },
    () => resized(file),
  )

async function resized(file: File): Promise<File> {
  const edited = await useImageEditor().open(file, { title: `Resize — ${file.name}` })
  return edited ? editedFile(edited, `${withoutExtension(file.name)}_edited`) : file
}
