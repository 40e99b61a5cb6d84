import { onScopeDispose, ref } from 'vue'
import { scrollNearEdges } from './scrollNearEdges'

interface TileDragOptions {
  enabled: () => boolean
  /** Called when the pointer has moved, with its position in the window. */
  onMove: (x: number, y: number) => void
  /** Called when the tile is dropped, at the position that `onMove` got last. */
  onDrop: (id: string) => void
  /** Called when the drag has ended, whether the tile was dropped or not. */
  onEnd: () => void
  /** True if tiles can also be dragged by a finger. */
  byTouch?: boolean
  /** True for tiles in one row: dragging one then scrolls the row, but not the page. */
  horizontal?: boolean
}

const MIN_DRAG_DISTANCE = 6
const HOLD_MS = 220

/**
 * Lets tiles be dragged by mouse, pen or finger. A finger has to rest on a tile for a moment first,
 * so that a page full of tiles can still be scrolled.
 */
export function useTileDrag(options: TileDragOptions) {
  const { enabled, onMove, onDrop, onEnd, byTouch = true, horizontal = false } = options
  const draggedId = ref<string | null>(null)
  const offset = ref({ x: 0, y: 0 })
  let stopDrag: (() => void) | undefined

  function press(event: PointerEvent, id: string) {
    const byFinger = event.pointerType === 'touch'
    const onControl = (event.target as Element).closest('[data-no-drag]')
    const canDrag = event.isPrimary && event.button === 0 && !onControl && (!byFinger || byTouch)
    if (!enabled() || !canDrag) return
    stopDrag?.()
    const tile = event.currentTarget as HTMLElement
    const start = { x: event.clientX, y: event.clientY }
    let pointer = start
    let edgeScroll: ReturnType<typeof scrollNearEdges> | undefined
    const hold = byFinger ? window.setTimeout(begin, HOLD_MS) : undefined

    function begin() {
      draggedId.value = id
      offset.value = { x: 0, y: 0 }
      tile.setPointerCapture(event.pointerId)
      edgeScroll = scrollNearEdges(tile, horizontal, () => pointer, follow)
    }
    function follow() {
      const scrolled = edgeScroll?.scrolledDistance() ?? { x: 0, y: 0 }
      offset.value = {
        x: pointer.x - start.x + scrolled.x,
        y: pointer.y - start.y + scrolled.y,
      }
      onMove(pointer.x, pointer.y)
    }
    function move({ clientX: x, clientY: y, pointerId }: PointerEvent) {
      if (pointerId !== event.pointerId) return
      if (draggedId.value === null) {
        if (Math.hypot(x - start.x, y - start.y) < MIN_DRAG_DISTANCE) return
        if (byFinger) return stopDrag?.()
        begin()
      }
      pointer = { x, y }
      follow()
    }
    function lift({ pointerId }: PointerEvent) {
      if (pointerId !== event.pointerId) return
      if (draggedId.value !== null) onDrop(id)
      stopDrag?.()
    }
    const cancel = () => stopDrag?.()

    const listening = new AbortController()
    const { signal } = listening
    // Listen on the window. If Vue moves the dragged tile to another place in the DOM, the tile no
    // longer gets the pointer's events.
    window.addEventListener('pointermove', move, { signal })
    window.addEventListener('pointerup', lift, { signal })
    window.addEventListener('pointercancel', cancel, { signal })
    // With a second finger, the user zooms the page instead. But a palm beside a pen is no second
    // finger.
    window.addEventListener(
      'pointerdown',
      ({ pointerType }) => pointerType === event.pointerType && cancel(),
      { signal, capture: true },
    )
    window.addEventListener('keydown', ({ key }) => key === 'Escape' && cancel(), { signal })
    // Safari would otherwise select the text between the tile and the pointer.
    window.addEventListener('selectstart', (selection) => selection.preventDefault(), { signal })
    stopDrag = () => {
      stopDrag = undefined
      window.clearTimeout(hold)
      edgeScroll?.stop()
      listening.abort()
      draggedId.value = null
      onEnd()
    }
  }

  onScopeDispose(() => stopDrag?.())

  /** While a tile is dragged, the page must not scroll and no context menu may open. */
  const preventWhileDragging = (event: Event) => {
    if (draggedId.value !== null) event.preventDefault()
  }

  /**
   * Returns the event listeners for a tile. The `touchmove` listener keeps the page from scrolling
   * during a drag, which only works if it is registered before the touch begins. But it also delays
   * normal scrolling, because the browser waits for the listener. So it is only registered if a
   * finger can drag the tile.
   */
  function listeners(id: string) {
    const pressListener = { pointerdown: (event: PointerEvent) => press(event, id) }
    if (!byTouch || !enabled()) return pressListener
    return { ...pressListener, touchmove: preventWhileDragging, contextmenu: preventWhileDragging }
  }

  /** Returns the style with which the dragged tile follows the pointer, above all others. */
  const styleOf = (id: string) =>
    draggedId.value === id
      ? {
          transform: `translate(${offset.value.x}px, ${offset.value.y}px) scale(1.02)`,
          zIndex: 20,
          transition: 'none',
        }
      : undefined

  return { draggedId, listeners, styleOf }
}
