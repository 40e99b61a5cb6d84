/*
 * Saves changes to one photo on the hub and, once the hub has accepted new values, copies them
 * into the passed item, so the object that the caller holds shows the new state. Caption and
 * sharing go through one helper, while a picture edit passes through the image editor and an
 * upload first. A failed save leaves the item as it was and ends in a message and false, not in an
 * exception.
 */
import { editedFile, uploadBlockedText } from '@/media/editor/pickedPictures'
import { saveWithRetry } from '@/media/editor/saveWithRetry'
import { useImageEditor } from '@/media/editor/useImageEditor'
import { hubPictureUrl, renewPicture } from '@/shell/pictures'
import { useToast } from '@/shell/useToast'
import { confirmDialog } from '@/ui/confirmDialog'
import { notifyOnError } from '../notifyOnError'
import { changeItem, deleteItem, replaceMedia } from '../galleryApi'
import type { GalleryItem } from '../types'

/*
 * Actions for the user's own photos. Each returns true if it succeeded. The photo is passed as an
 * argument, because the viewer may already show another photo when the response arrives.
 */

async function saveChanges(
  item: GalleryItem,
  changes: Partial<Pick<GalleryItem, 'caption' | 'shared'>>,
  actionName: string,
) {
  try {
    // The item changes only after the hub has answered, so a failed request needs no undoing.
    await changeItem(item.id, changes)
    Object.assign(item, changes)
    return true
  } catch (error) {
    console.error(`[Gallery] ${actionName} error:`, error)
    useToast().error((error as Error).message || `${actionName} failed`)
    return false
  }
}

export const saveCaption = (item: GalleryItem, caption: string) =>
  saveChanges(item, { caption }, 'Save caption')
/**
 * Sends the opposite of the item's present flag: with `shared` false, the hub gets true, and the
 * item stays false if that fails.
 */
export const toggleShared = (item: GalleryItem) =>
  saveChanges(item, { shared: !item.shared }, 'Toggle share')

export async function editPhoto(item: GalleryItem): Promise<boolean> {
  const toast = useToast()
  const refusal = uploadBlockedText()
  const address = hubPictureUrl(item.url)
  if (refusal) toast.error(refusal)
  // A refusal has already been shown as a toast, but a missing address ends the edit without a
  // message.
  if (refusal || !address) return false
  const edited = await useImageEditor().open(address, { title: `Edit — ${item.originalFileName}` })
  if (!edited) return false
  const file = editedFile(edited, 'edited')
  try {
    const changes = await saveWithRetry(() => replaceMedia(item.id, file))
    // Both addresses must be renewed before the assignment below, because the hub's changes may
    // overwrite them in the item.
    renewPicture(item.url)
    renewPicture(item.thumbnailUrl)
    Object.assign(item, changes)
    toast.success('Image updated')
    return true
  } catch (error) {
    toast.error((error as Error).message || 'Failed to save edit')
    return false
  }
}

export async function deletePhoto(item: GalleryItem): Promise<boolean> {
  const title = `Delete "${item.originalFileName}"?`
  if (!(await confirmDialog({ title, confirmLabel: 'Delete', danger: true }))) return false
  return notifyOnError(() => deleteItem(item.id), 'Delete failed')
}
