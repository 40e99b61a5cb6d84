/*
 * Keeps a reactive list of one type of picture in step with the hub. Uploads and deletions go
 * through the same hub record that loads the list, and then update the list locally instead of
 * loading it again. Both report their errors in one shared text, which each new attempt resets.
 */
import { computed, reactive, ref, toRefs } from 'vue'
import { apiPath, withQuery } from '@/core/apiPath'
import { apiJson, apiSend } from '@/core/transport'
import { useHubRecord } from '@/core/useHubRecord'
import { uploadBlockedText, pictureFileError } from '@/media/editor/pickedPictures'
import { confirmDialog } from '@/ui/confirmDialog'
import { reasonOf } from '@/ui/useActions'
import { useErrorText } from '@/ui/useRequestToasts'
import { readEntityImages, validateImage, uploadErrorText, type EntityImage } from './entityImages'

/**
 * The pictures of one type that the hub has for a room. Each upload and deletion takes effect at
 * once, without a Save button.
 */
export function useEntityImages(collection: string, imageType: string) {
  const imageList = useHubRecord<EntityImage[]>({
    initial: [],
    shallow: true,
    load: async () => readEntityImages(await apiJson(withQuery(collection, { type: imageType }))),
    errorText: (reason) => `Error loading images: ${reasonOf(reason)}`,
    log: 'Error loading images:',
  })
  const { record: images, loading } = toRefs(imageList)
  const uploading = ref(false)
  /** The progress of the upload, in percent. */
  const progress = ref(0)
  const deletingId = ref<string | null>(null)
  /** Why the last change failed. */
  const failure = useErrorText()

  async function upload(file: File) {
    if (uploading.value) return
    // The first reason wins, and an empty text means that the upload may go on.
    failure.value = uploadBlockedText() ?? validateImage(file) ?? ''
    if (failure.value) return
    // Set before the first `await`, so a second call returns while the file is still being
    // checked.
    uploading.value = true
    progress.value = 0
    const body = new FormData()
    body.set('image', file)
    body.set('type', imageType)
    try {
      // Inside the `try`, so that `finally` also resets the state after a refusal.
      const refusal = await pictureFileError(file)
      if (refusal) {
        failure.value = refusal
        return
      }
      const request = apiJson(collection, {
        method: 'POST',
        body,
        onUploadProgress: (fraction) => (progress.value = Math.round(fraction * 100)),
      })
      const answer = await imageList.send(request)
      // The answer is a single record, so it is wrapped for the list parser. If no picture can be
      // read from it, the whole list is loaded again.
      const [image] = readEntityImages([answer])
      if (image) images.value = [image, ...images.value]
      else await imageList.reload()
    } catch (reason) {
      console.error('Upload error:', reason)
      failure.value = uploadErrorText(reason)
    } finally {
      uploading.value = false
      progress.value = 0
    }
  }

  async function remove({ imageId }: EntityImage) {
    const title = 'Are you sure you want to delete this image?'
    if (
      deletingId.value ||
      !(await confirmDialog({ title, confirmLabel: 'Delete', danger: true }))
    ) {
      return
    }
    deletingId.value = imageId
    failure.value = ''
    try {
      await imageList.send(apiSend('DELETE', apiPath`/images/${imageId}`))
      // Reads the list after the response, so a picture uploaded in the meantime is kept.
      images.value = images.value.filter((image) => image.imageId !== imageId)
    } catch (reason) {
      console.error('Delete error:', reason)
      failure.value = 'Failed to delete image'
    } finally {
      deletingId.value = null
    }
  }

  // `reactive` unwraps the refs, so callers read them without `.value`. A failed change takes
  // precedence over a load error, which is hidden during loading.
  return reactive({
    images,
    loading,
    uploading,
    progress,
    deletingId,
    error: computed(() => failure.value || (loading.value ? '' : imageList.loadError)),
    upload,
    remove,
  })
}
