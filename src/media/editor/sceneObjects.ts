import { FabricImage, Rect, type FabricObject } from 'fabric'
import { freeBitmap, resizeBitmap, sizeOf, type Bitmap } from './bitmap'
import { cropFrame, layerScale, fitWithin, type Box, type Size } from './geometry'

/**
 * A larger picture is drawn from a copy that is scaled down to this size, which is enough for most
 * screens. The full picture is drawn only if the user zooms in so far that more pixels are visible.
 */
const MAX_PREVIEW = { width: 2048, height: 2048 }
const HANDLE_SIZE = 10

/** A picture on the canvas: the one that is edited, or a layer. */
export class Picture extends FabricImage {
  /**
   * A smaller copy of a large picture. It is drawn while the picture is shown small, so that moving
   * objects stays smooth.
   */
  private readonly preview?: HTMLCanvasElement

  constructor(readonly bitmap: Bitmap) {
    super(bitmap)
    const size = sizeOf(bitmap)
    const previewSize = fitWithin(size, MAX_PREVIEW)
    if (previewSize.width < size.width) this.preview = resizeBitmap(bitmap, previewSize)
  }

  override _renderFill(context: CanvasRenderingContext2D) {
    const { a, b } = context.getTransform()
    if (!this.preview || Math.hypot(a, b) > this.preview.width / this.width) {
      return super._renderFill(context)
    }
    const { width, height } = this
    context.drawImage(this.preview, -width / 2, -height / 2, width, height)
  }

  override dispose() {
    freeBitmap(this.bitmap)
    freeBitmap(this.preview)
    super.dispose()
  }
}

/**
 * Creates the picture that is edited. It isn't scaled and begins at (0, 0), so the canvas's
 * coordinates are pixels of the picture. The user can't select or move it.
 */
export function createBase(bitmap: Bitmap, degrees: number): Picture {
  const base = new Picture(bitmap)
  const { width, height } = base
  base.set({ left: width / 2, top: height / 2, angle: degrees, selectable: false, evented: false })
  return base
}

/** Creates a layer: another picture on top of the edited one. */
export function createLayer(bitmap: Bitmap, base: Size, color: string): Picture {
  const layer = new Picture(bitmap)
  layer.set({ left: base.width / 2, top: base.height / 2 })
  layer.scale(layerScale(layer, base))
  return withHandles(layer, color)
}

/**
 * Gives an object handles at its corners. They are large enough for a finger, and keep the object's
 * proportions.
 */
export function withHandles<T extends FabricObject>(object: T, color: string): T {
  object.set({
    cornerSize: HANDLE_SIZE,
    touchCornerSize: 36,
    cornerStyle: 'circle',
    cornerColor: 'white',
    cornerStrokeColor: color,
    transparentCorners: false,
    borderColor: color,
    borderScaleFactor: 2,
    lockScalingFlip: true,
    minScaleLimit: 0.01,
  })
  object.setControlsVisibility({ mt: false, mb: false, ml: false, mr: false })
  return object
}

/** The crop frame. The picture is darkened outside of it. */
export class CropFrame extends Rect {
  constructor(
    private readonly picture: Size,
    readonly ratio: number,
    zoom: number,
    color: string,
  ) {
    const { left, top, width, height } = cropFrame(picture, ratio)
    super({
      left: left + width / 2,
      top: top + height / 2,
      width,
      height,
      fill: 'transparent',
      stroke: 'white',
      strokeWidth: 2 / zoom,
      strokeDashArray: [8 / zoom, 4 / zoom],
      strokeUniform: true,
      objectCaching: false,
      lockRotation: true,
    })
    withHandles(this, color).set({ cornerStyle: 'rect', hasBorders: false })
    this.setControlVisible('mtr', false)
  }

  /** The cropped area, without the frame's outline. */
  get box(): Box {
    const { x, y } = this.getCenterPoint()
    const width = this.width * this.scaleX
    const height = this.height * this.scaleY
    return { left: x - width / 2, top: y - height / 2, width, height }
  }

  override render(context: CanvasRenderingContext2D) {
    const { width, height } = this.picture
    const { left, top, ...size } = this.box
    const margin = 10 * Math.max(width, height)
    context.save()
    context.fillStyle = 'rgb(0 0 0 / 0.5)'
    context.beginPath()
    context.rect(-margin, -margin, 2 * margin + width, 2 * margin + height)
    context.rect(left, top, size.width, size.height)
    context.fill('evenodd')
    context.restore()
    super.render(context)
  }
}
