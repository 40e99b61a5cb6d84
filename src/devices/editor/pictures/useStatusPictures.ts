import { ref, shallowRef } from 'vue'
import { apiPath } from '@/core/apiPath'
import { apiJson, apiSend, httpFetch, withRefusalText } from '@/core/transport'
import type { Device } from '@/devices/model/types'
import { saveEdited } from '@/media/editor/saveEdited'
import { editChosen, editSquare } from '@/media/squarePicture'
import { hubPictureUrl } from '@/shell/pictures'
import { reasonOf } from '@/ui/useActions'
import { useAsker } from '@/ui/useAsker'
import { useStatusLine } from '@/ui/useStatusLine'

/** A picture with its place in the hub's list, which may have gaps. */
export interface StatusPicture {
  url: string
  index: number
}

interface Answer {
  statusThumbnailUrls?: string[] | null
}

const EDITOR_TITLE = 'Edit Status Thumbnail'

/** The pictures that show a device in its other states. The hub takes each change at once. */
export function useStatusPictures(device: Device) {
  const urls = shallowRef(device.statusThumbnailUrls ?? [])
  /** The place that is being changed: null is a new one, without it there is no request. */
  const busy = ref<number | null>()
  const status = useStatusLine()
  const begin = useAsker()
  const path = apiPath`/devices/${device.id}/status-thumbnail`

  async function hear(request: Promise<Answer>) {
    urls.value = (await request).statusThumbnailUrls ?? []
  }

  /** Answers the place that the hub gives it, if that is certain: others change pictures, too. */
  async function add(picture: Blob): Promise<number | null> {
    const body = new FormData()
    body.set('image', picture, 'status-thumb.jpg')
    const before = urls.value
    const sent = apiJson<Answer>(path, { method: 'POST', body })
    await hear(withRefusalText((code) => `Upload failed (${code})`, sent))
    const places = [...urls.value.keys()].filter((index) => urls.value[index] !== before[index])
    return places.length === 1 ? places[0]! : null
  }
  const take = (index: number) => {
    const sent = apiSend<Answer>('DELETE', `${path}/${index}`)
    return hear(withRefusalText((code) => `Delete failed (${code})`, sent))
  }

  /**
   * The hub can't exchange pictures: when it refuses the new one, it gets the old one back. What is
   * answered may be tried again.
   */
  function exchange({ url, index }: StatusPicture) {
    let old: Blob | null = null
    let place: number | null = index
    return async (picture: Blob) => {
      old ??= await readPicture(url)
      if (place !== null) await take(place)
      place = null
      try {
        await add(picture)
      } catch (error) {
        if (old) place = await add(old)
        throw error
      }
    }
  }

  async function run(what: string, place: number | null, work: () => Promise<unknown>) {
    if (busy.value !== undefined) return
    busy.value = place
    status.clear()
    const asker = begin()
    try {
      await work()
    } catch (error) {
      const text = `Status thumbnail ${what} failed: ${reasonOf(error)}`
      status.show(text, 'bad', Infinity)
      asker.refusedIfGone(text)
    } finally {
      busy.value = undefined
    }
  }

  /** A chosen file is sent as it is when nobody edits it. */
  async function sendChosen(file: File, send: (picture: Blob) => Promise<unknown>) {
    const edited = await editChosen(file, EDITOR_TITLE)
    await (edited ? saveEdited(() => send(edited)) : send(file))
  }

  return {
    urls,
    busy,
    status,
    upload: (file: File) => run('upload', null, () => sendChosen(file, add)),
    replace: (slot: StatusPicture, file: File) =>
      run('replace', slot.index, () => sendChosen(file, exchange(slot))),
    change: (slot: StatusPicture) =>
      run('edit', slot.index, async () => {
        const picture = await editSquare(hubPictureUrl(slot.url) ?? '', EDITOR_TITLE)
        if (!picture) return
        const send = exchange(slot)
        await saveEdited(() => send(picture))
      }),
    remove: ({ index }: StatusPicture) => run('delete', index, () => take(index)),
  }
}

/** Null for a picture that is lost already. */
async function readPicture(url: string): Promise<Blob | null> {
  const answer = await httpFetch(hubPictureUrl(url) ?? '', {}).catch(() => null)
  return answer?.ok ? answer.blob() : null
}
