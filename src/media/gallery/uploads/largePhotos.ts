import { editedFile, isLarge, withoutExtension } from '@/media/editor/pickedPictures'
import { useImageEditor } from '@/media/editor/useImageEditor'
import { confirmDialog } from '@/ui/confirmDialog'

/** Puts a smaller file in the place of each large photo, for whoever wants that. */
export async function makeSmaller(uploads: { file: File }[]): Promise<void> {
  const large: typeof uploads = []
  for (const upload of uploads) {
    if (upload.file.type.startsWith('image/') && (await isLarge(upload.file))) large.push(upload)
  }
  let isAsking = true
  for (const upload of large) {
    const stopAsking = () => (isAsking = false)
    upload.file = await asWished(upload.file, upload === large.at(-1) ? undefined : stopAsking)
    if (!isAsking) return
  }
}

async function asWished(file: File, stopAsking?: () => void): Promise<File> {
  const size = (file.size / 1024 ** 2).toFixed(1)
  const wantsEditor = await confirmDialog({
    title: `"${file.name}" is large (${size} MB). Open editor to resize before upload?`,
    confirmLabel: 'Open editor',
    cancelLabel: 'Upload as it is',
    furtherNo: stopAsking && { label: 'Upload all as they are', onSelect: stopAsking },
  })
  if (!wantsEditor) return file
  const edited = await useImageEditor().open(file, { title: `Resize — ${file.name}` })
  return edited ? editedFile(edited, `${withoutExtension(file.name)}_edited`) : file
}
