/*
 * Checks that `apiPath` keeps each inserted value within one path segment.
 */
import { expect, test } from 'vitest'
import { apiPath } from './apiPath'

test('a value in a path is encoded, so that it can’t lead to another path', () => {
  expect(apiPath`/nodes/${'00:15:8d:ff'}/heal`).toBe('/nodes/00:15:8d:ff/heal')
  // Dots stay: with the slash encoded, they form no `..` segment.
  expect(apiPath`/nodes/${'../users?a=1#b'}/heal`).toBe('/nodes/..%2Fusers%3Fa%3D1%23b/heal')
  expect(apiPath`/nodes/${'..'}/heal`).toBe('/nodes/%2E%2E/heal')
})
