import { useEventListener } from '@vueuse/core'
import type { Ref } from 'vue'

/**
 * Moves the view with two fingers, the mouse wheel or the touchpad. One finger moves an object on
 * the canvas instead. While there are two, the canvas gets no `pointermove` events, because it would
 * move an object as well.
 */
export function usePanning(
  room: Readonly<Ref<HTMLElement | null>>,
  pan: (x: number, y: number) => void,
) {
  const fingers = new Map<number, PointerEvent>()
  const first = { capture: true }

  function move(event: PointerEvent) {
    const before = fingers.get(event.pointerId)
    if (!before) return
    fingers.set(event.pointerId, event)
    if (fingers.size < 2) return
    event.stopPropagation()
    const share = 1 / fingers.size
    pan((event.clientX - before.clientX) * share, (event.clientY - before.clientY) * share)
  }

  useEventListener(
    room,
    'pointerdown',
    (event) => event.pointerType === 'touch' && fingers.set(event.pointerId, event),
    first,
  )
  useEventListener(room, 'pointermove', move, first)
  useEventListener(
    room,
    ['pointerup', 'pointercancel'],
    ({ pointerId }) => fingers.delete(pointerId),
    first,
  )
  useEventListener(
    room,
    'wheel',
    (event) => {
      event.preventDefault()
      pan(-event.deltaX, -event.deltaY)
    },
    { passive: false },
  )
}
