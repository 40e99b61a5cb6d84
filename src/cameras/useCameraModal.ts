import { readonly, ref, shallowRef } from 'vue'
import { onSessionEnd } from '@/core/session'

export interface CameraModalTarget {
  cameraId: string | number
  cameraName: string
  hasPtz: boolean
  hasAudio: boolean
}

/**
 * How long the dialog takes to fade out. `current` is cleared only after this time, because the
 * dialog still shows the camera while it fades out.
 */
const FADE_MS = 300

const isOpen = ref(false)
const current = shallowRef<CameraModalTarget | null>(null)
let clearTimer: ReturnType<typeof setTimeout> | undefined

function open(target: CameraModalTarget) {
  clearTimeout(clearTimer)
  current.value = target
  isOpen.value = true
}

function close() {
  isOpen.value = false
  clearTimeout(clearTimer)
  clearTimer = setTimeout(() => (current.value = null), FADE_MS)
}

onSessionEnd(close)

/** Opens and closes the live camera dialog. The app has only one, which all screens share. */
export const useCameraModal = () => ({
  isOpen: readonly(isOpen),
  current: readonly(current),
  open,
  close,
})
