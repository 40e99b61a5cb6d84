/** How many pixels the pointer may move during a click, because fingers tremble. */
const MAX_CLICK_MOVE = 6

/**
 * Distinguishes a click from a drag that turned the view. Only a click may switch a device, open
 * something or place a pin.
 */
export function useClickOrDrag() {
  let start = { x: 0, y: 0 }
  return {
    listeners: {
      pointerdownCapture({ clientX: x, clientY: y }: PointerEvent) {
        start = { x, y }
      },
    },
    /**
     * True if the click is the end of a drag. A click by keyboard never counts as one: it has no
     * position, and its `detail` is 0.
     */
    hasMoved: ({ clientX, clientY, detail }: MouseEvent) =>
      detail > 0 && Math.hypot(clientX - start.x, clientY - start.y) > MAX_CLICK_MOVE,
  }
}
