/** Fingers tremble. */
const SLOP = 6

/**
 * Tells a press that stayed where it was from one that turned the view: only the first may switch,
 * open or place something.
 */
export function useStillPress() {
  let start = { x: 0, y: 0 }
  return {
    listeners: {
      pointerdownCapture({ clientX: x, clientY: y }: PointerEvent) {
        start = { x, y }
      },
    },
    /** The keyboard's clicks have no place, and never move. */
    hasMoved: ({ clientX, clientY, detail }: MouseEvent) =>
      detail > 0 && Math.hypot(clientX - start.x, clientY - start.y) > SLOP,
  }
}
