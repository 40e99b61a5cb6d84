import { computed, readonly, ref, shallowRef } from 'vue'
import { onSessionEnd } from '@/core/session'

export interface ImageEditorOptions {
  /** "Image Editor" without one. */
  title?: string
  /** Width divided by height, with which the crop frame starts. It crops nothing by itself. */
  aspectRatio?: number
  /** The box in pixels that the result is scaled down to fit in. Nothing is enlarged. */
  maxOutputSize?: { width: number; height: number }
  /** JPEG without one. */
  outputFormat?: ImageFormat
  /** A JPEG's quality, from 0 to 1; 0.9 without one. */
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

interface Request {
  source: ImageSource
  options: ImageEditorOptions
  settle(result: EditedImage | null): void
}

/** The dialog keeps its title while it fades out. */
const FADE_MS = 300

const isOpen = ref(false)
const request = shallowRef<Request | null>(null)
const waiting: Request[] = []
let clearing: ReturnType<typeof setTimeout> | undefined

/**
 * Resolves with the edited picture, or with null when the person cancels: whoever had a picked file
 * then usually goes on with it as it is. A second picture waits until the first is done.
 */
function open(source: ImageSource, options: ImageEditorOptions = {}): Promise<EditedImage | null> {
  return new Promise((settle) => {
    const next = { source, options, settle }
    if (isOpen.value) waiting.push(next)
    else show(next)
  })
}

function show(next: Request) {
  clearTimeout(clearing)
  request.value = next
  isOpen.value = true
}

function hide() {
  isOpen.value = false
  clearTimeout(clearing)
  clearing = setTimeout(() => {
    const next = waiting.shift()
    if (next) show(next)
    else request.value = null
  }, FADE_MS)
}

function finish(result: EditedImage | null) {
  if (!isOpen.value) return
  hide()
  request.value?.settle(result)
}

// Nobody is answered: a null would have the picked file sent, in another name or to another hub.
onSessionEnd(() => {
  waiting.length = 0
  hide()
})

/** The one image editor, through which pictures pass before they are uploaded. */
export const useImageEditor = () => ({
  isOpen: readonly(isOpen),
  imageSrc: computed(() => request.value?.source ?? null),
  options: computed(() => request.value?.options ?? {}),
  open,
  close: () => finish(null),
  save: (result: EditedImage) => finish(result),
})
