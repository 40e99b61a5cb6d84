/*
 * Keeps the list of stored pictures that match two filters, and runs the actions on them. Changing
 * a filter changes the key of the query, which loads the list again. Editing and replacing differ
 * only in where the new file comes from: both then upload it, delete the old picture if needed,
 * and reload. The outcome of an action or an empty list is reported through the shared `actions`
 * status.
 */
import { reactive, ref, toRefs, watch } from 'vue'
import { sameSession } from '@/core/session'
import { useHubRecord } from '@/core/useHubRecord'
import { editedFile, uploadBlockedText, pictureFileError } from '@/media/editor/pickedPictures'
import { saveWithRetry } from '@/media/editor/saveWithRetry'
import { useImageEditor } from '@/media/editor/useImageEditor'
import { hubPictureUrl } from '@/shell/pictures'
import { confirmDialog, noticeDialog } from '@/ui/confirmDialog'
import { reasonOf, useActions } from '@/ui/useActions'
import { deleteImage, readImages, refreshShownPicture, sendImage } from './imagesApi'
import type { EntityImage } from './types'

/**
 * This is 52,428,800 bytes. A file of exactly this size is still accepted, because the checks use
 * "greater than".
 */
export const MAX_BYTES = 50 * 1024 ** 2

const NO_IMAGES_TEXT =
  'No images uploaded yet. Upload images using the Rooms view or the upload button above.'

/**
 * An empty `imageUrl` also falls back to `filePath`, not just null.
 */
export const imageAddress = ({ imageUrl, filePath }: EntityImage) => imageUrl || filePath

/**
 * The pictures that the hub stores for its records, with the actions to edit, replace and delete
 * them.
 */
export function useImages() {
  const entityType = ref('all')
  const imageType = ref('all')
  const actions = useActions()

  // Joins both filters into one string, such as "note avatar", so that a change of either one
  // counts as a new key.
  const filterKey = () => `${entityType.value} ${imageType.value}`
  const filterValue = (kind: string) => (kind === 'all' ? null : kind)
  const query = useHubRecord<EntityImage[]>({
    initial: [],
    shallow: true,
    key: filterKey,
    async load(loadedKey) {
      const answer = await readImages({
        entityType: filterValue(entityType.value),
        imageType: filterValue(imageType.value),
      })
      // The filters may have changed while the request was under way. Without this comparison, a
      // late answer for the old filters could show the text although the new ones have pictures.
      if (answer.length === 0 && loadedKey === filterKey())
        actions.status.show(NO_IMAGES_TEXT, 'info', Infinity)
      return answer
    },
    errorText: (error) => `Error loading images: ${reasonOf(error)}`,
    log: 'Error loading images:',
  })
  const { record: images, loading, loadError: error } = toRefs(query)
  // Removes the text about missing images, or the result of an earlier action, which no longer
  // fits the new filters.
  watch(filterKey, () => actions.status.clear())

  async function remove(image: EntityImage) {
    const title = `Delete ${image.imageType} image for ${image.entityName}?`
    if (!(await confirmDialog({ title, confirmLabel: 'Delete', danger: true }))) return
    await actions.run(async () => {
      await deleteImage(image.id)
      // Reached only if the hub deleted the picture. The entry is taken out here, so no reload is
      // needed.
      images.value = images.value.filter(({ id }) => id !== image.id)
      refreshShownPicture(image, imageAddress(image))
    }, 'Image deleted successfully')
  }

  /**
   * Replaces a picture. The new picture is uploaded before the old one is deleted, so that the
   * record is never without a picture. For some records, such as users, the hub deletes the old
   * picture itself. So the old picture is only deleted here if the hub still has it after the
   * upload.
   */
  async function replaceOnHub(
    image: EntityImage,
    send: () => Promise<unknown>,
    successText: string,
  ) {
    // Must be read before the upload, to recognize the new picture by its unknown id. If the
    // record had picture 1 and now has 1 and 3, then 3 is new and 1 is deleted. If it has only 3,
    // the hub has already removed 1 and no request is sent.
    const oldIds = new Set(images.value.map(({ id }) => id))
    await actions.run(async () => {
      await send()
      // Only the two kinds of `image` are used as filters here, so the next line still has to pick
      // out the pictures of this record.
      const imagesOfType = await readImages(image)
      const currentImages = imagesOfType.filter(({ entityId }) => entityId === image.entityId)
      const hasBothImages =
        currentImages.some(({ id }) => id === image.id) &&
        currentImages.some(({ id }) => !oldIds.has(id))
      if (hasBothImages) await deleteImage(image.id)
    }, successText)
    // This also runs after a failure, which `actions.run` reports without throwing. The upload may
    // have worked even if a later request failed, so the list is read again either way.
    refreshShownPicture(image, imageAddress(image))
    await query.reload()
  }

  async function edit(image: EntityImage) {
    const refusal = uploadBlockedText()
    if (refusal) return actions.fail(new Error(refusal))
    const edited = await useImageEditor().open(hubPictureUrl(imageAddress(image)) ?? '', {
      title: `Edit — ${image.entityName} ${image.imageType}`,
    })
    if (!edited) return
    const file = editedFile(edited, 'edited')
    // Only the upload is repeated, not the deletion that follows it. The name is passed with its
    // extension, because `sendImage` would otherwise remove it.
    const send = () => saveWithRetry(() => sendImage(image, file, file.name))
    await replaceOnHub(image, send, 'Image updated successfully')
  }

  async function replace(image: EntityImage, file: File) {
    const refusal = uploadBlockedText()
    if (refusal) return actions.fail(new Error(refusal))
    if (file.size > MAX_BYTES) return noticeDialog('File is too large (max 50MB)')
    // Taken before the first wait. Reading the file and asking the user can both outlast the
    // session, so it is checked after each, and nothing is uploaded if it has ended.
    const isSameSession = sameSession()
    const reason = await pictureFileError(file)
    if (!isSameSession()) return
    if (reason) return noticeDialog(reason)
    const title = `Replace ${image.imageType} image for ${image.entityName}?`
    if (!(await confirmDialog({ title, confirmLabel: 'Replace' })) || !isSameSession()) return
    await replaceOnHub(image, () => sendImage(image, file), 'Image replaced successfully')
  }

  // `reactive` unwraps the refs, so a caller can assign `manager.entityType` directly and thereby
  // load the list again.
  return reactive({
    images,
    loading,
    error,
    entityType,
    imageType,
    actions,
    load: query.reload,
    remove,
    edit,
    replace,
  })
}
