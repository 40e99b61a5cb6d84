// @vitest-environment node
import { expect, test } from 'vitest'
import { IfcAPI } from 'web-ifc'
import { LAWN } from './furniture'
import { houseModel } from './house'

test('the building model can be read without errors, and each element has a shape', async () => {
  const reader = new IfcAPI()
  await reader.Init()
  const model = reader.OpenModel(new TextEncoder().encode(houseModel()), {
    COORDINATE_TO_ORIGIN: true,
  })
  expect(reader.GetModelSchema(model)).toBe('IFC4')
  const records = [...reader.GetAllLines(model)]
  // Comparing the list itself with an empty one, instead of its length, makes a failure show the
  // ids that could not be read.
  expect(records.filter((id) => !reader.GetLine(model, id))).toEqual([])

  const kinds = new Set<string>()
  reader.StreamAllMeshes(model, ({ expressID, geometries }) => {
    kinds.add(reader.GetNameFromTypeCode(reader.GetLineType(model, expressID)))
    for (let index = 0; index < geometries.size(); index++) {
      const geometry = reader.GetGeometry(model, geometries.get(index).geometryExpressID)
      // A solid that yields no triangles has no index data, so it would be in the model but stay
      // invisible.
      expect(geometry.GetIndexDataSize()).toBeGreaterThan(0)
    }
  })
  expect([...kinds]).toEqual(
    expect.arrayContaining(['IfcWall', 'IfcDoor', 'IfcWindow', 'IfcSlab', 'IfcRoof', 'IfcStair']),
  )
  // The positions of the device pins in `board.ts` are relative to this origin.
  const origin = reader.GetCoordinationMatrix(model).slice(12, 15)
  // The reader turns the model so that up becomes y and north becomes negative z, which is why the
  // third number has the opposite sign.
  expect(origin).toEqual([-LAWN.west, -LAWN.top, LAWN.south].map((way) => expect.closeTo(way)))
})
