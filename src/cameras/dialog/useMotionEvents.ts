import { shallowRef } from 'vue'
import { useCameraMotion } from '../useCameraMotion'

export interface MotionEvent {
  id: number
  active: boolean
  timestamp: Date
}

const MAX_EVENTS = 50

/**
 * Returns whether a camera detects motion now, and the motion events since the dialog was opened,
 * newest first.
 */
export function useMotionEvents(cameraId: () => string | number) {
  const events = shallowRef<MotionEvent[]>([])

  const hasMotion = useCameraMotion(cameraId, (active) => {
    const event = { id: (events.value[0]?.id ?? 0) + 1, active, timestamp: new Date() }
    events.value = [event, ...events.value].slice(0, MAX_EVENTS)
  })

  return { hasMotion, events }
}
