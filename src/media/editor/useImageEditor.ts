import { computed, readonly, ref, shallowRef } from 'vue'
import { onSessionEnd } from '@/core/session'

export interface ImageEditorOptions {
  /** "Image Editor" by default. */
  title?: string
  /**
   * The initial proportions of the crop frame, as width divided by height. The user can choose
   * other proportions, or not crop at all.
   */
  aspectRatio?: number
  /**
   * The result is scaled down to fit into this size, in pixels. A smaller picture isn't enlarged.
   */
  maxOutputSize?: { width: number; height: number }
  /** JPEG by default. */
  outputFormat?: ImageFormat
  /** The quality of a JPEG, from 0 to 1. 0.9 by default. */
  quality?: number
}

export type ImageFormat = 'jpeg' | 'png'

/** An address, or a picked file. */
export type ImageSource = string | Blob

export interface EditedImage {
  /** `image/jpeg` or `image/png`. */
  blob: Blob
  width: number
  height: number
  format: ImageFormat
}

interface EditRequest {
  source: ImageSource
  options: ImageEditorOptions
  settle(result: EditedImage | null): void
}

/**
 * The time that the dialog takes to fade out. `request` is cleared only after this time, because
 * the dialog shows the request's title until then.
 */
const FADE_MS = 300

const isOpen = ref(false)
const request = shallowRef<EditRequest | null>(null)
const waitingRequests: EditRequest[] = []
let clearTimer: ReturnType<typeof setTimeout> | undefined

/**
 * Opens the editor. Resolves with the edited picture, or with null if the user cancels. Most
 * callers use the unedited file if they get null. If the editor is already open, the new picture
 * waits until the user has finished the current one.
 */
function open(source: ImageSource, options: ImageEditorOptions = {}): Promise<EditedImage | null> {
  return new Promise((settle) => {
    const newRequest = { source, options, settle }
    if (isOpen.value) waitingRequests.push(newRequest)
    else show(newRequest)
  })
}

function show(next: EditRequest) {
  clearTimeout(clearTimer)
  request.value = next
  isOpen.value = true
}

function hide() {
  isOpen.value = false
  clearTimeout(clearTimer)
  clearTimer = setTimeout(() => {
    const next = waitingRequests.shift()
    if (next) show(next)
    else request.value = null
  }, FADE_MS)
}

function closeWith(result: EditedImage | null) {
  if (!isOpen.value) return
  hide()
  request.value?.settle(result)
}

// Don't resolve the promises of `open` when the session ends. If they resolved with null, the
// callers would upload the unedited file, but now as another user or to another hub.
onSessionEnd(() => {
  waitingRequests.length = 0
  hide()
})

/**
 * The image editor, which all features use to edit a picture before they upload it. There is only
 * one, for the whole program.
 */
export const useImageEditor = () => ({
  isOpen: readonly(isOpen),
  imageSrc: computed(() => request.value?.source ?? null),
  options: computed(() => request.value?.options ?? {}),
  open,
  close: () => closeWith(null),
  save: (result: EditedImage) => closeWith(result),
})
