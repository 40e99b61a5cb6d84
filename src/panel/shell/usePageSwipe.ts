import { useEventListener } from '@vueuse/core'
import type { Ref } from 'vue'

const FAR_PX = 50
const SIDEWAYS = 1.5

/** Bars that people drag sideways keep their finger to themselves. */
const DRAGGED = '[role=slider], [data-slide], [data-no-drag]'

/** A finger that moves to the left asks for the next page (1), to the right for the one before (-1). */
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
    if (Math.abs(dx) > FAR_PX && Math.abs(dx) > SIDEWAYS * Math.abs(dy)) turn(dx < 0 ? 1 : -1)
  })
  useEventListener(area, 'touchcancel', () => (start = undefined))
}
