import { editedFile, isLarge, withoutExtension } from '@/media/editor/pickedPictures'
import { useImageEditor } from '@/media/editor/useImageEditor'
import { confirmDialog } from '@/ui/confirmDialog'

/** A photo as it is to be sent: a large one is made smaller for whoever wants that. */
export async function readyToSend(file: File): Promise<File> {
  if (!file.type.startsWith('image/') || !(await isLarge(file))) return file
  const size = (file.size / 1024 ** 2).toFixed(1)
  const wantsEditor = await confirmDialog({
    title: `"${file.name}" is large (${size} MB). Open editor to resize before upload?`,
    confirmLabel: 'Open editor',
    cancelLabel: 'Upload as it is',
  })
  if (!wantsEditor) return file
  const edited = await useImageEditor().open(file, { title: `Resize — ${file.name}` })
  return edited ? editedFile(edited, `${withoutExtension(file.name)}_edited`) : file
}
