import {
  BatchedMesh,
  Box3,
  BoxGeometry,
  BufferAttribute,
  BufferGeometry,
  Color,
  DoubleSide,
  type Frustum,
  Group,
  Matrix4,
  MeshLambertMaterial,
  type Plane,
  SRGBColorSpace,
  Vector4,
  type WebGLProgramParametersWithUniforms,
} from 'three'
import type { IfcPart } from './ifcReader'

export type ModelMesh = BatchedMesh & { material: MeshLambertMaterial }

interface PlacedPart {
  shape: BufferGeometry
  matrix: Matrix4
  /** Red, green, blue and opacity. */
  color: Vector4
  layer: string | null
  elementId: number | null
}

/**
 * The parts of one model. A house has thousands of them, too many for a tablet to draw one by one.
 * So all solid parts are one mesh, and all glass parts another. The geometry of parts with the same
 * shape is stored only once.
 */
export class ModelParts {
  readonly group = new Group()
  meshes: ModelMesh[] = []
  private readonly placedParts: PlacedPart[] = []
  private readonly shapes = new Map<number, BufferGeometry>()
  private readonly layers = new Map<string, { mesh: ModelMesh; instance: number }[]>()

  /** `planes` are the section cuts. Everything behind one of these planes is hidden. */
  constructor(private planes: Plane[]) {}

  get layerNames() {
    return [...this.layers.keys()].sort()
  }

  add({ elementId, layer, shapeId, shape, color: { x, y, z, w }, matrix }: IfcPart) {
    let geometry = this.shapes.get(shapeId)
    if (!geometry) {
      const { positions, normals, indices } = shape()
      geometry = new BufferGeometry()
      geometry.setAttribute('position', new BufferAttribute(positions, 3))
      geometry.setAttribute('normal', new BufferAttribute(normals, 3))
      geometry.setIndex(new BufferAttribute(indices, 1))
      this.shapes.set(shapeId, geometry)
    }
    if (geometry.index?.count === 0) return
    const { r, g, b } = new Color().setRGB(x, y, z, SRGBColorSpace)
    this.placedParts.push({
      shape: geometry,
      matrix: new Matrix4().fromArray(matrix),
      color: new Vector4(r, g, b, w),
      layer,
      elementId,
    })
  }

  /** Adds a box to show instead of a model that couldn't be read. */
  addPlaceholder() {
    const shape = new BoxGeometry(10, 3, 6).deleteAttribute('uv')
    const { r, g, b } = new Color('#4488aa')
    this.placedParts.push({
      shape,
      matrix: new Matrix4().setPosition(0, 1.5, 0),
      color: new Vector4(r, g, b, 1),
      layer: null,
      elementId: null,
    })
  }

  /** Creates the meshes. Call this when all parts have been added. */
  build() {
    const isGlass = ({ color }: PlacedPart) => color.w < 1
    const batches = [
      this.placedParts.filter((part) => !isGlass(part)),
      this.placedParts.filter(isGlass),
    ]
    this.meshes = batches.filter(({ length }) => length > 0).map((parts) => this.createMesh(parts))
    if (this.meshes.length > 0) this.group.add(...this.meshes)
    this.shapes.clear()
    this.placedParts.length = 0
  }

  setLayerVisible(name: string, visible: boolean) {
    for (const { mesh, instance } of this.layers.get(name) ?? []) {
      mesh.setVisibleAt(instance, visible)
    }
  }

  /** True if any part is in view. Hidden layers, and everything above `cutAt`, don't count. */
  isInView(view: Frustum, cutAt: number, hidden: readonly string[]) {
    const box = new Box3()
    const matrix = new Matrix4()
    return [...this.layers]
      .filter(([name]) => !hidden.includes(name))
      .some(([, parts]) =>
        parts.some(({ mesh, instance }) => {
          mesh.getBoundingBoxAt(mesh.getGeometryIdAt(instance), box)
          box.applyMatrix4(mesh.getMatrixAt(instance, matrix))
          box.max.y = Math.min(box.max.y, cutAt)
          return !box.isEmpty() && view.intersectsBox(box)
        }),
      )
  }

  cut(planes: Plane[]) {
    this.planes = planes
    for (const { material } of this.meshes) material.clippingPlanes = planes
  }

  dispose() {
    this.group.removeFromParent()
    for (const mesh of this.meshes) {
      mesh.material.dispose()
      mesh.dispose()
    }
  }

  private createMesh(parts: PlacedPart[]): ModelMesh {
    const shapes = [...new Set(parts.map(({ shape }) => shape))]
    const sum = (count: (shape: BufferGeometry) => number) =>
      shapes.reduce((total, shape) => total + count(shape), 0)
    const vertexCount = sum((shape) => shape.getAttribute('position').count)
    const indexCount = sum((shape) => shape.index?.count ?? 0)
    const isGlass = parts[0]!.color.w < 1
    const material = new MeshLambertMaterial({
      transparent: isGlass,
      depthWrite: !isGlass,
      side: DoubleSide,
      clippingPlanes: this.planes,
      clipShadows: true,
    })
    if (!isGlass) material.onBeforeCompile = fillCuts
    const mesh = new BatchedMesh(parts.length, vertexCount, indexCount, material) as ModelMesh
    // Draw all parts, without checking which of them are in view. Most of a house usually is in
    // view, so the check would cost more time than it saves.
    mesh.perObjectFrustumCulled = mesh.sortObjects = false
    // Glass casts no shadow, so that light falls through the windows.
    mesh.castShadow = !isGlass
    mesh.receiveShadow = true
    const ids = new Map(shapes.map((shape) => [shape, mesh.addGeometry(shape)]))
    mesh.userData.elements = parts.map(({ shape, matrix, color, layer, elementId }) => {
      const instance = mesh.addInstance(ids.get(shape)!)
      mesh.setMatrixAt(instance, matrix)
      mesh.setColorAt(instance, color)
      if (layer !== null) {
        const layerParts = this.layers.get(layer) ?? []
        this.layers.set(layer, layerParts)
        layerParts.push({ mesh, instance })
      }
      return elementId
    })
    return mesh
  }
}

/**
 * Draws the back of all surfaces in one dark tone. Walls are hollow, so a section cut shows the
 * back of their surfaces. In one tone, they look like solid walls that were cut through.
 */
function fillCuts(shader: WebGLProgramParametersWithUniforms) {
  shader.fragmentShader = shader.fragmentShader.replace(
    '#include <opaque_fragment>',
    `#include <opaque_fragment>
    #if NUM_CLIPPING_PLANES > 0
      if (!gl_FrontFacing) gl_FragColor.rgb = diffuseColor.rgb * 0.2;
    #endif`,
  )
}
