import { defineStore } from 'pinia'
import { reactive, ref, shallowRef } from 'vue'
import { inTurn } from '@/core/async'
import { onSessionEnd, sameSession } from '@/core/session'
import { sendingRefusal } from '@/media/editor/pickedPictures'
import { useToast } from '@/shell/useToast'
import { uploadMedia } from '../galleryApi'
import { readyToSend } from './largePhotos'

const BATCH = 5
const SHOWN_MS = 3000

export interface Upload {
  name: string
  status: 'pending' | 'done' | 'error'
}

/**
 * Photos and films on their way to the hub, five at a time. They go on while people look at other
 * pages; what failed stays named until the list is closed.
 */
export const useUploadsStore = defineStore('galleryUploads', () => {
  const list = shallowRef<Upload[]>([])
  const percent = ref(0)
  const running = ref(false)
  /** Why the last of the failed ones did. */
  const reason = ref('')
  /** How many runs have ended: there are new photos then. */
  const runs = ref(0)
  const oneRun = inTurn(1)
  let clearing: ReturnType<typeof setTimeout> | undefined

  function close() {
    clearTimeout(clearing)
    list.value = []
    percent.value = 0
  }

  async function upload(picked: File[]) {
    if (picked.length === 0) return
    const refusal = sendingRefusal()
    if (refusal) return void useToast().error(refusal)
    const isSame = sameSession()
    const files: File[] = []
    for (const file of picked) files.push(await readyToSend(file))
    await oneRun(async () => {
      if (isSame()) await send(files, isSame)
    })
  }

  async function send(files: File[], isSame: () => boolean) {
    clearTimeout(clearing)
    const uploads = files.map(({ name }) => reactive<Upload>({ name, status: 'pending' }))
    list.value = [...list.value.filter(({ status }) => status === 'error'), ...uploads]
    reason.value = ''
    running.value = true
    const tell = (handled: number) => {
      percent.value = Math.round((handled / files.length) * 100)
    }
    tell(0)
    for (let at = 0; at < files.length && isSame(); at += BATCH) {
      const batch = files.slice(at, at + BATCH)
      let status: Upload['status'] = 'done'
      try {
        await uploadMedia(batch, (fraction) => tell(at + fraction * batch.length))
      } catch (error) {
        status = 'error'
        reason.value = (error as Error).message
      }
      for (const upload of uploads.slice(at, at + BATCH)) upload.status = status
      tell(at + batch.length)
    }
    running.value = false
    runs.value++
    if (list.value.every((upload) => upload.status === 'done')) {
      clearing = setTimeout(close, SHOWN_MS)
    }
  }

  onSessionEnd(close)

  return { list, percent, running, reason, runs, upload, close }
})
