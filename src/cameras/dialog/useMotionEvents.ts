import { ref, shallowRef } from 'vue'
import { onCameraMotion } from '../onCameraMotion'

export interface MotionEvent {
  id: number
  active: boolean
  timestamp: Date
}

const KEPT = 50

/** What moves at a camera now, and what did while somebody was looking, newest first. */
export function useMotionEvents(cameraId: () => string | number) {
  const isMoving = ref(false)
  const events = shallowRef<MotionEvent[]>([])

  onCameraMotion(cameraId, (active) => {
    isMoving.value = active
    const event = { id: (events.value[0]?.id ?? 0) + 1, active, timestamp: new Date() }
    events.value = [event, ...events.value].slice(0, KEPT)
  })

  return { isMoving, events }
}
