import { reactive, ref, shallowRef, watch } from 'vue'
import { latestWins } from '@/core/async'
import { onSessionEnd, sameSession } from '@/core/session'
import { editedFile, sendingRefusal } from '@/media/editor/pickedPictures'
import { useImageEditor } from '@/media/editor/useImageEditor'
import { hubPictureUrl, renewPicture } from '@/shell/pictures'
import { useSystemStore } from '@/shell/useSystemStore'
import { confirmDialog, noticeDialog } from '@/ui/confirmDialog'
import { reasonOf, useActions } from '@/ui/useActions'
import { deleteImage, readImages, sendImage } from './imagesApi'
import type { EntityImage } from './types'

export const MAX_BYTES = 50 * 1024 ** 2

const NONE =
  'No images uploaded yet. Upload images using the Rooms view or the upload button above.'

export const addressOf = ({ imageUrl, filePath }: EntityImage) => imageUrl || filePath

/** The pictures that the hub keeps for its records, and what can be done with each. */
export function useImages() {
  const images = shallowRef<EntityImage[]>([])
  const loading = ref(false)
  const error = ref('')
  const entityType = ref('all')
  const imageType = ref('all')
  const actions = useActions()
  const latest = latestWins()

  async function load() {
    const isLatest = latest()
    const chosen = (filter: string) => (filter === 'all' ? null : filter)
    loading.value = true
    error.value = ''
    try {
      const answer = await readImages({
        entityType: chosen(entityType.value),
        imageType: chosen(imageType.value),
      })
      if (!isLatest()) return
      images.value = answer
      if (answer.length === 0) actions.status.show(NONE, 'info', Infinity)
    } catch (reason) {
      if (!isLatest()) return
      console.error('Error loading images:', reason)
      images.value = []
      error.value = `Error loading images: ${reasonOf(reason)}`
    } finally {
      if (isLatest()) loading.value = false
    }
  }
  watch([entityType, imageType], () => {
    actions.status.clear()
    void load()
  })

  /** Others show it, too: in the frame, on tiles. */
  function changed(image: EntityImage) {
    renewPicture(addressOf(image))
    if (image.entityType === 'system') void useSystemStore().load()
  }

  async function remove(image: EntityImage) {
    const title = `Delete ${image.imageType} image for ${image.entityName}?`
    if (!(await confirmDialog({ title, confirmLabel: 'Delete', danger: true }))) return
    await actions.run(async () => {
      await deleteImage(image.id)
      images.value = images.value.filter(({ id }) => id !== image.id)
      changed(image)
    }, 'Image deleted successfully')
  }

  /**
   * The new picture goes first, so that nobody is left without one. Some hubs then put it in the old
   * one's place: only one that still stands beside it has to be taken away.
   */
  async function exchange(image: EntityImage, file: File, done: string, name?: string) {
    const known = new Set(images.value.map(({ id }) => id))
    await actions.run(async () => {
      await sendImage(image, file, name)
      const ofKind = await readImages(image)
      const standing = ofKind.filter(({ entityId }) => entityId === image.entityId)
      const isBeside =
        standing.some(({ id }) => id === image.id) && standing.some(({ id }) => !known.has(id))
      if (isBeside) await deleteImage(image.id)
    }, done)
    changed(image)
    await load()
  }

  async function edit(image: EntityImage) {
    const refusal = sendingRefusal()
    if (refusal) return actions.fail(new Error(refusal))
    const edited = await useImageEditor().open(hubPictureUrl(addressOf(image)) ?? '', {
      title: `Edit — ${image.entityName} ${image.imageType}`,
    })
    if (!edited) return
    const file = editedFile(edited, 'edited')
    await exchange(image, file, 'Image updated successfully', file.name)
  }

  async function replace(image: EntityImage, file: File) {
    const refusal = sendingRefusal()
    if (refusal) return actions.fail(new Error(refusal))
    if (file.size > MAX_BYTES) return noticeDialog('File is too large (max 50MB)')
    const isSame = sameSession()
    const title = `Replace ${image.imageType} image for ${image.entityName}?`
    if (!(await confirmDialog({ title, confirmLabel: 'Replace' })) || !isSame()) return
    await exchange(image, file, 'Image replaced successfully')
  }

  onSessionEnd(() => {
    latest.drop()
    images.value = []
  })
  void load()

  return reactive({
    images,
    loading,
    error,
    entityType,
    imageType,
    actions,
    load,
    remove,
    edit,
    replace,
  })
}
