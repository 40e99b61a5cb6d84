/** In pixels: how near to an edge the pointer has to be, and how far each frame then scrolls. */
const EDGE_WIDTH = 56
const SCROLL_STEP = 12

interface Point {
  x: number
  y: number
}

/**
 * Scrolls the containers of `element` while the pointer is near one of their edges, and calls
 * `onScroll` after each step. With `horizontal`, they only scroll left and right.
 * `scrolledDistance` returns how far the containers have scrolled since the start.
 */
export function scrollNearEdges(
  element: HTMLElement,
  horizontal: boolean,
  pointer: () => Point,
  onScroll: () => void,
) {
  const boxes = scrollersOf(element)
  const startPosition = positionOf(boxes)
  // Only scroll as far as the content reached when the drag began. A tile that is dragged past the
  // end makes the content longer, so without this limit the scrolling would never stop.
  const maxPositions = boxes.map((box) => ({
    x: box.scrollWidth - box.clientWidth,
    y: box.scrollHeight - box.clientHeight,
  }))
  let frame = requestAnimationFrame(step)

  function scrolledDistance(): Point {
    const now = positionOf(boxes)
    return { x: now.x - startPosition.x, y: now.y - startPosition.y }
  }

  function step() {
    frame = requestAnimationFrame(step)
    const { x, y } = pointer()
    const before = scrolledDistance()
    boxes.forEach((box, place) => {
      const { left, right, top, bottom } = box.getBoundingClientRect()
      const end = maxPositions[place]!
      box.scrollBy(
        Math.min(scrollStepAt(x, left, right), end.x - box.scrollLeft),
        horizontal ? 0 : Math.min(scrollStepAt(y, top, bottom), end.y - box.scrollTop),
      )
    })
    const after = scrolledDistance()
    if (after.x !== before.x || after.y !== before.y) onScroll()
  }

  return { scrolledDistance, stop: () => cancelAnimationFrame(frame) }
}

const scrollStepAt = (at: number, from: number, to: number) => {
  if (at < from + EDGE_WIDTH) return -SCROLL_STEP
  return at > to - EDGE_WIDTH ? SCROLL_STEP : 0
}

function scrollersOf(element: HTMLElement): HTMLElement[] {
  const boxes: HTMLElement[] = []
  for (let box = element.parentElement; box; box = box.parentElement) {
    const { overflowX, overflowY } = getComputedStyle(box)
    if (/auto|scroll/.test(overflowX + overflowY)) boxes.push(box)
  }
  return boxes
}

const positionOf = (boxes: HTMLElement[]): Point => ({
  x: boxes.reduce((sum, box) => sum + box.scrollLeft, 0),
  y: boxes.reduce((sum, box) => sum + box.scrollTop, 0),
})
