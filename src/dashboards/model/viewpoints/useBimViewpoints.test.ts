// @vitest-environment node
import { expect, test } from 'vitest'
import { hub, runHub, signIn } from '../../../../tests/storeHub'
import { useBimViewpoints } from './useBimViewpoints'

runHub()

const point = { x: 1, y: 2, z: 3 }
const draft = { name: 'Attic', cameraPosition: point, cameraTarget: point, cameraUp: point }

test('a view is saved once, even if the first response gets lost, and a failed deletion changes nothing', async () => {
  await signIn()
  const { viewpoints, error, load, create, remove } = useBimViewpoints(() => 'building')
  await load()
  const initialViewpoints = viewpoints.value
  // With two or more views at the start, the comparison at the end also covers their order.
  expect(initialViewpoints.length).toBeGreaterThan(1)

  hub.faults.lose('POST /dashboards/building/viewpoints')
  expect(await create(draft)).toBeNull()
  const created = await create(draft)
  // The failed attempt left the list as it was, so its length is still the right `sortOrder`.
  expect(created).toMatchObject({ ...draft, sortOrder: initialViewpoints.length })
  expect(viewpoints.value).toEqual([...initialViewpoints, created])
  await load()
  expect(viewpoints.value).toHaveLength(initialViewpoints.length + 1)

  hub.faults.fail(`DELETE /dashboards/building/viewpoints/${created!.id}`, 500)
  // `remove` takes the view out of the list only after the request has succeeded, so here it
  // stays.
  expect(await remove(created!.id)).toBe(false)
  expect(error.value).toBeTruthy()
  expect(viewpoints.value).toHaveLength(initialViewpoints.length + 1)

  hub.faults.clear()
  expect(await remove(created!.id)).toBe(true)
  // Each request clears `error` before it starts, so the reason of the failed deletion is gone.
  expect(error.value).toBeNull()
  expect(viewpoints.value).toEqual(initialViewpoints)
})
