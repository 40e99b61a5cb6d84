import { onScopeDispose, ref } from 'vue'

interface TileDrag {
  enabled: () => boolean
  /** The pointer is here, in the window's pixels. */
  over: (x: number, y: number) => void
  /** The tile was let go of; `over` told where. */
  drop: (id: string) => void
  /** The drag is over, dropped or not. */
  end: () => void
  /** Whether a finger may drag, too. */
  touch?: boolean
}

const SLOP = 6
const HOLD_MS = 220

/**
 * Dragging tiles by mouse, pen or finger. A finger has to rest on the tile for a moment first, so
 * that a page full of tiles can still be scrolled.
 */
export function useTileDrag({ enabled, over, drop, end, touch = true }: TileDrag) {
  const dragged = ref<string | null>(null)
  const offset = ref({ x: 0, y: 0 })
  let release: (() => void) | undefined

  function press(event: PointerEvent, id: string) {
    const byFinger = event.pointerType === 'touch'
    const onControl = (event.target as Element).closest('[data-no-drag]')
    if (!enabled() || event.button !== 0 || onControl || (byFinger && !touch)) return
    release?.()
    const tile = event.currentTarget as HTMLElement
    const start = { x: event.clientX, y: event.clientY }
    const hold = byFinger ? window.setTimeout(begin, HOLD_MS) : undefined

    function begin() {
      dragged.value = id
      offset.value = { x: 0, y: 0 }
      tile.setPointerCapture(event.pointerId)
    }
    function move({ clientX: x, clientY: y, pointerId }: PointerEvent) {
      if (pointerId !== event.pointerId) return
      const way = Math.hypot(x - start.x, y - start.y)
      if (dragged.value === null) {
        if (way < SLOP) return
        if (byFinger) return release?.()
        begin()
      }
      offset.value = { x: x - start.x, y: y - start.y }
      over(x, y)
    }
    function lift({ pointerId }: PointerEvent) {
      if (pointerId !== event.pointerId) return
      if (dragged.value !== null) drop(id)
      release?.()
    }
    // Once the tile follows the finger, the page must not.
    const keepPage = (touchEvent: TouchEvent) => {
      if (dragged.value !== null) touchEvent.preventDefault()
    }
    const cancel = () => release?.()

    tile.addEventListener('pointermove', move)
    tile.addEventListener('pointerup', lift)
    tile.addEventListener('pointercancel', cancel)
    tile.addEventListener('touchmove', keepPage, { passive: false })
    release = () => {
      release = undefined
      window.clearTimeout(hold)
      tile.removeEventListener('pointermove', move)
      tile.removeEventListener('pointerup', lift)
      tile.removeEventListener('pointercancel', cancel)
      tile.removeEventListener('touchmove', keepPage)
      dragged.value = null
      end()
    }
  }

  onScopeDispose(() => release?.())

  /** The dragged tile follows the hand and lets what lies below it be found. */
  const styleOf = (id: string) =>
    dragged.value === id
      ? {
          transform: `translate(${offset.value.x}px, ${offset.value.y}px) scale(1.02)`,
          zIndex: 20,
          transition: 'none',
        }
      : undefined

  return { dragged, press, styleOf }
}
