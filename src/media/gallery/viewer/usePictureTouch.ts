import { useEventListener } from '@vueuse/core'
import { reactive, ref, type Ref } from 'vue'

interface Point {
  x: number
  y: number
}

const MAX_SCALE = 6
/** A swipe across this share of the screen's width turns to the next picture. */
const SWIPE_SHARE = 0.15

/**
 * Touch gestures for a picture: swipe to turn to the next one, pinch to zoom, and move the zoomed
 * picture with one finger. The mouse uses buttons instead.
 */
export function usePictureTouch(
  stage: Readonly<Ref<HTMLElement | null>>,
  turn: (direction: 1 | -1) => void,
) {
  const fingers = new Map<number, Point>()
  const touching = ref(false)
  /** How many pixels the current swipe has moved the picture sideways. */
  const swipeOffset = ref(0)
  const zoom = reactive({ scale: 1, x: 0, y: 0 })

  const sizeOfStage = () => stage.value!.getBoundingClientRect()

  function move(event: PointerEvent) {
    const from = fingers.get(event.pointerId)
    if (!from) return
    const to = { x: event.clientX, y: event.clientY }
    fingers.set(event.pointerId, to)
    const other = [...fingers].find(([id]) => id !== event.pointerId)?.[1]
    if (other) pinch(other, from, to)
    else if (zoom.scale > 1) setZoom(zoom.scale, zoom.x + to.x - from.x, zoom.y + to.y - from.y)
    else swipeOffset.value += to.x - from.x
  }

  /** Zooms and moves the picture so that the part between the two fingers stays between them. */
  function pinch(other: Point, from: Point, to: Point) {
    swipeOffset.value = 0
    const { left, top, width, height } = sizeOfStage()
    const middle = (point: Point) => ({
      x: (point.x + other.x) / 2 - left - width / 2,
      y: (point.y + other.y) / 2 - top - height / 2,
    })
    const distance = (point: Point) => Math.hypot(point.x - other.x, point.y - other.y) || 1
    const scale = Math.min(MAX_SCALE, Math.max(1, (zoom.scale * distance(to)) / distance(from)))
    const [before, after, growth] = [middle(from), middle(to), scale / zoom.scale]
    setZoom(scale, after.x - growth * (before.x - zoom.x), after.y - growth * (before.y - zoom.y))
  }

  function setZoom(scale: number, x: number, y: number) {
    const { width, height } = sizeOfStage()
    const clamp = (value: number, size: number) => {
      const max = ((scale - 1) * size) / 2
      return Math.min(max, Math.max(-max, value))
    }
    Object.assign(zoom, { scale, x: clamp(x, width), y: clamp(y, height) })
  }

  function onTouchEnd(event: PointerEvent) {
    if (!fingers.delete(event.pointerId) || fingers.size > 0) return
    const swipedPixels = swipeOffset.value
    touching.value = false
    swipeOffset.value = 0
    if (event.type === 'pointerup' && Math.abs(swipedPixels) > sizeOfStage().width * SWIPE_SHARE) {
      turn(swipedPixels < 0 ? 1 : -1)
    }
  }

  useEventListener(stage, 'pointerdown', (event) => {
    // Ignore touches on a film, because they are for its own controls.
    if (event.pointerType !== 'touch' || event.target instanceof HTMLVideoElement) return
    fingers.set(event.pointerId, { x: event.clientX, y: event.clientY })
    touching.value = true
  })
  useEventListener(stage, 'pointermove', move)
  useEventListener(stage, ['pointerup', 'pointercancel'], onTouchEnd)

  const reset = () => Object.assign(zoom, { scale: 1, x: 0, y: 0 })
  return { touching, swipeOffset, zoom, reset }
}
