import { onBeforeUnmount, onMounted, readonly, ref, type Ref } from 'vue'
import type { PanZoomOptions } from './usePanZoom'

interface Point {
  x: number
  y: number
}

/** The view that the gestures move. Points are in window coordinates. */
interface View {
  /**
   * Called when a gesture starts. Until `release` is called, the view's own place on the screen
   * doesn't change, so it needs to be measured only once.
   */
  hold: () => void
  release: () => void
  offset: () => Point
  moveTo: (x: number, y: number) => void
  scale: () => number
  scaleAt: (clientX: number, clientY: number, scale: number) => void
  step: (clientX: number, clientY: number, direction: number) => void
  /** The actions of keys that are pressed together with Ctrl. */
  keys: Record<string, () => void>
}

/** A press that moves less than this many pixels is a click. Fingers tremble more than a mouse. */
const SLOP = { touch: 8, other: 4 }

const pointOf = ({ clientX: x, clientY: y }: MouseEvent): Point => ({ x, y })
const distance = (one: Point, other: Point) => Math.hypot(one.x - other.x, one.y - other.y)

/**
 * Moves and zooms a view by touch, mouse, wheel and keys. Returns a ref that is true during a
 * gesture.
 *
 * Some controls in the view act as soon as they are pressed, such as sliders and dials. So they get
 * a press only after the finger was lifted without moving. Otherwise the user could turn up the
 * heating by moving the floor plan.
 */
export function useViewGestures(
  element: Readonly<Ref<HTMLElement | null>>,
  options: PanZoomOptions,
  view: View,
): Readonly<Ref<boolean>> {
  const { enableKeyboard = true, enableWheel = true, enablePinch = true } = options
  const { enablePan = true, enableTouchPan = true, panOnLeftClick = false } = options

  const isGesturing = ref(false)
  const fingers = new Map<number, Point>()
  let pan: { press: PointerEvent; offset: Point } | undefined
  let pinch: { distance: number; scale: number } | undefined
  /** True if the current or last gesture has moved the view. */
  let hasMoved = false
  let replayedPress: Event | undefined

  const startsPan = ({ button, shiftKey }: PointerEvent) =>
    enablePan && (button === 1 || (button === 0 && (shiftKey || panOnLeftClick)))

  function onPointerDown(event: PointerEvent) {
    if (event === replayedPress) return
    if (!isGesturing.value) hasMoved = false
    const canPan = !(event.target as Element).closest('[data-no-pan]')
    if (event.pointerType !== 'touch') {
      if (canPan && startsPan(event)) begin(event)
      return
    }
    fingers.set(event.pointerId, pointOf(event))
    if (fingers.size > 1 && enablePinch) beginPinch(event)
    else if (fingers.size === 1 && enableTouchPan && canPan) begin(event)
  }

  function begin(event: PointerEvent) {
    event.stopPropagation()
    pan = { press: event, offset: view.offset() }
    beginGesture()
  }

  function beginPinch(event: PointerEvent) {
    event.stopPropagation()
    pan = undefined
    hasMoved = true
    const [one, other] = [...fingers.values()]
    pinch = { distance: distance(one!, other!), scale: view.scale() }
    beginGesture()
  }

  function beginGesture() {
    view.hold()
    isGesturing.value = true
  }

  function move(event: PointerEvent) {
    if (fingers.has(event.pointerId)) fingers.set(event.pointerId, pointOf(event))
    if (pinch) zoomByPinch(pinch)
    else if (pan?.press.pointerId === event.pointerId) panToPointer(event, pan)
  }

  function zoomByPinch(start: { distance: number; scale: number }) {
    const [one, other, third] = [...fingers.values()]
    // If both fingers touched the same point, there is no distance to compare with.
    if (!one || !other || third || start.distance === 0) return
    const growth = distance(one, other) / start.distance
    view.scaleAt((one.x + other.x) / 2, (one.y + other.y) / 2, start.scale * growth)
  }

  function panToPointer(event: PointerEvent, { press: start, offset }: NonNullable<typeof pan>) {
    const slop = event.pointerType === 'touch' ? SLOP.touch : SLOP.other
    if (!hasMoved && distance(pointOf(event), pointOf(start)) < slop) return
    hasMoved = true
    view.moveTo(offset.x + event.clientX - start.clientX, offset.y + event.clientY - start.clientY)
  }

  function onPointerUp(event: PointerEvent) {
    fingers.delete(event.pointerId)
    if (fingers.size < 2) pinch = undefined
    if (pan?.press.pointerId === event.pointerId) {
      const { press: start } = pan
      pan = undefined
      if (!hasMoved && event.type === 'pointerup') replayPress(start)
    }
    if (pan || pinch) return
    view.release()
    isGesturing.value = false
  }

  function replayPress(start: PointerEvent) {
    replayedPress = new PointerEvent(start.type, start)
    start.target?.dispatchEvent(replayedPress)
  }

  /**
   * Drops the click at the end of a drag. Clicks by keyboard have a `detail` of 0 and still count.
   */
  function dropClick(event: MouseEvent) {
    if (!hasMoved || event.detail === 0) return
    event.preventDefault()
    event.stopPropagation()
  }

  function onWheel(event: WheelEvent) {
    // Let the browser zoom the whole page. `ctrlKey` is true for Ctrl with the wheel, and also when
    // two fingers pinch on a trackpad.
    if (event.ctrlKey) return
    event.preventDefault()
    view.step(event.clientX, event.clientY, -Math.sign(event.deltaY))
  }

  function type(event: KeyboardEvent) {
    const action = event.ctrlKey && Object.hasOwn(view.keys, event.key) && view.keys[event.key]
    if (!action) return
    event.preventDefault()
    action()
  }

  const abortController = new AbortController()
  const { signal } = abortController

  onMounted(() => {
    const viewElement = element.value
    if (!viewElement) return
    viewElement.style.touchAction = 'none'
    viewElement.addEventListener('pointerdown', onPointerDown, { signal, capture: true })
    viewElement.addEventListener('click', dropClick, { signal, capture: true })
    // The middle button would start the browser's automatic scrolling.
    viewElement.addEventListener(
      'mousedown',
      (event) => event.button === 1 && event.preventDefault(),
      {
        signal,
      },
    )
    if (enableWheel) viewElement.addEventListener('wheel', onWheel, { signal, passive: false })
    // In the capture phase, because `onPointerUp` passes the delayed press on to the content, and
    // the content has to get it before the `pointerup`.
    window.addEventListener('pointermove', move, { signal, capture: true })
    window.addEventListener('pointerup', onPointerUp, { signal, capture: true })
    window.addEventListener('pointercancel', onPointerUp, { signal, capture: true })
    if (enableKeyboard) document.addEventListener('keydown', type, { signal })
  })
  onBeforeUnmount(() => abortController.abort())

  return readonly(isGesturing)
}
