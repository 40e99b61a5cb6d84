import { readonly, ref, shallowRef } from 'vue'
import { onSessionEnd } from '@/core/session'
import { readStoredJson, writeStored } from '@/core/storage'
import type { CameraModalTarget } from './useCameraModal'

/**
 * The position of the floating window's left and top edge in the browser window, and its width and
 * height, in px.
 */
export interface FloatingCameraPosition {
  x: number
  y: number
  w: number
  h: number
}

export type FloatingCamera = Pick<CameraModalTarget, 'cameraId' | 'cameraName'>

const STORAGE_KEY = 'yavo-camera-pip'

const isOpen = ref(false)
const current = shallowRef<FloatingCamera | null>(null)
const position = shallowRef<FloatingCameraPosition>(
  readStoredJson(STORAGE_KEY, isPosition, {
    x: window.innerWidth - 360,
    y: window.innerHeight - 260,
    w: 340,
    h: 220,
  }),
)

function isPosition(value: unknown): value is FloatingCameraPosition {
  const { x, y, w, h } = (value ?? {}) as Partial<FloatingCameraPosition>
  return [x, y, w, h].every(Number.isFinite)
}

function open({ cameraId, cameraName }: FloatingCamera) {
  current.value = { cameraId, cameraName }
  isOpen.value = true
}

function close() {
  isOpen.value = false
  current.value = null
}

function updatePosition(change: Partial<FloatingCameraPosition>) {
  position.value = { ...position.value, ...change }
  writeStored(STORAGE_KEY, JSON.stringify(position.value))
}

onSessionEnd(close)

/**
 * Opens and closes the floating camera window. The app has only one. Its position is stored on the
 * device.
 */
export const useFloatingCamera = () => ({
  isOpen: readonly(isOpen),
  current: readonly(current),
  position,
  open,
  close,
  updatePosition,
})
