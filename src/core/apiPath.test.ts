import { expect, test } from 'vitest'
import { apiPath } from './apiPath'

test('whatever is put into a path keeps its place in the tree', () => {
  expect(apiPath`/nodes/${'00:15:8d:ff'}/heal`).toBe('/nodes/00:15:8d:ff/heal')
  expect(apiPath`/nodes/${'../users?a=1#b'}/heal`).toBe('/nodes/..%2Fusers%3Fa%3D1%23b/heal')
  expect(apiPath`/nodes/${'..'}/heal`).toBe('/nodes/%2E%2E/heal')
})
