/** In pixels: how near to an edge the pointer has to be, and how far each frame then scrolls. */
const EDGE = 56
const STEP = 12

interface Point {
  x: number
  y: number
}

/**
 * Scrolls the containers of `element` while the pointer is near one of their edges, and calls
 * `onScroll` each time. With `horizontal`, only the left and right edges count. The returned
 * function `scrolled` tells how far the containers have been scrolled since the start.
 */
export function scrollNearEdges(
  element: HTMLElement,
  horizontal: boolean,
  pointer: () => Point,
  onScroll: () => void,
) {
  const boxes = scrollersOf(element)
  const begun = positionOf(boxes)
  // Never scroll past the end that the content has now. An element that is dragged beyond it would
  // make the content longer and longer.
  const ends = boxes.map((box) => ({
    x: box.scrollWidth - box.clientWidth,
    y: box.scrollHeight - box.clientHeight,
  }))
  let frame = requestAnimationFrame(step)

  function scrolled(): Point {
    const now = positionOf(boxes)
    return { x: now.x - begun.x, y: now.y - begun.y }
  }

  function step() {
    frame = requestAnimationFrame(step)
    const { x, y } = pointer()
    const before = scrolled()
    boxes.forEach((box, place) => {
      const { left, right, top, bottom } = box.getBoundingClientRect()
      const end = ends[place]!
      box.scrollBy(
        Math.min(pull(x, left, right), end.x - box.scrollLeft),
        horizontal ? 0 : Math.min(pull(y, top, bottom), end.y - box.scrollTop),
      )
    })
    const after = scrolled()
    if (after.x !== before.x || after.y !== before.y) onScroll()
  }

  return { scrolled, stop: () => cancelAnimationFrame(frame) }
}

const pull = (at: number, from: number, to: number) => {
  if (at < from + EDGE) return -STEP
  return at > to - EDGE ? STEP : 0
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
