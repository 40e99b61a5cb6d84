import { useEventListener } from '@vueuse/core'
import type { Ref } from 'vue'

const MIN_SWIPE_PX = 50
const SIDEWAYS = 1.5

/** Elements that users drag sideways. A swipe there doesn't turn the page. */
const DRAGGED = '[role=slider], [data-slide], [data-no-drag]'

/**
 * Calls `turn` after a sideways swipe: with 1 for a swipe to the left (next page), with -1 for a
 * swipe to the right.
 */
export function usePageSwipe(area: Ref<HTMLElement | null>, turn: (step: 1 | -1) => void) {
  let start: Touch | undefined

  useEventListener(
    area,
    'touchstart',
    ({ touches, target }) => {
      const isBar = (target as Element).closest(DRAGGED)
      start = touches.length === 1 && !isBar ? touches[0] : undefined
    },
    { passive: true },
  )
  useEventListener(area, 'touchend', ({ changedTouches: [end] }) => {
    if (!start || !end) return
    const [dx, dy] = [end.clientX - start.clientX, end.clientY - start.clientY]
    start = undefined
    if (Math.abs(dx) > MIN_SWIPE_PX && Math.abs(dx) > SIDEWAYS * Math.abs(dy)) turn(dx < 0 ? 1 : -1)
  })
  useEventListener(area, 'touchcancel', () => (start = undefined))
}
