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

const BATCH_SIZE = 5
const CLOSE_DELAY_MS = 3000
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
 * Failed uploads stay in the list until the user sends them again or closes the list.
 */
export const useUploadsStore = defineStore('galleryUploads', () => {
  const list = shallowRef<Upload[]>([])
  /**
   * For the progress bar: the number of files that were picked, and how many of them are done. Both
   * start again at 0 with a new upload, unless another upload is still running.
   */
  const pickedCount = ref(0)
  const doneCount = ref(0)
  const percent = computed(() => Math.round((doneCount.value / (pickedCount.value || 1)) * 100))
  /**
   * The number of runs that are in progress or waiting. Each call of `upload` or `retry` is a run.
   */
  const unfinishedRuns = ref(0)
  const running = computed(() => unfinishedRuns.value > 0)
  /** Why the last failed upload failed. */
  const reason = ref('')
  /** The number of finished runs. The gallery watches it to load the new photos. */
  const finishedRuns = ref(0)
  /**
   * True while the list of uploads is on the screen. If it isn't, failures are shown in a toast.
   */
  const isShown = ref(false)
  const runInTurn = limitConcurrency(1)
  let closeTimer: ReturnType<typeof setTimeout> | undefined

  function close() {
    clearTimeout(closeTimer)
    list.value = []
    reason.value = ''
    pickedCount.value = doneCount.value = 0
  }

  async function upload(files: File[]) {
    if (files.length === 0) return
    const refusal = uploadBlockedText()
    if (refusal) return void useToast().error(refusal)
    const uploads = files.map((file) => reactive<Upload>({ file, status: 'pending' }))
    const keptUploads = running.value ? list.value : failedUploads()
    list.value = [...keptUploads, ...uploads]
    await run(uploads, () => shrinkLargePhotos(uploads))
  }

  const failedUploads = () => list.value.filter(({ status }) => status === 'error')
  async function retry() {
    const uploads = failedUploads()
    for (const upload of uploads) upload.status = 'pending'
    reason.value = ''
    await run(uploads)
  }

  /**
   * Sends the uploads that `prepare` returns. Uploads that `prepare` leaves out disappear from the
   * list.
   */
  async function run(uploads: Upload[], prepare = () => Promise.resolve(uploads)) {
    clearTimeout(closeTimer)
    const isSameSession = sameSession()
    if (!running.value) pickedCount.value = doneCount.value = 0
    pickedCount.value += uploads.length
    unfinishedRuns.value++
    const remainingUploads = await prepare()
    if (isSameSession()) {
      list.value = list.value.filter(
        (one) => remainingUploads.includes(one) || !uploads.includes(one),
      )
      pickedCount.value -= uploads.length - remainingUploads.length
    }
    await runInTurn(async () => {
      if (isSameSession()) await send(remainingUploads, isSameSession)
    })
    if (!isSameSession()) return
    unfinishedRuns.value--
    finishedRuns.value++
    if (!running.value && failedUploads().length === 0)
      closeTimer = setTimeout(close, CLOSE_DELAY_MS)
    if (!isShown.value && uploads.some(({ status }) => status === 'error')) {
      useToast().error(`Not uploaded: ${reason.value}. You can try again under Photos.`)
    }
  }

  async function send(uploads: Upload[], isSameSession: () => boolean) {
    for (let at = 0; at < uploads.length && isSameSession(); at += BATCH_SIZE) {
      const batch = uploads.slice(at, at + BATCH_SIZE)
      const doneBefore = doneCount.value
      const setProgress = (fraction: number) => {
        if (isSameSession()) doneCount.value = doneBefore + fraction * batch.length
      }
      let status: Upload['status'] = 'done'
      try {
        const newUploads = await withoutStoredUploads(batch)
        const files = newUploads.map(({ file }) => file)
        if (files.length > 0 && isSameSession()) await uploadMedia(files, setProgress)
      } catch (error) {
        status = 'error'
        for (const upload of batch) upload.isResponseLost ||= isHubUnavailable(error)
        if (isSameSession()) reason.value = (error as Error).message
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
    (event) => {
      if (isDesktopShell()) {
        // The desktop app can't show the browser's question: its window would just stay open. So
        // show a toast, and let the second try close the window.
        if (Date.now() - keptOpenAt < SECOND_TRY_MS) return
        keptOpenAt = Date.now()
        useToast().warning(translate('views.gallery.stillUploading'), SECOND_TRY_MS)
      }
      event.preventDefault()
    },
  )

  onSessionEnd(() => {
    close()
    unfinishedRuns.value = 0
  })

  return { list, percent, running, reason, finishedRuns, isShown, upload, retry, close }
})

/**
 * Returns the uploads that the hub doesn't have yet. If the response to an earlier try got lost,
 * the hub may have stored the files, and would have them twice if they were sent again.
 */
async function withoutStoredUploads(batch: Upload[]): Promise<Upload[]> {
  if (!batch.some(({ isResponseLost }) => isResponseLost)) return batch
  const ownId = useAuthStore().user?.id
  const newestPhotos = (await readBeforeSave(() => readTimeline(1, 'all')))?.items ?? []
  const isStored = ({ name, size }: File) =>
    newestPhotos.some(
      ({ userId, originalFileName, fileSize }) =>
        userId === ownId && originalFileName === name && fileSize === size,
    )
  return batch.filter(({ file, isResponseLost }) => !isResponseLost || !isStored(file))
}
