import { onScopeDispose, ref } from 'vue'
import { followEdges } from './followEdges'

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
  /** Tiles in one row leave the page where it is. */
  sideways?: boolean
}

const SLOP = 6
const HOLD_MS = 220

/**
 * Dragging tiles by mouse, pen or finger. A finger has to rest on the tile for a moment first, so
 * that a page full of tiles can still be scrolled.
 */
export function useTileDrag(options: TileDrag) {
  const { enabled, over, drop, end, touch = true, sideways = false } = options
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
    let pointer = start
    let edges: ReturnType<typeof followEdges> | undefined
    const hold = byFinger ? window.setTimeout(begin, HOLD_MS) : undefined

    function begin() {
      dragged.value = id
      offset.value = { x: 0, y: 0 }
      tile.setPointerCapture(event.pointerId)
      edges = followEdges(tile, sideways, () => pointer, follow)
    }
    function follow() {
      const scrolled = edges?.scrolled() ?? { x: 0, y: 0 }
      offset.value = {
        x: pointer.x - start.x + scrolled.x,
        y: pointer.y - start.y + scrolled.y,
      }
      over(pointer.x, pointer.y)
    }
    function move({ clientX: x, clientY: y, pointerId }: PointerEvent) {
      if (pointerId !== event.pointerId) return
      if (dragged.value === null) {
        if (Math.hypot(x - start.x, y - start.y) < SLOP) return
        if (byFinger) return release?.()
        begin()
      }
      pointer = { x, y }
      follow()
    }
    function lift({ pointerId }: PointerEvent) {
      if (pointerId !== event.pointerId) return
      if (dragged.value !== null) drop(id)
      release?.()
    }
    const cancel = () => release?.()

    const listening = new AbortController()
    const { signal } = listening
    // A tile that takes another place in the page during its drag no longer hears the pointer itself.
    window.addEventListener('pointermove', move, { signal })
    window.addEventListener('pointerup', lift, { signal })
    window.addEventListener('pointercancel', cancel, { signal })
    window.addEventListener('keydown', ({ key }) => key === 'Escape' && cancel(), { signal })
    release = () => {
      release = undefined
      window.clearTimeout(hold)
      edges?.stop()
      listening.abort()
      dragged.value = null
      end()
    }
  }

  onScopeDispose(() => release?.())

  /** While a tile follows the finger, the page must not, and no menu may open under it. */
  const keepPage = (event: Event) => {
    if (dragged.value !== null) event.preventDefault()
  }

  /**
   * What a tile listens to. The listener that can keep the page still has to be there before the
   * finger is, and it makes scrolling wait for the page's code: so only where tiles can be dragged.
   */
  function listeners(id: string) {
    const pressed = { pointerdown: (event: PointerEvent) => press(event, id) }
    if (!touch || !enabled()) return pressed
    return { ...pressed, touchmove: keepPage, contextmenu: keepPage }
  }

  /** The dragged tile follows the hand and lets what lies below it be found. */
  const styleOf = (id: string) =>
    dragged.value === id
      ? {
          transform: `translate(${offset.value.x}px, ${offset.value.y}px) scale(1.02)`,
          zIndex: 20,
          transition: 'none',
        }
      : undefined

  return { dragged, listeners, styleOf }
}
