import { Canvas, Point } from 'fabric'
import { shallowReactive } from 'vue'
import { drawOnCanvas, type Bitmap } from './bitmap'
import {
  centeredView,
  fitWithin,
  radians,
  wholePixels,
  zoomedIn,
  zoomedOut,
  type Box,
  type Size,
} from './geometry'
import { createBase, createLayer, CropFrame, Picture, withHandles } from './sceneObjects'

/**
 * The effect of one press of an arrow key: an object moves by `KEY_STEP` pixels on the screen,
 * grows or shrinks by the share `KEY_GROWTH`, or turns by `KEY_ROTATION` degrees.
 */
const KEY_STEP = 8
const KEY_GROWTH = 0.04
const KEY_ROTATION = 5
const ARROW_DIRECTIONS: Record<string, { x: number; y: number }> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
}

/**
 * The canvas of the image editor: the picture, the layers on top of it, and the crop frame. Its
 * coordinates are pixels of the picture.
 */
export class Scene {
  /**
   * For the toolbar: the size of the picture in pixels, the zoom, and the number of objects on the
   * canvas.
   */
  readonly state = shallowReactive({ width: 0, height: 0, zoom: 1, objects: 0 })

  private readonly canvas = new Canvas(document.createElement('canvas'), {
    enablePointerEvents: true,
    uniScaleKey: null,
    altActionKey: null,
  })
  private container?: HTMLElement
  private color = ''
  private base?: Picture
  private frame?: CropFrame
  /**
   * True while the picture is fitted into the available space. False after the user has zoomed:
   * then the zoom stays the same when the available space changes.
   */
  private isFitted = true

  constructor() {
    const updateObjectCount = () => (this.state.objects = this.canvas.getObjects().length)
    const showHandles = () => {
      const active = this.canvas.getActiveObject()
      if (active && active !== this.frame) withHandles(active, this.color)
    }
    this.canvas.on({
      'object:added': updateObjectCount,
      'object:removed': updateObjectCount,
      'selection:created': showHandles,
      'selection:updated': showHandles,
      'before:transform': ({ transform }) => {
        this.canvas.uniformScaling = transform.target !== this.frame || this.frame.ratio > 0
      },
    })
  }

  /** Puts the canvas into an element. The handles get that element's text colour. */
  mount(container: HTMLElement) {
    this.container = container
    this.color = getComputedStyle(container).color
    container.append(this.canvas.wrapperEl)
    this.resizeCanvas()
  }

  dispose() {
    this.clear()
    void this.canvas.dispose()
  }

  get picture(): Bitmap | undefined {
    return this.base?.bitmap
  }

  clear() {
    const objects = this.canvas.getObjects()
    this.canvas.clear()
    objects.forEach((object) => object.dispose())
    this.base = this.frame = undefined
    Object.assign(this.state, { width: 0, height: 0 })
  }

  /**
   * Replaces the picture that is edited. After a crop, for example, the new picture shows only a
   * part of the old one: pass that area as `part`, and the layers are moved and scaled to match.
   * Without `part`, the layers keep their coordinates.
   */
  replace(bitmap: Bitmap, part?: Box) {
    const oldBase = this.base
    const base = createBase(bitmap, oldBase?.angle ?? 0)
    this.canvas.insertAt(0, base)
    if (oldBase) {
      this.canvas.remove(oldBase)
      oldBase.dispose()
    }
    this.base = base
    Object.assign(this.state, { width: base.width, height: base.height })
    if (part) this.moveLayers(part, base)
    this.fit()
  }

  addLayer(bitmap: Bitmap) {
    const layer = createLayer(bitmap, this.state, this.color)
    this.canvas.add(layer)
    this.canvas.setActiveObject(layer)
  }

  /**
   * Shows the picture rotated while the user sets the angle. Its pixels only change when the
   * rotation is applied.
   */
  preview(degrees: number) {
    this.base?.rotate(degrees)
    this.refit()
    this.canvas.requestRenderAll()
  }

  showFrame(ratio: number) {
    if (!this.base) return
    const { width, height, zoom } = this.state
    this.frame = new CropFrame({ width, height }, ratio, zoom, this.color)
    this.canvas.add(this.frame)
    this.canvas.setActiveObject(this.frame)
  }

  hideFrame() {
    if (this.frame) this.canvas.remove(this.frame)
    this.frame = undefined
  }

  /** The area inside the crop frame, in whole pixels. */
  frameBox() {
    return this.frame && wholePixels(this.frame.box)
  }

  /** Draws the picture and its layers on one canvas, scaled down to fit into `limit`. */
  flatten(limit: Size | undefined, background: string | undefined): HTMLCanvasElement {
    const { base } = this
    if (!base) throw new Error('There is no picture')
    // While several layers are selected, their coordinates are relative to the selection and not to
    // the picture, so deselect them.
    this.canvas.discardActiveObject()
    const size = fitWithin(base, limit)
    const scale = { x: size.width / base.width, y: size.height / base.height }
    return drawOnCanvas(size, (context) => {
      if (background) {
        context.fillStyle = background
        context.fillRect(0, 0, size.width, size.height)
      }
      context.drawImage(base.bitmap, 0, 0, size.width, size.height)
      for (const layer of this.layers) {
        const { x, y } = layer.getCenterPoint()
        const width = layer.getScaledWidth() * scale.x
        const height = layer.getScaledHeight() * scale.y
        context.save()
        context.translate(x * scale.x, y * scale.y)
        context.rotate(radians(layer.angle))
        context.drawImage(layer.bitmap, -width / 2, -height / 2, width, height)
        context.restore()
      }
    })
  }

  /**
   * Moves the selected object, or the topmost one if none is selected. With Shift, the up and down
   * keys resize the object, and the left and right keys rotate it. The crop frame can't be rotated,
   * so all four keys resize it. If there is only the picture, the keys move the view.
   * Returns false for keys other than the arrow keys.
   */
  handleArrowKey({ key, shiftKey }: Pick<KeyboardEvent, 'key' | 'shiftKey'>): boolean {
    const object = this.canvas.getActiveObject() ?? this.canvas.getObjects().at(-1)
    const step = ARROW_DIRECTIONS[key]
    if (!step || !object) return false
    if (object === this.base) {
      this.pan(-step.x * KEY_STEP, -step.y * KEY_STEP)
      return true
    }
    this.canvas.setActiveObject(object)
    if (!shiftKey) {
      object.left += (step.x * KEY_STEP) / this.state.zoom
      object.top += (step.y * KEY_STEP) / this.state.zoom
    } else if (object === this.frame && !this.frame.ratio) {
      object.scaleX = Math.max(0.01, object.scaleX * (1 + step.x * KEY_GROWTH))
      object.scaleY = Math.max(0.01, object.scaleY * (1 + step.y * KEY_GROWTH))
    } else if (step.y || object === this.frame) {
      object.scale(Math.max(0.01, object.scaleX * (1 + (step.x - step.y) * KEY_GROWTH)))
    } else {
      object.rotate(object.angle + step.x * KEY_ROTATION)
    }
    object.setCoords()
    this.canvas.requestRenderAll()
    return true
  }

  fit() {
    this.isFitted = true
    const availableSize = this.resizeCanvas()
    if (!this.base || !availableSize) return
    const { zoom, left, top } = centeredView(availableSize, this.base, this.base.angle)
    this.state.zoom = zoom
    this.canvas.setViewportTransform([zoom, 0, 0, zoom, left, top])
  }

  zoomIn() {
    this.zoomTo(zoomedIn(this.state.zoom))
  }

  zoomOut() {
    this.zoomTo(zoomedOut(this.state.zoom))
  }

  pan(x: number, y: number) {
    this.canvas.relativePan(new Point(x, y))
  }

  /**
   * Fits the picture again after the available space has changed, for example because a tablet was
   * turned or a tool's bar has opened. If the user has zoomed, the zoom stays.
   */
  refit() {
    if (this.isFitted) this.fit()
  }

  private moveLayers(from: Box, to: Size) {
    this.canvas.discardActiveObject()
    const [x, y] = [to.width / from.width, to.height / from.height]
    for (const layer of this.layers) {
      layer.set({
        left: (layer.left - from.left) * x,
        top: (layer.top - from.top) * y,
        scaleX: layer.scaleX * x,
        scaleY: layer.scaleY * y,
      })
      layer.setCoords()
    }
  }

  private get layers() {
    return this.canvas
      .getObjects()
      .filter((object) => object instanceof Picture && object !== this.base) as Picture[]
  }

  private zoomTo(zoom: number) {
    this.isFitted = false
    this.resizeCanvas()
    this.state.zoom = zoom
    this.canvas.zoomToPoint(new Point(0, 0), zoom)
  }

  private resizeCanvas(): Size | null {
    const { clientWidth: width = 0, clientHeight: height = 0 } = this.container ?? {}
    if (!width || !height) return null
    if (width !== this.canvas.width || height !== this.canvas.height) {
      this.canvas.setDimensions({ width, height })
    }
    return { width, height }
  }
}
