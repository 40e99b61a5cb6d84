import { computed, readonly, ref, shallowRef } from 'vue'
import { onSessionEnd } from '@/core/session'

export interface ImageEditorOptions {
  /** "Image Editor" by default. */
  title?: string
  /**
   * The first proportions of the crop frame, as width divided by height. The user can still change
   * them, or not crop at all.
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
 * How long the dialog fades out. Until then the request is kept, because the dialog still shows its
 * title.
 */
const FADE_MS = 300

const isOpen = ref(false)
const request = shallowRef<EditRequest | null>(null)
const waitingRequests: EditRequest[] = []
let clearTimer: ReturnType<typeof setTimeout> | undefined

/**
 * Opens the editor. Resolves with the edited picture, or with null if the user cancels; most
 * callers then use the file as it is. If the editor is already open, the picture waits until the
 * other one is done.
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

// The promises stay pending on purpose. With null, the callers would upload the unedited file, but
// as another user or to another hub.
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
