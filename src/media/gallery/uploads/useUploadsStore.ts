import { useEventListener } from '@vueuse/core'
import { defineStore } from 'pinia'
import { computed, reactive, ref, shallowRef } from 'vue'
import { inTurn } from '@/core/async'
import { heldNow } from '@/core/ownChanges'
import { onSessionEnd, sameSession } from '@/core/session'
import { isDesktopShell } from '@/core/shells'
import { isUnanswered } from '@/core/transport'
import { useAuthStore } from '@/core/useAuthStore'
import { translate } from '@/locales'
import { sendingRefusal } from '@/media/editor/pickedPictures'
import { useToast } from '@/shell/useToast'
import { readTimeline, uploadMedia } from '../galleryApi'
import { makeSmaller } from './largePhotos'

const BATCH = 5
const SHOWN_MS = 3000
/** Within this time a second try closes the desktop app's window. */
const SECOND_TRY_MS = 10_000

export interface Upload {
  file: File
  status: 'pending' | 'done' | 'error'
  /** The hub may have it, and only its answer got lost. */
  isUnheard?: boolean
}

/**
 * Photos and films on their way to the hub, five at a time. They go on while people look at other
 * pages; what failed stays named until it is sent again or the list is closed.
 */
export const useUploadsStore = defineStore('galleryUploads', () => {
  const list = shallowRef<Upload[]>([])
  /** How many were picked since the list last came to rest, and how many of them were handled. */
  const picked = ref(0)
  const handled = ref(0)
  const percent = computed(() => Math.round((handled.value / (picked.value || 1)) * 100))
  /** Runs that are under way or wait for their turn. */
  const open = ref(0)
  const running = computed(() => open.value > 0)
  /** Why the last of the failed ones did. */
  const reason = ref('')
  /** How many runs have ended: there are new photos then. */
  const runs = ref(0)
  /** The list is on the screen. */
  const isShown = ref(false)
  const oneRun = inTurn(1)
  let clearing: ReturnType<typeof setTimeout> | undefined

  function close() {
    clearTimeout(clearing)
    list.value = []
    reason.value = ''
    picked.value = handled.value = 0
  }

  async function upload(files: File[]) {
    if (files.length === 0) return
    const refusal = sendingRefusal()
    if (refusal) return void useToast().error(refusal)
    const uploads = files.map((file) => reactive<Upload>({ file, status: 'pending' }))
    const shown = running.value ? list.value : failed()
    list.value = [...shown, ...uploads]
    await run(uploads, () => makeSmaller(uploads))
  }

  const failed = () => list.value.filter(({ status }) => status === 'error')
  async function retry() {
    const uploads = failed()
    for (const upload of uploads) upload.status = 'pending'
    reason.value = ''
    await run(uploads)
  }

  /** `prepare` answers which of them are to be sent after all. */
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
    runs.value++
    if (!running.value && failed().length === 0) clearing = setTimeout(close, SHOWN_MS)
    if (!isShown.value && uploads.some(({ status }) => status === 'error')) {
      useToast().error(`Not uploaded: ${reason.value}. You can try again under Photos.`)
    }
  }

  async function send(uploads: Upload[], isSame: () => boolean) {
    for (let at = 0; at < uploads.length && isSame(); at += BATCH) {
      const batch = uploads.slice(at, at + BATCH)
      const before = handled.value
      const tell = (fraction: number) => {
        if (isSame()) handled.value = before + fraction * batch.length
      }
      let status: Upload['status'] = 'done'
      try {
        const missing = await missingOf(batch)
        const files = missing.map(({ file }) => file)
        if (files.length > 0 && isSame()) await uploadMedia(files, tell)
      } catch (error) {
        status = 'error'
        for (const upload of batch) upload.isUnheard ||= isUnanswered(error)
        if (isSame()) reason.value = (error as Error).message
      }
      for (const upload of batch) upload.status = status
      tell(1)
    }
  }

  // The browser asks whoever closes the page: what isn't sent by then nobody would send.
  let refusedAt = -Infinity
  useEventListener(
    () => (running.value ? window : null),
    'beforeunload',
    (leaving) => {
      if (isDesktopShell()) {
        // That shell shows no question: its window would just stay open.
        if (Date.now() - refusedAt < SECOND_TRY_MS) return
        refusedAt = Date.now()
        useToast().warning(translate('views.gallery.stillUploading'), SECOND_TRY_MS)
      }
      leaving.preventDefault()
    },
  )

  onSessionEnd(() => {
    close()
    open.value = 0
  })

  return { list, percent, running, reason, runs, isShown, upload, retry, close }
})

/** Those of a batch that the hub doesn't have from an earlier try: nobody wants his photos twice. */
async function missingOf(batch: Upload[]): Promise<Upload[]> {
  if (!batch.some(({ isUnheard }) => isUnheard)) return batch
  const me = useAuthStore().user?.id
  const newest = (await heldNow(() => readTimeline(1, 'all')))?.items ?? []
  const isHeld = ({ name, size }: File) =>
    newest.some(
      ({ userId, originalFileName, fileSize }) =>
        userId === me && originalFileName === name && fileSize === size,
    )
  return batch.filter(({ file, isUnheard }) => !isUnheard || !isHeld(file))
}
