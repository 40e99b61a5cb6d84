import {
  BoxGeometry,
  BufferAttribute,
  BufferGeometry,
  Color,
  DoubleSide,
  Group,
  Mesh,
  MeshLambertMaterial,
  SRGBColorSpace,
  type Plane,
  type WebGLProgramParametersWithUniforms,
} from 'three'
import type { IfcPart } from './ifcReader'

export type ModelMesh = Mesh<BufferGeometry, MeshLambertMaterial>

/** The meshes of one model. Equal shapes and equal colours are kept once. */
export class ModelParts {
  readonly group = new Group()
  readonly meshes: ModelMesh[] = []
  readonly layers = new Map<string, ModelMesh[]>()
  private readonly shapes = new Map<number, BufferGeometry>()
  private readonly materials = new Map<string, MeshLambertMaterial>()

  /** Nothing is shown of what lies behind one of the planes. */
  constructor(private planes: Plane[]) {}

  add({ elementId, layer, shapeId, shape, color, matrix }: IfcPart) {
    let geometry = this.shapes.get(shapeId)
    if (!geometry) {
      const { positions, normals, indices } = shape()
      geometry = new BufferGeometry()
      geometry.setAttribute('position', new BufferAttribute(positions, 3))
      geometry.setAttribute('normal', new BufferAttribute(normals, 3))
      geometry.setIndex(new BufferAttribute(indices, 1))
      this.shapes.set(shapeId, geometry)
    }
    const mesh = new Mesh(geometry, this.material(color))
    mesh.matrixAutoUpdate = false
    mesh.matrix.fromArray(matrix)
    mesh.userData.elementId = elementId
    const onLayer = this.layers.get(layer) ?? []
    this.layers.set(layer, onLayer)
    onLayer.push(mesh)
    this.hold(mesh)
  }

  /** Stands where a model should be that could not be read. */
  addPlaceholder() {
    const box = new BoxGeometry(10, 3, 6).translate(0, 1.5, 0)
    this.shapes.set(0, box)
    this.hold(new Mesh(box, this.material({ x: 0x44 / 255, y: 0x88 / 255, z: 0xaa / 255, w: 1 })))
  }

  cut(planes: Plane[]) {
    this.planes = planes
    for (const material of this.materials.values()) material.clippingPlanes = planes
  }

  dispose() {
    this.group.removeFromParent()
    for (const kept of [...this.shapes.values(), ...this.materials.values()]) kept.dispose()
  }

  private hold(mesh: ModelMesh) {
    // Glass lets the light through.
    mesh.castShadow = !mesh.material.transparent
    mesh.receiveShadow = true
    this.meshes.push(mesh)
    this.group.add(mesh)
  }

  private material({ x, y, z, w }: IfcPart['color']): MeshLambertMaterial {
    const key = [x, y, z, w].join()
    let material = this.materials.get(key)
    if (!material) {
      material = new MeshLambertMaterial({
        color: new Color().setRGB(x, y, z, SRGBColorSpace),
        transparent: w < 1,
        opacity: w,
        depthWrite: w === 1,
        side: DoubleSide,
        clippingPlanes: this.planes,
        clipShadows: true,
      })
      if (w === 1) material.onBeforeCompile = fillCuts
      this.materials.set(key, material)
    }
    return material
  }
}

/**
 * Walls are hollow: whoever looks into one from above sees the back of its surface. Drawn in one dark
 * tone, it looks like what was cut through.
 */
function fillCuts(shader: WebGLProgramParametersWithUniforms) {
  shader.fragmentShader = shader.fragmentShader.replace(
    '#include <opaque_fragment>',
    `#include <opaque_fragment>
    #if NUM_CLIPPING_PLANES > 0
      if (!gl_FrontFacing) gl_FragColor.rgb = diffuse * 0.2;
    #endif`,
  )
}
