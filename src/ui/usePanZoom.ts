import { computed, readonly, ref, type Ref } from 'vue'
import { useViewGestures } from './viewGestures'

export interface PanZoomOptions {
  /** The smallest scale, until `setFitState` sets another. */
  minScale?: number
  maxScale?: number
  /** How much one step of the wheel, `zoomIn` or `zoomOut` changes the scale. */
  zoomSpeed?: number
  initialScale?: number
  initialOffsetX?: number
  initialOffsetY?: number
  /** Ctrl with 0, + or - zooms, wherever the focus is. */
  enableKeyboard?: boolean
  enableWheel?: boolean
  enablePinch?: boolean
  enablePan?: boolean
  enableTouchPan?: boolean
  /**
   * The view can be dragged with the left mouse button. Without this option, the user needs the
   * middle button, or Shift with the left one.
   */
  panOnLeftClick?: boolean
  /** The size of the content in px. 0 means the size of the view. */
  canvasWidth?: number
  canvasHeight?: number
}

/** Content that is smaller than the view can be moved out of it, except for this many pixels. */
const MIN_VISIBLE = 50

const clamp = (least: number, value: number, most: number) => Math.max(least, Math.min(most, value))

/**
 * Lets the user move and zoom some content, such as a floor plan, by touch, mouse, wheel and keys.
 * For this, `element` has to exist when the component is mounted; the returned functions work
 * without it.
 *
 * Bind `transformStyle` to the element around the content, with its `transform-origin` at the top
 * left. A press only reaches the content if it doesn't move the view. Set `data-no-pan` on content
 * that can be dragged itself.
 */
export function usePanZoom(
  element: Readonly<Ref<HTMLElement | null>>,
  options: PanZoomOptions = {},
) {
  const {
    minScale = 0.1,
    maxScale = 5,
    zoomSpeed = 0.1,
    initialScale = 1,
    initialOffsetX = 0,
    initialOffsetY = 0,
    canvasWidth = 0,
    canvasHeight = 0,
  } = options

  const scale = ref(initialScale)
  const offsetX = ref(initialOffsetX)
  const offsetY = ref(initialOffsetY)
  const fitScale = ref(initialScale)
  let lowestScale = minScale
  let canvas = { width: canvasWidth, height: canvasHeight }
  let fitOffset = { x: initialOffsetX, y: initialOffsetY }

  /**
   * The view's position on the screen. It is cached during a drag, so that it needn't be measured
   * each time the pointer moves.
   */
  let dragRect: DOMRect | undefined
  const measure = () => dragRect ?? element.value?.getBoundingClientRect()

  function clampOffset(x: number, y: number, atScale: number) {
    const view = measure()
    if (!view) return { x, y }
    const clampAxis = (wanted: number, viewSize: number, size: number) => {
      const contentSize = (size > 0 ? size : viewSize) * atScale
      return contentSize >= viewSize
        ? clamp(viewSize - contentSize, wanted, 0)
        : clamp(MIN_VISIBLE - contentSize, wanted, viewSize - MIN_VISIBLE)
    }
    return {
      x: clampAxis(x, view.width, canvas.width),
      y: clampAxis(y, view.height, canvas.height),
    }
  }

  function show(nextScale: number, x: number, y: number) {
    scale.value = nextScale
    offsetX.value = x
    offsetY.value = y
  }

  function setZoom(wantedScale: number, wantedX: number, wantedY: number) {
    const nextScale = clamp(lowestScale, wantedScale, maxScale)
    const { x, y } = clampOffset(wantedX, wantedY, nextScale)
    show(nextScale, x, y)
  }

  /** Zooms so that the part of the content under the given point stays there. */
  function scaleAt(clientX: number, clientY: number, wantedScale: number) {
    const view = measure()
    if (!view) return
    const x = clientX - view.left
    const y = clientY - view.top
    const nextScale = clamp(lowestScale, wantedScale, maxScale)
    const growth = nextScale / scale.value
    setZoom(nextScale, x - (x - offsetX.value) * growth, y - (y - offsetY.value) * growth)
  }

  const zoomToPoint = (clientX: number, clientY: number, delta: number) =>
    scaleAt(clientX, clientY, scale.value + delta)
  const zoomBy = (delta: number) => setZoom(scale.value + delta, offsetX.value, offsetY.value)
  const zoomIn = () => zoomBy(zoomSpeed)
  const zoomOut = () => zoomBy(-zoomSpeed)
  const fitToScreen = () => show(fitScale.value, fitOffset.x, fitOffset.y)

  /**
   * Sets the scale and position that show all of the content. The user can't zoom out further than
   * that.
   */
  function setFitState(nextScale: number, x: number, y: number) {
    fitScale.value = lowestScale = nextScale
    fitOffset = { x, y }
    if (scale.value < nextScale) setZoom(nextScale, offsetX.value, offsetY.value)
  }

  function clientToLayout(clientX: number, clientY: number) {
    const view = measure()
    if (!view) return null
    return {
      x: (clientX - view.left - offsetX.value) / scale.value,
      y: (clientY - view.top - offsetY.value) / scale.value,
    }
  }

  const isPanning = useViewGestures(element, options, {
    hold: () => (dragRect = element.value?.getBoundingClientRect()),
    release: () => (dragRect = undefined),
    offset: () => ({ x: offsetX.value, y: offsetY.value }),
    moveTo: (x, y) => setZoom(scale.value, x, y),
    scale: () => scale.value,
    scaleAt,
    step: (clientX, clientY, direction) => zoomToPoint(clientX, clientY, direction * zoomSpeed),
    keys: { '0': fitToScreen, '+': zoomIn, '=': zoomIn, '-': zoomOut },
  })

  return {
    scale: readonly(scale),
    offsetX: readonly(offsetX),
    offsetY: readonly(offsetY),
    fitScale: readonly(fitScale),
    isPanning,
    transformStyle: computed(
      () => `translate(${offsetX.value}px, ${offsetY.value}px) scale(${scale.value})`,
    ),
    zoomIn,
    zoomOut,
    zoomToPoint,
    setZoom,
    resetZoom: () => show(1, 0, 0),
    fitToScreen,
    fitToContainer: fitToScreen,
    setFitState,
    setCanvasDimensions: (width: number, height: number) => void (canvas = { width, height }),
    clientToLayout,
  }
}

export type PanZoom = ReturnType<typeof usePanZoom>
