import type { Editor } from '@tiptap/vue-3'
import { ref, type ShallowRef } from 'vue'
import { getHubBaseUrl } from '@/core/runtimeConfig'
import { pictureFileError } from '@/media/editor/pickedPictures'
import { withFileType } from '@/media/withFileType'
import { noticeDialog } from '@/ui/confirmDialog'
import { addPicture } from '../notesApi'

/**
 * Inserts pictures into a note's text. They are uploaded to the hub. For a new note, which the hub
 * doesn't have yet, they are stored in the text as data URLs.
 */
export function usePictureUpload(
  editor: ShallowRef<Editor | undefined>,
  noteId: () => string | null,
) {
  const isUploading = ref(false)

  async function insert(file: File) {
    isUploading.value = true
    const src = await store(file)
    isUploading.value = false
    if (!src || !editor.value || editor.value.isDestroyed) return
    // Add an empty paragraph for the cursor. Otherwise the picture would be selected, and typing
    // would replace it.
    editor.value.commands.insertContent([{ type: 'image', attrs: { src } }, { type: 'paragraph' }])
  }

  /** Returns the address for the note's text, or null after showing why there is none. */
  async function store(file: File): Promise<string | null> {
    try {
      const refusal = await pictureFileError(file)
      if (refusal) {
        void noticeDialog(refusal)
        return null
      }
      const id = noteId()
      if (!id) return await readDataUrl(file)
      const address = await addPicture(id, file)
      if (address) return address.startsWith('http') ? address : getHubBaseUrl() + address
      console.error('Image upload returned no URL')
      void noticeDialog('Upload succeeded but no image URL was returned.')
    } catch (error) {
      console.error('Image upload failed:', error)
      void noticeDialog((error as Error).message || 'Failed to upload image')
    }
    return null
  }

  /** Inserts the first picture among pasted or dropped files. Returns false if there is none. */
  function insertFirstPicture(files: FileList | undefined): boolean {
    const picture = [...(files ?? [])]
      .map(withFileType)
      .find(({ type }) => type.startsWith('image/'))
    if (picture) void insert(picture)
    return picture !== undefined
  }

  return { isUploading, insert, insertFirstPicture }
}

const readDataUrl = (file: File) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result as string)
    reader.onerror = () => reject(reader.error ?? new Error('The file could not be read'))
    reader.readAsDataURL(file)
  })
