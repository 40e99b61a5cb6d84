import type { FlatMesh, IfcAPI, PlacedGeometry } from 'web-ifc'
import { NOT_AN_IFC_FILE } from '../modelFiles'

export interface Shape {
  positions: Float32Array
  normals: Float32Array
  indices: Uint32Array
}

export interface IfcPart {
  /** The element's number in the IFC file (`expressID`). */
  elementId: number
  /** The element's type, such as WALL. */
  layer: string
  /**
   * Parts with the same shape have the same id, so `shape` only has to be called for the first of
   * these parts.
   */
  shapeId: number
  shape: () => Shape
  color: { x: number; y: number; z: number; w: number }
  matrix: number[]
}

/** For how long reading a model may block the page at a time. */
const MAX_BLOCKING_MS = 12

/**
 * Reads an IFC file and calls `onPart` for each part of the building. It pauses in between, so that
 * the page stays responsive, and stops when `isWanted` returns false.
 */
export async function readIfc(
  file: Uint8Array,
  isWanted: () => boolean,
  onPart: (part: IfcPart) => void,
): Promise<void> {
  const { IfcAPI, IFCSPACE, IFCOPENINGELEMENT, IFCOPENINGSTANDARDCASE } = await import('web-ifc')
  const reader = new IfcAPI()
  reader.SetWasmPath(`${window.location.origin}/`, true)
  await reader.Init()
  const model = open(reader, file)
  try {
    fixOrigin(reader, model)
    const pauseIfNeeded = createPauses()
    for (const type of reader.GetIfcEntityList(model)) {
      const isAir = [IFCSPACE, IFCOPENINGELEMENT, IFCOPENINGSTANDARDCASE].includes(type)
      if (isAir || !reader.IsIfcElement(type)) continue
      const layer = layerOf(reader.GetNameFromTypeCode(type), type)
      for (const id of reader.GetLineIDsWithType(model, type)) {
        await pauseIfNeeded()
        if (!isWanted()) return
        reader.StreamMeshes(model, [id], (element) => takeElement(element, layer))
      }
    }
  } finally {
    reader.CloseModel(model)
  }

  function takeElement({ expressID: elementId, geometries }: FlatMesh, layer: string) {
    for (let index = 0; index < geometries.size(); index++) {
      const placedGeometry = geometries.get(index)
      onPart({
        elementId,
        layer,
        shapeId: placedGeometry.geometryExpressID,
        shape: () => readShape(reader, model, placedGeometry),
        color: placedGeometry.color,
        matrix: placedGeometry.flatTransformation,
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
  if (model < 0) throw new Error(NOT_AN_IFC_FILE)
  return model
}

/**
 * Makes sure that stored pins stay at their places. `web-ifc` uses the first vertex that it reads
 * as the model's origin. The places of the pins were stored for the origin that `StreamAllMeshes`
 * gives, but `readIfc` reads the elements in another order. So this function calls
 * `StreamAllMeshes` first, and stops it after one mesh by an exception.
 */
function fixOrigin(reader: IfcAPI, model: number) {
  const stopSignal = new Error('found')
  try {
    reader.StreamAllMeshes(model, () => {
      throw stopSignal
    })
  } catch (error) {
    if (error !== stopSignal) throw error
  }
}

export const layerOf = (typeName: string, code: number) =>
  /^ifc/i.test(typeName) ? typeName.slice(3).toUpperCase() : `Type_${code}`

/** Reads a shape. `web-ifc` returns six numbers for each vertex: its position and its normal. */
function readShape(reader: IfcAPI, model: number, { geometryExpressID }: PlacedGeometry): Shape {
  const geometry = reader.GetGeometry(model, geometryExpressID)
  const vertexData = reader.GetVertexArray(geometry.GetVertexData(), geometry.GetVertexDataSize())
  const indices = reader.GetIndexArray(geometry.GetIndexData(), geometry.GetIndexDataSize())
  geometry.delete()
  const positions = new Float32Array(vertexData.length / 2)
  const normals = new Float32Array(vertexData.length / 2)
  for (let from = 0, to = 0; from < vertexData.length; from += 6, to += 3) {
    positions.set(vertexData.subarray(from, from + 3), to)
    normals.set(vertexData.subarray(from + 3, from + 6), to)
  }
  return { positions, normals, indices }
}

/**
 * Returns a function that keeps the page responsive while a model is read. `readIfc` awaits this
 * function before each element. If the page has been blocked for `MAX_BLOCKING_MS`, the function
 * lets the browser handle other events first. It waits for a message instead of a timer, because
 * browsers delay the timers of hidden pages by up to a second.
 */
function createPauses() {
  let lastPause = performance.now()
  return async () => {
    if (performance.now() - lastPause < MAX_BLOCKING_MS) return
    await new Promise<void>((resolve) => {
      const { port1, port2 } = new MessageChannel()
      port1.onmessage = () => {
        port1.close()
        resolve()
      }
      port2.postMessage(null)
    })
    lastPause = performance.now()
  }
}
