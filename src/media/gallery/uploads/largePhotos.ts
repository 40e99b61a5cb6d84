import { sameSession } from '@/core/session'
import { editedFile, isLarge, withoutExtension } from '@/media/editor/pickedPictures'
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

async function asWished(file: File): Promise<File | null> {
  const size = (file.size / 1024 ** 2).toFixed(1)
  let isWanted = false
  const wantsEditor = await confirmDialog({
    title: `"${file.name}" is large (${size} MB). Open editor to resize before upload?`,
    confirmLabel: 'Open editor',
    cancelLabel: "Don't upload",
    furtherNo: { label: 'Upload as it is', onSelect: () => (isWanted = true) },
  })
  if (!wantsEditor) return isWanted ? file : null
  const edited = await useImageEditor().open(file, { title: `Resize — ${file.name}` })
  return edited ? editedFile(edited, `${withoutExtension(file.name)}_edited`) : file
}
