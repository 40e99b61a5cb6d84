import { useEventListener } from '@vueuse/core'
import type { Ref } from 'vue'

const MIN_SWIPE_PX = 50
const MIN_SIDEWAYS_RATIO = 1.5

/**
 * Elements that users drag sideways. A swipe that begins on such an element doesn't turn the page.
 */
const DRAGGABLE = '[role=slider], [data-slide], [data-no-drag]'

/**
 * Calls `turnPage` after a sideways swipe: with 1 for a swipe to the left (next page), with -1 for
 * a swipe to the right.
 */
export function usePageSwipe(area: Ref<HTMLElement | null>, turnPage: (step: 1 | -1) => void) {
  let start: Touch | undefined

  useEventListener(
    area,
    'touchstart',
    ({ touches, target }) => {
      const isDraggable = (target as Element).closest(DRAGGABLE)
      start = touches.length === 1 && !isDraggable ? touches[0] : undefined
    },
    { passive: true },
  )
  useEventListener(area, 'touchend', ({ changedTouches: [end] }) => {
    if (!start || !end) return
    const [dx, dy] = [end.clientX - start.clientX, end.clientY - start.clientY]
    start = undefined
    if (Math.abs(dx) > MIN_SWIPE_PX && Math.abs(dx) > MIN_SIDEWAYS_RATIO * Math.abs(dy))
      turnPage(dx < 0 ? 1 : -1)
  })
  useEventListener(area, 'touchcancel', () => (start = undefined))
}
