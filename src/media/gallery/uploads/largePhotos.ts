import { sameSession } from '@/core/session'
import { editedFile, isLarge, askToShrink, withoutExtension } from '@/media/editor/pickedPictures'
import { useImageEditor } from '@/media/editor/useImageEditor'
import { confirmDialog } from '@/ui/confirmDialog'

const SKIP_LABEL = "Don't upload"

/**
 * Asks the user about each large photo: make it smaller, upload it as it is, or leave it out.
 * Replaces the files that were made smaller, and returns the uploads that should be sent. Closing
 * the dialog leaves the photo out.
 */
export async function shrinkLargePhotos<T extends { file: File }>(uploads: T[]): Promise<T[]> {
  const isSameSession = sameSession()
  const largeUploads: T[] = []
  for (const upload of uploads) {
    if (upload.file.type.startsWith('image/') && (await isLarge(upload.file)))
      largeUploads.push(upload)
  }
  const answerForAll = largeUploads.length > 1 ? await askAboutAll(largeUploads.length) : 'ask'
  if (answerForAll === 'send') return uploads
  if (answerForAll === 'withdraw') return uploads.filter((upload) => !largeUploads.includes(upload))
  const skippedUploads = new Set<T>()
  for (const upload of largeUploads) {
    if (!isSameSession()) return []
    const file = await askAboutPhoto(upload.file)
    if (file) upload.file = file
    else skippedUploads.add(upload)
  }
  return uploads.filter((upload) => !skippedUploads.has(upload))
}

/** Asks once about several large photos. Closing the dialog leaves them all out. */
async function askAboutAll(count: number): Promise<'send' | 'ask' | 'withdraw'> {
  let asksForEach = false
  const wantsUpload = await confirmDialog({
    title: `${count} photos are large. Upload all as they are?`,
    confirmLabel: 'Upload all as they are',
    cancelLabel: SKIP_LABEL,
    extraButton: { label: 'Ask for each', onSelect: () => (asksForEach = true) },
  })
  if (wantsUpload) return 'send'
  return asksForEach ? 'ask' : 'withdraw'
}

const askAboutPhoto = (file: File) =>
  askToShrink(
    file,
    {
      title: (size) => `"${file.name}" is large (${size}). Open editor to resize before upload?`,
      keepLabel: 'Upload as it is',
      cancelLabel: SKIP_LABEL,
    },
    () => resizePhoto(file),
  )

async function resizePhoto(file: File): Promise<File> {
  const edited = await useImageEditor().open(file, { title: `Resize — ${file.name}` })
  return edited ? editedFile(edited, `${withoutExtension(file.name)}_edited`) : file
}
