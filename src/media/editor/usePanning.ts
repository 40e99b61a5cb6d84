import { useEventListener } from '@vueuse/core'
import type { Ref } from 'vue'

/**
 * Moves the view with two fingers, the mouse wheel or the touchpad. One finger moves an object on
 * the canvas instead. While two fingers touch the screen, `pointermove` events don't reach the
 * canvas, because they would move an object as well.
 */
export function usePanning(
  container: Readonly<Ref<HTMLElement | null>>,
  pan: (x: number, y: number) => void,
) {
  const fingers = new Map<number, PointerEvent>()
  const first = { capture: true }

  function move(event: PointerEvent) {
    const lastEvent = fingers.get(event.pointerId)
    if (!lastEvent) return
    fingers.set(event.pointerId, event)
    if (fingers.size < 2) return
    event.stopPropagation()
    const share = 1 / fingers.size
    pan((event.clientX - lastEvent.clientX) * share, (event.clientY - lastEvent.clientY) * share)
  }

  useEventListener(
    container,
    'pointerdown',
    (event) => event.pointerType === 'touch' && fingers.set(event.pointerId, event),
    first,
  )
  useEventListener(container, 'pointermove', move, first)
  useEventListener(
    container,
    ['pointerup', 'pointercancel'],
    ({ pointerId }) => fingers.delete(pointerId),
    first,
  )
  useEventListener(
    container,
    'wheel',
    (event) => {
      event.preventDefault()
      pan(-event.deltaX, -event.deltaY)
    },
    { passive: false },
  )
}
