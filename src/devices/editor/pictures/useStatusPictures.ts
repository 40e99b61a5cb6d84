import { ref, shallowRef } from 'vue'
import { apiPath } from '@/core/apiPath'
import { apiJson, apiSend, httpFetch, withRefusalText } from '@/core/transport'
import { normalizeDevice } from '@/devices/model/normalizers'
import type { Device } from '@/devices/model/types'
import { saveWithRetry } from '@/media/editor/saveWithRetry'
import { editPickedSquare, editSquare } from '@/media/squarePicture'
import { hubPictureUrl } from '@/shell/pictures'
import { reasonOf } from '@/ui/useActions'
import { useRequestToasts } from '@/ui/useRequestToasts'
import { useStatusLine } from '@/ui/useStatusLine'

/** A status picture and its index in the hub's list, which can have empty places. */
export interface StatusPicture {
  url: string
  index: number
}

interface Answer {
  statusThumbnailUrls?: string[] | null
}

const EDITOR_TITLE = 'Edit Status Thumbnail'

/**
 * Uploads, replaces and deletes the status pictures of a device. Each change is sent to the hub at
 * once.
 */
export function useStatusPictures(device: Device) {
  const urls = shallowRef(device.statusThumbnailUrls ?? [])
  /**
   * The index of the picture that is being changed, or null while a new picture is uploaded.
   * Undefined if no request is running.
   */
  const busyIndex = ref<number | null>()
  const status = useStatusLine()
  const beginRequest = useRequestToasts()
  const devicePath = apiPath`/devices/${device.id}`
  const path = `${devicePath}/status-thumbnail`

  const readDevice = async () => normalizeDevice(await apiJson<object>(devicePath))

  async function updateFrom(request: Promise<Answer | null>) {
    const answer = (await request) ?? (await readDevice())
    urls.value = answer.statusThumbnailUrls ?? []
  }

  /**
   * Uploads a picture and returns its URL. Returns null if the list has several new URLs: another
   * user has then edited it too, and it isn't certain which picture is the uploaded one.
   */
  async function add(picture: Blob): Promise<string | null> {
    const body = new FormData()
    body.set('image', picture, 'status-thumb.jpg')
    const oldUrls = urls.value
    const request = apiJson<Answer>(path, { method: 'POST', body })
    await updateFrom(withRefusalText((code) => `Upload failed (${code})`, request))
    const keyOf = pictureKeys(oldUrls, urls.value)
    const oldKeys = oldUrls.map(keyOf)
    const newUrls = urls.value.filter((url) => url && !oldKeys.includes(keyOf(url)))
    return newUrls.length === 1 ? newUrls[0]! : null
  }

  /**
   * Deletes a picture. The hub expects its index, which is read again first: if the list has changed
   * meanwhile, another picture may have the old index.
   */
  async function removeByUrl(url: string) {
    const currentUrls = (await readDevice()).statusThumbnailUrls ?? urls.value
    const keyOf = pictureKeys(urls.value, currentUrls)
    const index = currentUrls.map(keyOf).indexOf(keyOf(url))
    if (index < 0) {
      urls.value = currentUrls
      return
    }
    const request = apiSend<Answer | null>('DELETE', `${path}/${index}`)
    await updateFrom(withRefusalText((code) => `Delete failed (${code})`, request))
  }

  /**
   * Returns a function that replaces a picture. The hub can only delete and add pictures, so the
   * function deletes the old picture and then adds the new one. If the hub refuses the new picture,
   * the function uploads the old one again. It can be called again after a failure.
   */
  function createReplacer({ url }: StatusPicture) {
    let oldPicture: Blob | null = null
    let oldUrl: string | null = url
    return async (picture: Blob) => {
      oldPicture ??= await readPicture(url)
      if (oldUrl !== null) await removeByUrl(oldUrl)
      oldUrl = null
      try {
        await add(picture)
      } catch (error) {
        if (oldPicture) oldUrl = await add(oldPicture)
        throw error
      }
    }
  }

  async function run(action: string, index: number | null, work: () => Promise<unknown>) {
    if (busyIndex.value !== undefined) return
    busyIndex.value = index
    status.clear()
    const toasts = beginRequest()
    try {
      await work()
    } catch (error) {
      const text = `Status thumbnail ${action} failed: ${reasonOf(error)}`
      status.show(text, 'bad', Infinity)
      toasts.showErrorIfGone(text)
    } finally {
      busyIndex.value = undefined
    }
  }

  /**
   * Opens the chosen file in the image editor. If the user cancels there, the file is sent
   * unchanged.
   */
  async function editAndSend(file: File, send: (picture: Blob) => Promise<unknown>) {
    const editedPicture = await editPickedSquare(file, EDITOR_TITLE)
    await (editedPicture ? saveWithRetry(() => send(editedPicture)) : send(file))
  }

  return {
    urls,
    busyIndex,
    status,
    upload: (file: File) => run('upload', null, () => editAndSend(file, add)),
    replace: (slot: StatusPicture, file: File) =>
      run('replace', slot.index, () => editAndSend(file, createReplacer(slot))),
    edit: (slot: StatusPicture) =>
      run('edit', slot.index, async () => {
        const picture = await editSquare(hubPictureUrl(slot.url) ?? '', EDITOR_TITLE)
        if (!picture) return
        const send = createReplacer(slot)
        await saveWithRetry(() => send(picture))
      }),
    remove: ({ url, index }: StatusPicture) => run('delete', index, () => removeByUrl(url)),
  }
}

/**
 * Returns a function that returns what identifies a picture in these lists. This is its URL without
 * the query, because some hubs put a new token into the query with each response. If the pictures of
 * a list differ only in their queries, it is the whole URL. Some hubs send null for an empty place.
 */
function pictureKeys(...lists: (string | null)[][]) {
  const withoutQuery = (url: string | null) => url?.split('?')[0]
  const isUnique = lists.every((urls) => {
    const keys = urls.filter(Boolean).map(withoutQuery)
    return new Set(keys).size === keys.length
  })
  return isUnique ? withoutQuery : (url: string | null) => url
}

/** Returns null if the picture can't be loaded. */
async function readPicture(url: string): Promise<Blob | null> {
  const answer = await httpFetch(hubPictureUrl(url) ?? '', {}).catch(() => null)
  return answer?.ok ? answer.blob() : null
}
