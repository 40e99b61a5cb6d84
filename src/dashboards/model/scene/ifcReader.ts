import type { FlatMesh, IfcAPI, PlacedGeometry } from 'web-ifc'
import { NO_MODEL } from '../modelFiles'

export interface Shape {
  positions: Float32Array
  normals: Float32Array
  indices: Uint32Array
}

export interface IfcPart {
  /** The number of its element in the file. */
  elementId: number
  /** The type of its element, such as WALL. */
  layer: string
  /** Equal shapes have one id; `shape` is read when it is first needed. */
  shapeId: number
  shape: () => Shape
  color: { x: number; y: number; z: number; w: number }
  matrix: number[]
}

/** How long the page may wait for an answer while a model is read. */
const LONGEST_STEP_MS = 12

/**
 * Reads a building model and hands over its parts, one element after the other. Between them the
 * page goes on; it ends early when `isWanted` says no.
 */
export async function readIfc(
  file: Uint8Array,
  isWanted: () => boolean,
  take: (part: IfcPart) => void,
): Promise<void> {
  const { IfcAPI, IFCSPACE, IFCOPENINGELEMENT, IFCOPENINGSTANDARDCASE } = await import('web-ifc')
  const reader = new IfcAPI()
  reader.SetWasmPath(`${window.location.origin}/`, true)
  await reader.Init()
  const model = open(reader, file)
  try {
    keepOrigin(reader, model)
    const breathe = createBreaks()
    for (const type of reader.GetIfcEntityList(model)) {
      const isAir = [IFCSPACE, IFCOPENINGELEMENT, IFCOPENINGSTANDARDCASE].includes(type)
      if (isAir || !reader.IsIfcElement(type)) continue
      const layer = layerOf(reader.GetNameFromTypeCode(type), type)
      for (const id of reader.GetLineIDsWithType(model, type)) {
        await breathe()
        if (!isWanted()) return
        reader.StreamMeshes(model, [id], (element) => takeElement(element, layer))
      }
    }
  } finally {
    reader.CloseModel(model)
  }

  function takeElement({ expressID: elementId, geometries }: FlatMesh, layer: string) {
    for (let index = 0; index < geometries.size(); index++) {
      const placed = geometries.get(index)
      take({
        elementId,
        layer,
        shapeId: placed.geometryExpressID,
        shape: () => readShape(reader, model, placed),
        color: placed.color,
        matrix: placed.flatTransformation,
      })
    }
  }
}

function open(reader: IfcAPI, file: Uint8Array): number {
  let model = -1
  try {
    model = reader.OpenModel(file, { COORDINATE_TO_ORIGIN: true })
  } catch (error) {
    console.error('[useBimScene] The reader gave up:', error)
  }
  if (model < 0) throw new Error(NO_MODEL)
  return model
}

/**
 * The model's origin is the first corner that is read. Pins are stored by it, so it has to be the one
 * that the reader finds by itself, whatever order the elements are then taken in.
 */
function keepOrigin(reader: IfcAPI, model: number) {
  const found = new Error('found')
  try {
    reader.StreamAllMeshes(model, () => {
      throw found
    })
  } catch (error) {
    if (error !== found) throw error
  }
}

export const layerOf = (typeName: string, code: number) =>
  /^ifc/i.test(typeName) ? typeName.slice(3).toUpperCase() : `Type_${code}`

/** Six numbers a corner: where it is, and where its surface looks. */
function readShape(reader: IfcAPI, model: number, { geometryExpressID }: PlacedGeometry): Shape {
  const geometry = reader.GetGeometry(model, geometryExpressID)
  const corners = reader.GetVertexArray(geometry.GetVertexData(), geometry.GetVertexDataSize())
  const indices = reader.GetIndexArray(geometry.GetIndexData(), geometry.GetIndexDataSize())
  geometry.delete()
  const positions = new Float32Array(corners.length / 2)
  const normals = new Float32Array(corners.length / 2)
  for (let from = 0, to = 0; from < corners.length; from += 6, to += 3) {
    positions.set(corners.subarray(from, from + 3), to)
    normals.set(corners.subarray(from + 3, from + 6), to)
  }
  return { positions, normals, indices }
}

/** A timer would make a hidden page wait a second for each break. */
function createBreaks() {
  let last = performance.now()
  return async () => {
    if (performance.now() - last < LONGEST_STEP_MS) return
    await new Promise<void>((resolve) => {
      const { port1, port2 } = new MessageChannel()
      port1.onmessage = () => {
        port1.close()
        resolve()
      }
      port2.postMessage(null)
    })
    last = performance.now()
  }
}
