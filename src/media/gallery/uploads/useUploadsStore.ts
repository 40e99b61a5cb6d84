import { useEventListener } from '@vueuse/core'
import { defineStore } from 'pinia'
import { computed, reactive, ref, shallowRef } from 'vue'
import { limitConcurrency } from '@/core/async'
import { readBeforeSave } from '@/core/mergeOwnChanges'
import { onSessionEnd, sameSession } from '@/core/session'
import { isDesktopShell } from '@/core/shells'
import { isHubUnavailable } from '@/core/transport'
import { useAuthStore } from '@/core/useAuthStore'
import { translate } from '@/locales'
import { uploadBlockedText } from '@/media/editor/pickedPictures'
import { useToast } from '@/shell/useToast'
import { readTimeline, uploadMedia } from '../galleryApi'
import { shrinkLargePhotos } from './largePhotos'

const BATCH = 5
const SHOWN_MS = 3000
/**
 * During an upload, the desktop app's window closes only if the user tries to close it twice within
 * this time.
 */
const SECOND_TRY_MS = 10_000

export interface Upload {
  file: File
  status: 'pending' | 'done' | 'error'
  /** True if the response to the upload got lost. The hub may have stored the file. */
  isResponseLost?: boolean
}

/**
 * Uploads photos and films, five at a time. Uploads continue when the user opens another page.
 * Failed ones stay in the list until the user sends them again or closes the list.
 */
export const useUploadsStore = defineStore('galleryUploads', () => {
  const list = shallowRef<Upload[]>([])
  /**
   * For the progress bar: the number of files that were picked, and how many of them are done. A
   * new upload resets both, unless another one is still running.
   */
  const picked = ref(0)
  const handled = ref(0)
  const percent = computed(() => Math.round((handled.value / (picked.value || 1)) * 100))
  /**
   * The number of runs that are in progress or waiting. Each call of `upload` or `retry` is a run.
   */
  const open = ref(0)
  const running = computed(() => open.value > 0)
  /** Why the last failed upload failed. */
  const reason = ref('')
  /** The number of finished runs. The gallery watches it to load the new photos. */
  const finishedRuns = ref(0)
  /**
   * True while the list of uploads is on the screen. If it isn't, failures are shown in a toast.
   */
  const isShown = ref(false)
  const oneRun = limitConcurrency(1)
  let clearing: ReturnType<typeof setTimeout> | undefined

  function close() {
    clearTimeout(clearing)
    list.value = []
    reason.value = ''
    picked.value = handled.value = 0
  }

  async function upload(files: File[]) {
    if (files.length === 0) return
    const refusal = uploadBlockedText()
    if (refusal) return void useToast().error(refusal)
    const uploads = files.map((file) => reactive<Upload>({ file, status: 'pending' }))
    const shown = running.value ? list.value : failed()
    list.value = [...shown, ...uploads]
    await run(uploads, () => shrinkLargePhotos(uploads))
  }

  const failed = () => list.value.filter(({ status }) => status === 'error')
  async function retry() {
    const uploads = failed()
    for (const upload of uploads) upload.status = 'pending'
    reason.value = ''
    await run(uploads)
  }

  /** Sends the uploads that `prepare` returns. Those that it leaves out disappear from the list. */
  async function run(uploads: Upload[], prepare = () => Promise.resolve(uploads)) {
    clearTimeout(clearing)
    const isSame = sameSession()
    if (!running.value) picked.value = handled.value = 0
    picked.value += uploads.length
    open.value++
    const wanted = await prepare()
    if (isSame()) {
      list.value = list.value.filter((one) => wanted.includes(one) || !uploads.includes(one))
      picked.value -= uploads.length - wanted.length
    }
    await oneRun(async () => {
      if (isSame()) await send(wanted, isSame)
    })
    if (!isSame()) return
    open.value--
    finishedRuns.value++
    if (!running.value && failed().length === 0) clearing = setTimeout(close, SHOWN_MS)
    if (!isShown.value && uploads.some(({ status }) => status === 'error')) {
      useToast().error(`Not uploaded: ${reason.value}. You can try again under Photos.`)
    }
  }

  async function send(uploads: Upload[], isSame: () => boolean) {
    for (let at = 0; at < uploads.length && isSame(); at += BATCH) {
      const batch = uploads.slice(at, at + BATCH)
      const before = handled.value
      const setProgress = (fraction: number) => {
        if (isSame()) handled.value = before + fraction * batch.length
      }
      let status: Upload['status'] = 'done'
      try {
        const missing = await withoutStoredUploads(batch)
        const files = missing.map(({ file }) => file)
        if (files.length > 0 && isSame()) await uploadMedia(files, setProgress)
      } catch (error) {
        status = 'error'
        for (const upload of batch) upload.isResponseLost ||= isHubUnavailable(error)
        if (isSame()) reason.value = (error as Error).message
      }
      for (const upload of batch) upload.status = status
      setProgress(1)
    }
  }

  // Ask the user before the page closes, because the remaining uploads would be lost.
  let keptOpenAt = -Infinity
  useEventListener(
    () => (running.value ? window : null),
    'beforeunload',
    (leaving) => {
      if (isDesktopShell()) {
        // The desktop app can't show the browser's question: its window would just stay open. So
        // show a toast, and let the second try close the window.
        if (Date.now() - keptOpenAt < SECOND_TRY_MS) return
        keptOpenAt = Date.now()
        useToast().warning(translate('views.gallery.stillUploading'), SECOND_TRY_MS)
      }
      leaving.preventDefault()
    },
  )

  onSessionEnd(() => {
    close()
    open.value = 0
  })

  return { list, percent, running, reason, finishedRuns, isShown, upload, retry, close }
})

/**
 * Returns the uploads that the hub doesn't have yet. If the response to an earlier try got lost,
 * the hub may have stored the files, and would store them again.
 */
async function withoutStoredUploads(batch: Upload[]): Promise<Upload[]> {
  if (!batch.some(({ isResponseLost }) => isResponseLost)) return batch
  const me = useAuthStore().user?.id
  const newest = (await readBeforeSave(() => readTimeline(1, 'all')))?.items ?? []
  const isHeld = ({ name, size }: File) =>
    newest.some(
      ({ userId, originalFileName, fileSize }) =>
        userId === me && originalFileName === name && fileSize === size,
    )
  return batch.filter(({ file, isResponseLost }) => !isResponseLost || !isHeld(file))
}
